// Scales the sums of products of bytes and adds them to C, in one of several ways to round.
#include "blas/kernel/bytes/bytes.hpp"
#include "simd/sve.hpp"

namespace blas::kernel {
namespace {

// Both halves of a vector of integers or floats, as doubles; and back, saturating, with 0 for NaN.
INLINE svfloat64_t lower(svint32_t x) { return svcvt_f64_x(svptrue_b64(), svunpklo(x)); }
INLINE svfloat64_t upper(svint32_t x) { return svcvt_f64_x(svptrue_b64(), svunpkhi(x)); }
INLINE svfloat64_t lower(svfloat32_t x) { return svcvt_f64_x(svptrue_b64(), svzip1(x, x)); }
INLINE svfloat64_t upper(svfloat32_t x) { return svcvt_f64_x(svptrue_b64(), svzip2(x, x)); }
INLINE svint32_t join(svfloat64_t lower, svfloat64_t upper)
{
    return svuzp1(svcvt_s32_x(svptrue_b64(), lower), svcvt_s32_x(svptrue_b64(), upper));
}

INLINE svint32_t exact(const Rounding& r, svint32_t sum, svint32_t c, svint32_t offset)
{
    const svbool_t all = svptrue_b32();
    return svadd_x(all, svmla_x(all, offset, c, int32_t(r.beta)), sum);
}

template <bool by_term> INLINE svint32_t rounded(const Rounding& r, svint32_t sum, svint32_t c, svint32_t offset)
{
    const svbool_t all = svptrue_b32();
    const svfloat32_t old = svcvt_f32_x(all, c);
    const double alpha = r.alpha;
    if constexpr (by_term) {
        const svint32_t product = join(svmul_x(all, lower(sum), alpha), svmul_x(all, upper(sum), alpha));
        return svadd_x(all, svadd_x(all, product, svcvt_s32_x(all, svmul_x(all, old, r.beta))), offset);
    } else {
        const svfloat32_t add = svcvt_f32_x(all, offset),
                          rest = r.fused ? svmla_x(all, add, old, r.beta) : svadd_x(all, svmul_x(all, old, r.beta), add);
        return join(
            svrinta_x(all, svmla_x(all, lower(rest), lower(sum), alpha)), svrinta_x(all, svmla_x(all, upper(rest), upper(sum), alpha)));
    }
}

// result(sum, c, offset) is the new C.
template <class Result>
INLINE void for_each_sum(int64_t m, int64_t n, const int32_t* sums, Offset offset, int32_t* c, int64_t ldc, Result result)
{
    for (int64_t j = 0; j < n; ++j, c += ldc, sums += m) {
        const svint32_t same = svdup_s32(offset.first[offset.per_column ? j : 0]);
        for (int64_t i = 0; i < m; i += svcntw()) {
            const svbool_t active = svwhilelt_b32(i, m);
            const svint32_t add = offset.per_row ? svld1(active, offset.first + i) : same;
            svst1(active, c + i, result(svld1(active, sums + i), svld1(active, c + i), add));
        }
    }
}

}  // namespace

void round_sums(const Rounding& r, int64_t m, int64_t n, const int32_t* sums, const Offset& offset, int32_t* c, int64_t ldc)
{
    const auto put = [&](auto result) INLINED { for_each_sum(m, n, sums, offset, c, ldc, result); };
    if (r.is_exact()) put([=](auto sum, auto c, auto add) INLINED { return exact(r, sum, c, add); });
    else if (r.by_term) put([=](auto sum, auto c, auto add) INLINED { return rounded<true>(r, sum, c, add); });
    else put([=](auto sum, auto c, auto add) INLINED { return rounded<false>(r, sum, c, add); });
}

}  // namespace blas::kernel
