// The functions for Fortran 2003: what their twins for C do, on a communicator that is an integer. And the short forms of both.
#include <gtest/gtest.h>

#include <vector>

#include "fft/prec.hpp"
#include "include/vfft_mpi.h"
#include "tests/fft/mpi/shims.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(plan);
using Complex = VFFT_EXPORT(complex);
#define MPI(function) VFFT_EXPORT(mpi_##function)

namespace {

// All processes, in either language.
constexpr struct {
    operator MPI_Comm() const { return MPI_COMM_WORLD; }
    operator MPI_Fint() const { return MPI_Comm_c2f(MPI_COMM_WORLD); }
} world;

struct Results {
    i64 size = 0, shares[4] = {-77, -77, -77, -77};
    std::vector<Real> in = std::vector<Real>(1024), out = in;
    bool operator==(const Results&) const = default;
};

// Keeps what a function returns: a plan by what it computes.
void keep(i64 size, Results& results) { results.size = size; }
void keep(Plan plan, Results& results)
{
    ASSERT_TRUE(plan);
    MPI(execute_r2r)(plan, results.in.data(), results.out.data());
    VFFT_EXPORT(destroy_plan)(plan);
}

template <class Function> Results call(Function function)
{
    Results results;
    kit::Integers().fill(results.in);
    const Results before = results;
    keep(function(results.in.data(), results.out.data(), results.shares), results);
    if (me() == 0) { EXPECT_FALSE(results == before); }
    return results;
}

}  // namespace

// The arguments may name the arrays: as reals in and out, as complex numbers x and y, and the shares that are found.
#define SAME(function, ...)                                                                                                     \
    {                                                                                                                           \
        const auto call_either = [&](auto entry) {                                                                              \
            return call([&](Real* in, Real* out, i64* shares) {                                                                 \
                [[maybe_unused]] Complex *const x = reinterpret_cast<Complex*>(in), *const y = reinterpret_cast<Complex*>(out); \
                [[maybe_unused]] i64 *const a = shares, *const b = shares + 1, *const c = shares + 2, *const d = shares + 3;    \
                return entry(__VA_ARGS__);                                                                                      \
            });                                                                                                                 \
        };                                                                                                                      \
        last = call_either(MPI(function));                                                                                      \
        EXPECT_TRUE(call_either(MPI(function##_f03)) == last) << #function;                                                     \
    }
// A shorter form of the line before.
#define SHORT(function, ...)                      \
    {                                             \
        const Results before = last;              \
        SAME(function, __VA_ARGS__)               \
        EXPECT_TRUE(last == before) << #function; \
    }

TEST(Fortran, DoesTheSameOnItsCommunicator)
{
    if (processes() != 4) return;
    const i64 n[] = {6, 4, 5};
    const unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT01, ARX_FFT_DHT};
    constexpr unsigned there = ARX_FFT_MPI_TRANSPOSED_OUT, back = ARX_FFT_MPI_TRANSPOSED_IN;
    Results last;
    shims.machines = 2;  // where transposes preserve their input only if they have to
    SAME(local_size_many_transposed, 3, n, 3, 2, 1, world, a, b, c, d)
    SAME(local_size_many, 3, n, 3, 2, world, a, b)
    SAME(local_size_transposed, 3, n, world, a, b, c, d)
    SHORT(local_size_3d_transposed, 6, 4, 5, world, a, b, c, d)
    SAME(local_size, 3, n, world, a, b)
    SHORT(local_size_3d, 6, 4, 5, world, a, b)
    SAME(local_size, 2, n, world, a, b)
    SHORT(local_size_2d, 6, 4, world, a, b)
    SAME(local_size_2d_transposed, 6, 4, world, a, b, c, d)
    SAME(local_size_many_1d, 36, 3, world, 1, ARX_FFT_MPI_SCRAMBLED_OUT, a, b, c, d)
    SAME(local_size_1d, 36, world, 1, ARX_FFT_MPI_SCRAMBLED_OUT, a, b, c, d)
    SAME(plan_many_transpose, 6, 4, 3, 2, 1, in, out, world, ARX_FFT_PRESERVE_INPUT)
    SAME(plan_many_transpose, 6, 4, 1, 0, 0, in, out, world, ARX_FFT_PRESERVE_INPUT)
    SHORT(plan_transpose, 6, 4, in, out, world, ARX_FFT_PRESERVE_INPUT)
    SAME(plan_many_dft, 3, n, 3, 2, 1, x, y, world, 1, there)
    SAME(plan_dft, 3, n, x, y, world, 1, there)
    SHORT(plan_dft_3d, 6, 4, 5, x, y, world, 1, there)
    SAME(plan_dft, 2, n, x, y, world, 1, there)
    SHORT(plan_dft_2d, 6, 4, x, y, world, 1, there)
    SAME(plan_dft_1d, 36, x, y, world, 1, ARX_FFT_MPI_SCRAMBLED_OUT)
    SAME(plan_many_r2r, 3, n, 3, 2, 1, in, out, world, kinds, there)
    SAME(plan_r2r, 3, n, in, out, world, kinds, there)
    SHORT(plan_r2r_3d, 6, 4, 5, in, out, world, kinds[0], kinds[1], kinds[2], there)
    SAME(plan_r2r, 2, n, in, out, world, kinds, there)
    SHORT(plan_r2r_2d, 6, 4, in, out, world, kinds[0], kinds[1], there)
    SAME(plan_many_dft_r2c, 3, n, 3, 2, 1, in, y, world, there)
    SAME(plan_dft_r2c, 3, n, in, y, world, there)
    SHORT(plan_dft_r2c_3d, 6, 4, 5, in, y, world, there)
    SAME(plan_dft_r2c, 2, n, in, y, world, there)
    SHORT(plan_dft_r2c_2d, 6, 4, in, y, world, there)
    SAME(plan_many_dft_c2r, 3, n, 3, 2, 1, x, out, world, back)
    SAME(plan_dft_c2r, 3, n, x, out, world, back)
    SHORT(plan_dft_c2r_3d, 6, 4, 5, x, out, world, back)
    SAME(plan_dft_c2r, 2, n, x, out, world, back)
    SHORT(plan_dft_c2r_2d, 6, 4, x, out, world, back | there)  // of which it ignores the second one
    shims.machines = 1;
}
