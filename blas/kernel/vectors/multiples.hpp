// Multiples of several vectors, added to another one in a single reading of it.
#pragma once
#include "blas/kernel/vectors/formula.hpp"

namespace blas::kernel {
namespace {

// to += factor[0] from[0] + factor[1] from[1] + ..., or with the conjugates of `from`: the terms of an element are added in this order,
// each fused.
template <int count, class T>
INLINE void add_multiples(int64_t n, const T* const (&from)[count], const T (&factor)[count], bool conjugate, T* to)
{
    using V = typename Sve<Real<T>>::Vector;
    constexpr int most = count == 6 ? 8 : 4;  // the more columns, the sooner they drive each other out of the cache
    with_factors(factor, conjugate, [&](auto f) INLINED {
        for_each_stretch<Real<T>, most>(n * parts<T>, [&](auto vectors, svbool_t active, int64_t at) INLINED {
            registers<V, vectors>([&](auto sum) INLINED {
                unroll<vectors>([&](auto v) INLINED { sum[v] = svld1_vnum(active, reals(to) + at, v); });
                unroll<count>([&](auto k) INLINED {
                    unroll<vectors>([&](auto v) INLINED {
                        sum[v] = add_multiple<T>(active, sum[v], f[k], f[count + k], svld1_vnum(active, reals(from[k]) + at, v));
                    });
                });
                unroll<vectors>([&](auto v) INLINED { svst1_vnum(active, reals(to) + at, v, sum[v]); });
            });
        });
    });
}

}  // namespace
}  // namespace blas::kernel
