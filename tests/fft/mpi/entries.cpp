// Several functions offer the same: short forms and general ones, each with a twin for Fortran 2003, whose communicator is an integer.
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

// The communicator, in either language.
constexpr struct {
    operator MPI_Comm() const { return everyone; }
    operator MPI_Fint() const { return MPI_Comm_c2f(everyone); }
} comm;

struct Results {
    i64 size = 0, shares[4] = {-77, -77, -77, -77};
    std::vector<Real> in = std::vector<Real>(1024), out = in;
    bool operator==(const Results&) const = default;
};

// Keeps what a function returns: a plan by what it computes.
void keep(i64 size, Results& results) { results.size = size; }
void keep(Plan plan, Results&)
{
    ASSERT_TRUE(plan);
    VFFT_EXPORT(execute)(plan);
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

// A function for C and its twin. The arguments may name the arrays: as reals in and out, as complex numbers x and y, and the shares that
// are found.
#define FORM(function, ...)                                                                                                     \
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
        FORM(function, __VA_ARGS__)               \
        EXPECT_TRUE(last == before) << #function; \
    }

TEST(Entries, OfferTheSame)
{
    if (processes() != 4) return;
    const i64 n[] = {6, 4, 5};
    const unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT01, ARX_FFT_DHT};
    constexpr unsigned there = ARX_FFT_MPI_TRANSPOSED_OUT, back = ARX_FFT_MPI_TRANSPOSED_IN;
    Results last;
    shims.machines = 2;  // where transposes preserve their input only if they have to
    FORM(local_size_many_transposed, 3, n, 3, 2, 1, comm, a, b, c, d)
    FORM(local_size_many, 3, n, 3, 2, comm, a, b)
    FORM(local_size_transposed, 3, n, comm, a, b, c, d)
    SHORT(local_size_3d_transposed, 6, 4, 5, comm, a, b, c, d)
    FORM(local_size, 3, n, comm, a, b)
    SHORT(local_size_3d, 6, 4, 5, comm, a, b)
    FORM(local_size, 2, n, comm, a, b)
    SHORT(local_size_2d, 6, 4, comm, a, b)
    FORM(local_size_2d_transposed, 6, 4, comm, a, b, c, d)
    FORM(local_size_many_1d, 36, 3, comm, 1, ARX_FFT_MPI_SCRAMBLED_OUT, a, b, c, d)
    FORM(local_size_many_1d, 36, 1, comm, 1, ARX_FFT_MPI_SCRAMBLED_OUT, a, b, c, d)
    SHORT(local_size_1d, 36, comm, 1, ARX_FFT_MPI_SCRAMBLED_OUT, a, b, c, d)
    FORM(plan_many_transpose, 6, 4, 3, 2, 1, in, out, comm, ARX_FFT_PRESERVE_INPUT)
    FORM(plan_many_transpose, 6, 4, 1, 0, 0, in, out, comm, ARX_FFT_PRESERVE_INPUT)
    SHORT(plan_transpose, 6, 4, in, out, comm, ARX_FFT_PRESERVE_INPUT)
    FORM(plan_many_dft, 3, n, 3, 2, 1, x, y, comm, 1, there)
    FORM(plan_many_dft, 3, n, 1, 0, 0, x, y, comm, 1, there)
    SHORT(plan_dft, 3, n, x, y, comm, 1, there)
    SHORT(plan_dft_3d, 6, 4, 5, x, y, comm, 1, there)
    FORM(plan_dft, 2, n, x, y, comm, 1, there)
    SHORT(plan_dft_2d, 6, 4, x, y, comm, 1, there)
    FORM(plan_dft, 1, n, x, y, comm, 1, ARX_FFT_MPI_SCRAMBLED_OUT)
    SHORT(plan_dft_1d, 6, x, y, comm, 1, ARX_FFT_MPI_SCRAMBLED_OUT)
    FORM(plan_many_r2r, 3, n, 3, 2, 1, in, out, comm, kinds, there)
    FORM(plan_many_r2r, 3, n, 1, 0, 0, in, out, comm, kinds, there)
    SHORT(plan_r2r, 3, n, in, out, comm, kinds, there)
    SHORT(plan_r2r_3d, 6, 4, 5, in, out, comm, kinds[0], kinds[1], kinds[2], there)
    FORM(plan_r2r, 2, n, in, out, comm, kinds, there)
    SHORT(plan_r2r_2d, 6, 4, in, out, comm, kinds[0], kinds[1], there)
    FORM(plan_many_dft_r2c, 3, n, 3, 2, 1, in, y, comm, there)
    FORM(plan_many_dft_r2c, 3, n, 1, 0, 0, in, y, comm, there)
    SHORT(plan_dft_r2c, 3, n, in, y, comm, there)
    SHORT(plan_dft_r2c_3d, 6, 4, 5, in, y, comm, there)
    FORM(plan_dft_r2c, 2, n, in, y, comm, there)
    SHORT(plan_dft_r2c_2d, 6, 4, in, y, comm, there)
    FORM(plan_many_dft_c2r, 3, n, 3, 2, 1, x, out, comm, back)
    FORM(plan_many_dft_c2r, 3, n, 1, 0, 0, x, out, comm, back)
    SHORT(plan_dft_c2r, 3, n, x, out, comm, back)
    SHORT(plan_dft_c2r_3d, 6, 4, 5, x, out, comm, back)
    FORM(plan_dft_c2r, 2, n, x, out, comm, back)
    SHORT(plan_dft_c2r_2d, 6, 4, x, out, comm, back | there)  // of which it ignores the second one
    shims.machines = 1;
}
