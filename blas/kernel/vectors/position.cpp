// The first element of largest or smallest magnitude.
//
// Every lane keeps the best it has seen and the number of the vector where its group of vectors began; only a strictly
// better one replaces it. At last the best lanes name the earliest group, which is searched for the element itself.
// A NaN is never better. As the first element it has nothing to lose against, so it stays.
#include "blas/kernel/vectors/formula.hpp"
#include "blas/kernel/vectors/vector.hpp"

namespace blas::kernel {
namespace {

// The magnitudes of as many elements as a vector has lanes.
template <class R> INLINE auto magnitudes(svbool_t active, const R* x)
{
    return svabd_x(active, svld1(active, x), R(0));  // an operation, unlike svabs: it makes quiet NaNs of signalling ones
}
template <class R> INLINE auto magnitudes(svbool_t active, const Complex<R>* x)
{
    const auto both = svld2(active, reals(x));
    return svadd_x(active, svabs_x(active, svget2(both, 0)), svabs_x(active, svget2(both, 1)));
}

INLINE svuint32_t numbers(float, uint32_t value) { return svdup_u32(value); }
INLINE svuint64_t numbers(double, uint64_t value) { return svdup_u64(value); }

struct Largest {
    template <class R> static INLINE bool better(R a, R b) { return a > b; }
    template <class V> static INLINE svbool_t better(svbool_t active, V a, V b) { return svcmpgt(active, a, b); }
    template <class V> static INLINE V best(V a, V b) { return svmaxnm_x(svptrue_b8(), a, b); }
    template <class V> static INLINE auto best_lane(V a) { return svmaxv(svptrue_b8(), a); }
};
struct Smallest {
    template <class R> static INLINE bool better(R a, R b) { return a < b; }
    template <class V> static INLINE svbool_t better(svbool_t active, V a, V b) { return svcmplt(active, a, b); }
    template <class V> static INLINE V best(V a, V b) { return svminnm_x(svptrue_b8(), a, b); }
    template <class V> static INLINE auto best_lane(V a) { return svminv(svptrue_b8(), a); }
};

// The first element from `start` on with this magnitude; `start` if another thread has changed it meanwhile.
template <class T> INLINE int64_t find(int64_t start, int64_t n, const T* x, Real<T> value)
{
    using S = Sve<Real<T>>;
    for (int64_t i = start; i < n; i += S::lanes()) {
        const svbool_t active = S::below(i, n), found = svcmpeq(active, magnitudes(active, x + i), value);
        if (svptest_any(active, found)) return i + S::count(svbrkb_z(S::all(), found));
    }
    return start;
}

template <class Order, class T> INLINE int64_t first_best(int64_t n, const T* x)
{
    using R = Real<T>;
    using S = Sve<R>;
    const svbool_t all = S::all();
    auto best = S::dup(magnitude(*x));
    auto group = numbers(R(), 0), current = group;
    const auto compare = [&](svbool_t active, auto value) INLINED {
        const svbool_t better = Order::better(active, value, best);
        best = svsel(better, value, best);
        group = svsel(better, current, group);
    };
    const T* rest = x;
    int64_t left = n;
    for_each_block<4, R>(
        left,
        [&](const T* x) INLINED {
            const auto at = [=](int k) INLINED { return magnitudes(S::all(), x + k * S::lanes()); };
            compare(all, Order::best(Order::best(at(0), at(1)), Order::best(at(2), at(3))));
            current = svadd_x(all, current, 4);
        },
        rest);
    for_each_rest<R>(
        left,
        [&](svbool_t active, const T* x) INLINED {
            compare(active, magnitudes(active, x));
            current = svadd_x(all, current, 1);
        },
        rest);
    const R value = Order::best_lane(best);
    if (value != value) return 0;
    return find(svminv(svcmpeq(all, best, value), group) * S::lanes(), n, x, value);
}

constexpr int64_t few = 8;  // so many elements are compared one by one before a search pays

template <class Order, class T> INLINE int64_t position(int64_t n, const T* x, int64_t incx)
{
    if (incx == 1 && n > few) return first_best<Order>(n, x) + 1;
    Real<T> best = magnitude(*x);
    int64_t k = 0;
    for (int64_t i = 1; i < n; ++i)
        if (const Real<T> value = magnitude(x[i * incx]); Order::better(value, best)) {
            best = value;
            k = i;
        }
    return k + 1;
}

}  // namespace

template <class T> int64_t iamax(int64_t n, const T* x, int64_t incx) { return position<Largest>(n, x, incx); }
template <class T> int64_t iamin(int64_t n, const T* x, int64_t incx) { return position<Smallest>(n, x, incx); }

#define FOR_TYPE(T)                                     \
    template int64_t iamax(int64_t, const T*, int64_t); \
    template int64_t iamin(int64_t, const T*, int64_t);
FOR_TYPE(float)
FOR_TYPE(double)
FOR_TYPE(Complex<float>)
FOR_TYPE(Complex<double>)

}  // namespace blas::kernel
