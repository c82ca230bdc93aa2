// Several functions offer the same: short forms and general ones, each with a twin for Fortran 2003, whose communicator is an integer.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "tests/fft/mpi/distributed.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(plan);

namespace {

// The communicator, in either language.
constexpr struct {
    operator MPI_Comm() const { return everyone; }
    operator MPI_Fint() const { return MPI_Comm_c2f(everyone); }
} comm;

class Entries : public testing::Test
{
protected:
    // What functions read and write: the rows of this process in either layout, and the arrays, as reals or as complex numbers.
    i64 rows, first_row, columns, first_column;
    Real in[1024], out[1024];
    Complex *const x = complex(in), *const y = complex(out);

    // Calls a function and returns all that it left.
    template <class Function> std::vector<double> call(Function function)
    {
        rows = first_row = columns = first_column = size = -77;
        kit::Integers().fill(in);
        std::ranges::fill(out, Real(0));
        const std::vector<double> before = numbers();
        keep(function());
        if (me() == 0) { EXPECT_FALSE(numbers() == before); }
        return numbers();
    }

private:
    i64 size;  // which functions return

    void keep(i64 returned) { size = returned; }
    void keep(Plan plan)
    {
        ASSERT_TRUE(plan);
        VFFT_EXPORT(execute)(plan);
        VFFT_EXPORT(destroy_plan)(plan);
    }
    std::vector<double> numbers() const
    {
        std::vector<double> all = {double(size), double(rows), double(first_row), double(columns), double(first_column)};
        all.insert(all.end(), std::begin(in), std::end(in));
        all.insert(all.end(), std::begin(out), std::end(out));
        return all;
    }
};

}  // namespace

// A function for C and its twin.
#define FORM(function, ...)                                    \
    result = call([&] { return MPI(function)(__VA_ARGS__); }); \
    EXPECT_TRUE(call([&] { return MPI(function##_f03)(__VA_ARGS__); }) == result) << #function;
// A shorter form of the line before.
#define SHORT(function, ...)                        \
    {                                               \
        const std::vector<double> before = result;  \
        FORM(function, __VA_ARGS__)                 \
        EXPECT_TRUE(result == before) << #function; \
    }

TEST_F(Entries, OfferTheSame)
{
    if (processes() != 4) return;
    const i64 n[] = {6, 4, 5}, howmany = 3, block = 2, transposed_block = 1;
    const unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT01, ARX_FFT_DHT}, preserve = ARX_FFT_PRESERVE_INPUT;
    constexpr unsigned there = ARX_FFT_MPI_TRANSPOSED_OUT, back = ARX_FFT_MPI_TRANSPOSED_IN, scrambled = ARX_FFT_MPI_SCRAMBLED_OUT;
    std::vector<double> result;
    shims.machines = 2;  // where transposes preserve their input only if they have to

    FORM(local_size_many_transposed, 3, n, howmany, block, transposed_block, comm, &rows, &first_row, &columns, &first_column)
    FORM(local_size_many, 3, n, howmany, block, comm, &rows, &first_row)
    FORM(local_size_transposed, 3, n, comm, &rows, &first_row, &columns, &first_column)
    SHORT(local_size_3d_transposed, 6, 4, 5, comm, &rows, &first_row, &columns, &first_column)
    FORM(local_size, 3, n, comm, &rows, &first_row)
    SHORT(local_size_3d, 6, 4, 5, comm, &rows, &first_row)
    FORM(local_size, 2, n, comm, &rows, &first_row)
    SHORT(local_size_2d, 6, 4, comm, &rows, &first_row)
    FORM(local_size_2d_transposed, 6, 4, comm, &rows, &first_row, &columns, &first_column)
    FORM(local_size_many_1d, 36, howmany, comm, 1, scrambled, &rows, &first_row, &columns, &first_column)
    FORM(local_size_many_1d, 36, 1, comm, 1, scrambled, &rows, &first_row, &columns, &first_column)
    SHORT(local_size_1d, 36, comm, 1, scrambled, &rows, &first_row, &columns, &first_column)

    FORM(plan_many_transpose, 6, 4, howmany, block, transposed_block, in, out, comm, preserve)
    FORM(plan_many_transpose, 6, 4, 1, 0, 0, in, out, comm, preserve)
    SHORT(plan_transpose, 6, 4, in, out, comm, preserve)

    FORM(plan_many_dft, 3, n, howmany, block, transposed_block, x, y, comm, 1, there)
    FORM(plan_many_dft, 3, n, 1, 0, 0, x, y, comm, 1, there)
    SHORT(plan_dft, 3, n, x, y, comm, 1, there)
    SHORT(plan_dft_3d, 6, 4, 5, x, y, comm, 1, there)
    FORM(plan_dft, 2, n, x, y, comm, 1, there)
    SHORT(plan_dft_2d, 6, 4, x, y, comm, 1, there)
    FORM(plan_dft, 1, n, x, y, comm, 1, scrambled)
    SHORT(plan_dft_1d, 6, x, y, comm, 1, scrambled)

    FORM(plan_many_r2r, 3, n, howmany, block, transposed_block, in, out, comm, kinds, there)
    FORM(plan_many_r2r, 3, n, 1, 0, 0, in, out, comm, kinds, there)
    SHORT(plan_r2r, 3, n, in, out, comm, kinds, there)
    SHORT(plan_r2r_3d, 6, 4, 5, in, out, comm, kinds[0], kinds[1], kinds[2], there)
    FORM(plan_r2r, 2, n, in, out, comm, kinds, there)
    SHORT(plan_r2r_2d, 6, 4, in, out, comm, kinds[0], kinds[1], there)

    FORM(plan_many_dft_r2c, 3, n, howmany, block, transposed_block, in, y, comm, there)
    FORM(plan_many_dft_r2c, 3, n, 1, 0, 0, in, y, comm, there)
    SHORT(plan_dft_r2c, 3, n, in, y, comm, there)
    SHORT(plan_dft_r2c_3d, 6, 4, 5, in, y, comm, there)
    FORM(plan_dft_r2c, 2, n, in, y, comm, there)
    SHORT(plan_dft_r2c_2d, 6, 4, in, y, comm, there)

    FORM(plan_many_dft_c2r, 3, n, howmany, block, transposed_block, x, out, comm, back)
    FORM(plan_many_dft_c2r, 3, n, 1, 0, 0, x, out, comm, back)
    SHORT(plan_dft_c2r, 3, n, x, out, comm, back)
    SHORT(plan_dft_c2r_3d, 6, 4, 5, x, out, comm, back)
    FORM(plan_dft_c2r, 2, n, x, out, comm, back)
    SHORT(plan_dft_c2r_2d, 6, 4, x, out, comm, back | there)  // of which it ignores the second one
    shims.machines = 1;
}
