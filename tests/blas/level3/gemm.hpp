// The entries of a matrix product by element type.
#pragma once
#include "tests/blas/level3/matrix.hpp"

template <class T> struct Gemm;
#define GEMM(t, T)                                    \
    template <> struct Gemm<T> {                      \
        static constexpr auto by_c = cblas_##t##gemm; \
        static constexpr auto by_fortran = t##gemm_;  \
    };
GEMM(s, float)
GEMM(d, double)
GEMM(c, std::complex<float>)
GEMM(z, std::complex<double>)
#undef GEMM
