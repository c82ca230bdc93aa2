// What level-2 calls have in common: a triangle as an argument, and vectors that are copied to unit stride for the code that computes.
#pragma once
#include <cstdlib>
#include <optional>

#include "blas/driver/level2_columns.hpp"
#include "blas/interface/call.hpp"
#include "blas/kernel/vectors/vector.hpp"
#include "blas/runtime/memory.hpp"

namespace blas {

// One triangle of a square matrix as a call describes it. `triangle` is a number of Triangle, 2 more for the conjugate of a Hermitian
// matrix, or `invalid`. Bands have k, packed matrices no lda: that moves the places of later arguments.
template <class A> struct TriangleArgument {
    driver::Storage storage;
    CBLAS_LAYOUT layout;
    int triangle;
    int64_t n, k;
    A* a;
    int64_t lda;

    bool is_band() const { return storage == driver::Storage::band; }
    bool is_packed() const { return storage == driver::Storage::packed; }
    bool lda_too_small() const { return !is_packed() && lda < (is_band() ? k + 1 : std::max(n, int64_t(1))); }
    template <class T> driver::Columns<T> columns() const
    {
        return driver::columns(storage, Triangle(triangle % 2), n, k, static_cast<T*>(a), lda);
    }
};

// The same from the arguments of an entry, in either form.
template <class A> using Untyped = std::conditional_t<std::is_const_v<A>, const void, void>;
template <class A, class Int> TriangleArgument<Untyped<A>> full(CBLAS_LAYOUT layout, int triangle, Int n, A* a, Int lda)
{
    return {driver::Storage::full, layout, triangle, value(n), 0, a, value(lda)};
}
template <class A, class Int> TriangleArgument<Untyped<A>> band(CBLAS_LAYOUT layout, int triangle, Int n, Int k, A* a, Int lda)
{
    return {driver::Storage::band, layout, triangle, value(n), value(k), a, value(lda)};
}
template <class A, class Int> TriangleArgument<Untyped<A>> packed(CBLAS_LAYOUT layout, int triangle, Int n, A* a)
{
    return {driver::Storage::packed, layout, triangle, value(n), 0, a, 0};
}

// A caller's vector from its element 0 on.
template <class T> struct Strided {
    T* first;
    int64_t n, increment;

    int64_t copied() const { return increment == 1 ? 0 : n; }
};
template <class T> Strided<const T> input(const void* x, int64_t n, int64_t increment) { return {first<T>(x, n, increment), n, increment}; }
template <class T> Strided<T> output(void* x, int64_t n, int64_t increment) { return {first<T>(x, n, increment), n, increment}; }

// Room for `count` elements: small ones on the stack, others from the pool.
template <class T> class WorkSpace
{
public:
    explicit WorkSpace(int64_t count)
    {
        if (count * sizeof(T) > sizeof stack) pool.emplace(count * sizeof(T));
    }
    T* begin() { return pool ? pool->template as<T>() : stack; }  // null without memory

private:
    alignas(64) T stack[2048 / sizeof(T)];
    std::optional<WorkBlock> pool;
};

// work(vectors..., free) on vectors of unit stride: the caller's own, or copies in `free` where theirs is another. Copies of
// outputs are written back afterwards.
template <class T, class Work> void work_on_copies(T* free, Work work) { work(free); }
template <class T, class Work, class X, class... Others>
void work_on_copies(T* free, Work work, const Strided<X>& x, const Strided<Others>&... others)
{
    if (x.increment == 1)
        return work_on_copies(
            free, [&](auto*... rest) { work(x.first, rest...); }, others...);
    kernel::copy<T>(x.n, x.first, x.increment, free, 1);
    work_on_copies(
        free + x.n, [&](auto*... rest) { work(static_cast<X*>(free), rest...); }, others...);
    if constexpr (!std::is_const_v<X>) kernel::copy<T>(x.n, free, 1, x.first, x.increment);
}

// The same in memory for all copies and `extra` elements more. False without memory: then nothing is done.
template <class T, class Work, class... X> [[gnu::noinline]] bool in_work_space(int64_t extra, Work work, Strided<X>... vectors)
{
    WorkSpace<T> space((extra + ... + vectors.copied()));
    if (!space.begin()) return false;
    work_on_copies(space.begin(), work, vectors...);
    return true;
}

// Most calls need no memory, and `work` finds their vectors in registers if it captures by value.
template <class T, class Work, class... X> INLINE bool on_unit_strides(int64_t extra, Work work, const Strided<X>&... vectors)
{
    if (extra > 0 || (... || (vectors.increment != 1))) return in_work_space<T>(extra, work, vectors...);
    work(vectors.first..., nullptr);
    return true;
}

// y = beta y. A beta of 0 clears whatever y holds.
template <class T> INLINE void scale(T beta, const Strided<T>& y)
{
    T* const lowest = y.increment < 0 ? y.first + (y.n - 1) * y.increment : y.first;
    if (equals(beta, Real<T>(1))) return;
    if (equals(beta, Real<T>(0))) kernel::zero(y.n, lowest, std::abs(y.increment));
    else kernel::scal(y.n, beta, lowest, std::abs(y.increment));
}

}  // namespace blas
