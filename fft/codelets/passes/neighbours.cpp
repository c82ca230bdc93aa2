#include "fft/codelets/passes/neighbours.hpp"

#include "simd/sve.hpp"

namespace VFFT {
namespace {

// Places that are some distance apart, for as many elements as a vector moves. Halves lie in lanes of 32 bits.
template <class T> INLINE auto places(i64 distance)
{
    if constexpr (sizeof(T) == 8) return svindex_s64(0, distance);
    else return svindex_s32(0, distance);
}
template <class T> using Lane = std::conditional_t<sizeof(T) == 8, double, float>;

template <class T, class Places> INLINE void gather(svbool_t active, const T* from, Places apart, T* to)
{
    using Half = std::uint16_t;
    if constexpr (sizeof(T) > 2) svst1(active, to, svld1_gather_index(active, from, apart));
    else svst1h(active, reinterpret_cast<Half*>(to), svld1uh_gather_index_u32(active, reinterpret_cast<const Half*>(from), apart));
}
template <class T, class Places> INLINE void scatter(svbool_t active, const T* from, T* to, Places apart)
{
    using Half = std::uint16_t;
    if constexpr (sizeof(T) > 2) svst1_scatter_index(active, to, apart, svld1(active, from));
    else svst1h_scatter_index(active, reinterpret_cast<Half*>(to), apart, svld1uh_u32(active, reinterpret_cast<const Half*>(from)));
}

}  // namespace

void gather_neighbours(const Real* in, const Apart& from, Real* out, i64 row, i64 n, i64 count)
{
    const auto apart = places<Real>(from.member);
    for (i64 t = 0; t < count; t += Sve<Lane<Real>>::lanes()) {
        const svbool_t active = Sve<Lane<Real>>::below(t, count);
        for (i64 j = 0; j < n; ++j) gather(active, in + t * from.member + j * from.element, apart, out + t + j * row);
    }
}

void scatter_neighbours(const Real* in, i64 row, Real* out, const Apart& to, i64 n, i64 count)
{
    const auto apart = places<Real>(to.member);
    for (i64 t = 0; t < count; t += Sve<Lane<Real>>::lanes()) {
        const svbool_t active = Sve<Lane<Real>>::below(t, count);
        for (i64 j = 0; j < n; ++j) scatter(active, in + t + j * row, out + t * to.member + j * to.element, apart);
    }
}

}  // namespace VFFT
