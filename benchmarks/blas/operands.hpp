// The benchmark of a routine is one line: its name, element type, steps (multiply-adds, or elements) and a call.
//
//     VECTORS(daxpy, double, n, cblas_daxpy(n, 1, x, 1, y, 1))
//     MATRICES(zgemv, Complex, (n * n), cblas_zgemv(CblasColMajor, CblasNoTrans, n, n, &one, a, n, x, 1, &one, y, 1))
//
// The call may use the vectors x and y, with MATRICES also the n x n matrices a, b and c.
#pragma once
#include <complex>
#include <memory>

#include "benchmarks/frame.hpp"
#include "include/vblas.h"

namespace bench {

template <class T> constexpr int flops_per_step = 2;
template <class R> constexpr int flops_per_step<std::complex<R>> = 8;

// All ones, but a is the identity: however often a call is repeated, its numbers neither vanish nor overflow.
template <class T> struct Operands {
    std::vector<T> x, y, a, b, c;

    Operands(int n, std::size_t matrix) : x(n, 1), y(n, 1), a(matrix), b(matrix, 1), c(matrix, 1)
    {
        for (std::size_t i = 0; i < matrix; i += n + 1) a[i] = 1;
    }
};

template <class T, class Steps, class Call> Routine routine(const char* name, std::vector<int> sizes, int order, Steps steps, Call call)
{
    return {name, std::move(sizes),
        [=](double n) {
            return Work{flops_per_step<T> * steps(n), steps(n)};
        },
        [=](int n) {
            const auto operands = std::make_shared<Operands<T>>(n, order == 2 ? std::size_t(n) * n : 0);
            return [=] { call(n, operands->x.data(), operands->y.data(), operands->a.data(), operands->b.data(), operands->c.data()); };
        }};
}

}  // namespace bench

using ComplexFloat = std::complex<float>;
using Complex = std::complex<double>;

#define ROUTINE(name, T, steps, sizes, order, ...)                                                                                     \
    static const bench::Listed name(bench::routine<T>(                                                                                 \
        #name, std::vector<int> sizes, order, [](double n) { return steps; },                                                          \
        [](int n, [[maybe_unused]] T* x, [[maybe_unused]] T* y, [[maybe_unused]] T* a, [[maybe_unused]] T* b, [[maybe_unused]] T* c) { \
            [[maybe_unused]] constexpr T one = 1, minus_one = -1;                                                                      \
            __VA_ARGS__;                                                                                                               \
        }));
#define VECTORS(name, T, steps, ...) ROUTINE(name, T, steps, ({100, 10000, 1000000}), 1, __VA_ARGS__)
#define MATRICES(name, T, steps, ...) ROUTINE(name, T, steps, ({1, 4, 8, 16, 32, 64, 100, 480, 1000}), 2, __VA_ARGS__)
