/* at_vector_length BYTES PROGRAM [ARG...]: runs a program with SVE vectors of this length. Exit status 77: the processor
 * has no such vectors. */
#include <stdio.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <unistd.h>

int main(int argc, char** argv)
{
    if (argc < 3) return 2;
    const int bytes = atoi(argv[1]);
    const int got = prctl(PR_SVE_SET_VL, PR_SVE_VL_INHERIT | PR_SVE_SET_VL_ONEXEC | bytes);
    if (got < 0 || (got & PR_SVE_VL_LEN_MASK) != bytes) {
        printf("no vectors of %d bytes on this processor\n", bytes);
        return 77;
    }
    execv(argv[2], argv + 2);
    perror(argv[2]);
    return 2;
}
