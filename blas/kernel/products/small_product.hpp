// Products of small matrices, which are read where they lie.
#pragma once
#include "blas/kernel/matrices/operand.hpp"

namespace blas::kernel {

// C = alpha A B + beta C for an m x n matrix C and operands of any kind.
template <class A, class B, class T> struct SmallProduct {
    int64_t m, n, steps;
    A a;
    B b;
    T* c;
    int64_t ldc;
    T alpha, beta;
};

// Whether both operands are used as they lie. Else panels of one are copied to the stack, with all steps: of A if its rows aren't
// side by side or just one of the two is conjugated.
template <class A, class B> constexpr bool lies_ready(const A&, const B&) { return false; }
template <class T> constexpr bool lies_ready(const Operand<T>& a, const Operand<T>& b)
{
    return a.lane_stride == 1 && (!is_complex<T> || a.conjugate == b.conjugate);
}

// A copied panel takes up to 72 KB, which fit the stack of any thread, and has so many steps at most. No standard block is deeper, and
// their panels are whole ones.
constexpr int64_t largest_copy = 72 << 10, most_copied_steps = 1024;

// The order of operations is that of packed blocks.
template <class A, class B, class T> void multiply_in_place(const SmallProduct<A, B, T>& p);

}  // namespace blas::kernel
