/*
 * Captures what code prints by pointing the standard descriptors at temporary files, and builds
 * program runs on top of that. run() forks inside capture(), so the child inherits the redirected
 * descriptors and its output lands in the same files. The redirection holds for the whole process,
 * so other threads that print meanwhile are captured too.
 */
#include "tests/kit/kit.hpp"

#include <fcntl.h>
#include <pthread.h>
#include <sys/wait.h>

#include <climits>
#include <filesystem>
#include <sstream>

namespace kit {
namespace {

// A temporary file in place of an open stream.
class Redirected
{
public:
    explicit Redirected(int descriptor) : descriptor(descriptor), saved(dup(descriptor)), file(std::tmpfile())
    {
        dup2(fileno(file), descriptor);
    }
    std::string finish()
    {
        dup2(saved, descriptor);
        close(saved);
        // The end offset is the size; pread then reads from 0 whatever the current position.
        std::string text(lseek(fileno(file), 0, SEEK_END), '\0');
        const bool whole = pread(fileno(file), text.data(), text.size(), 0) == ssize_t(text.size());
        std::fclose(file);
        return whole ? text : "(unreadable)";
    }

private:
    int descriptor, saved;
    std::FILE* file;
};

void* call_function(void* function)
{
    (*static_cast<std::function<void()>*>(function))();
    return nullptr;
}

}  // namespace

Output capture(const std::function<void()>& code)
{
    // Text buffered earlier must leave before the switch, and the code's own text before finish()
    // switches back.
    std::fflush(nullptr);
    Redirected out(STDOUT_FILENO), err(STDERR_FILENO);
    code();
    std::fflush(nullptr);
    Output output;
    output.out = out.finish();
    output.err = err.finish();
    return output;
}

Output run(const std::string& program, const std::vector<std::string>& arguments, const std::vector<std::string>& environment)
{
    std::vector<std::string> command;
    std::istringstream emulator(EMULATOR);
    // Each line is one argument, so it may contain spaces.
    for (std::string word; std::getline(emulator, word);) command.push_back(word);
    command.push_back(program);
    command.insert(command.end(), arguments.begin(), arguments.end());
    std::vector<char*> argv;
    // These pointers go into the strings of command, which must not change from here on.
    for (auto& word : command) argv.push_back(word.data());
    argv.push_back(nullptr);

    int status = 0;
    Output output = capture([&] {
        const pid_t child = fork();
        if (child == 0) {
            // Set in the child only, so the caller's environment stays as it was.
            for (auto& variable : environment) putenv(const_cast<char*>(variable.c_str()));
            execvp(argv[0], argv.data());
            _exit(127);
        }
        waitpid(child, &status, 0);
    });
    // Exit 3 gives 3, signal 11 gives 139, and a program that can't be started gives 127.
    output.status = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    return output;
}

int count_threads()
{
    return int(std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator()));
}

void on_smallest_stack(std::function<void()> code)
{
    pthread_attr_t smallest;
    pthread_attr_init(&smallest);
    ASSERT_EQ(pthread_attr_setstacksize(&smallest, PTHREAD_STACK_MIN), 0);
    ASSERT_EQ(pthread_attr_setguardsize(&smallest, 8 << 20), 0);  // which large arrays can't step over
    pthread_t thread;
    ASSERT_EQ(pthread_create(&thread, &smallest, call_function, &code), 0);
    // The thread uses code by address, so it has to end before this returns.
    pthread_join(thread, nullptr);
}

std::string beside(const std::string& name)
{
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    const std::string self(path, length > 0 ? length : 0);
    // For /a/b/test this gives /a/b/ plus name; if readlink fails, rfind's npos + 1 wraps to 0 and
    // name alone remains.
    return self.substr(0, self.rfind('/') + 1) + name;
}

}  // namespace kit
