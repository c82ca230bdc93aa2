// The tables of complex codelets.
#include <arm_sve.h>

#include <type_traits>
#include <utility>

#include "fft/codelets/complex/batches.hpp"
#include "fft/codelets/complex/outer_products.hpp"
#include "fft/codelets/complex/scalar_tables.hpp"

namespace VFFT {
namespace {

// pick(radix, direction) names the codelet of a family.
template <class Fn, class Pick, int... R>
constexpr Codelets<Fn> table(int twiddle_group, std::integer_sequence<int, R...>, [[maybe_unused]] Pick pick)
{
    Codelets<Fn> codelets{twiddle_group, {}, {}};
    ((codelets.forward[R - 1] = pick.template operator()<R, Direction::forward>()), ...);
    ((codelets.backward[R - 1] = pick.template operator()<R, Direction::backward>()), ...);
    return codelets;
}

using Radices =
    std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 23, 24, 29, 31, 32, 37, 64>;
using DirectRadices =
    std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 23, 24, 29, 31, 37, 64>;
using NeonRadices = std::conditional_t<has_neon_codelets, Radices, std::integer_sequence<int>>;
using ScaledRadices = std::conditional_t<has_scaled_codelets, Radices, std::integer_sequence<int>>;
using NeonBatchRadices = std::conditional_t<has_neon_batches, Radices, std::integer_sequence<int>>;
using SmeRadices = std::conditional_t<has_outer_products, std::integer_sequence<int, 16, 32>, std::integer_sequence<int>>;
using ScalarRadices = std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 15, 16, 17, 21, 24>;
using ScaledScalarRadices = std::conditional_t<has_scaled_codelets,
    std::integer_sequence<int, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 21, 24>, std::integer_sequence<int>>;

// Lengths in two rounds, which have codelets for whole transforms only. How far they are worth their code depends on the precision.
using ShortTwoRounds = std::integer_sequence<int, 22, 25, 26, 27, 28, 30>;
using MostTwoRounds = std::integer_sequence<int, 22, 25, 26, 27, 28, 30, 33, 35, 36, 39, 40, 42, 44, 45, 48>;
using AllTwoRounds = std::integer_sequence<int, 22, 25, 26, 27, 28, 30, 33, 35, 36, 39, 40, 42, 44, 45, 48, 49, 50, 52, 54, 55, 56, 60, 63>;
using NeonTwoRounds =
    std::conditional_t<sizeof(Real) == 8, AllTwoRounds, std::conditional_t<has_neon_codelets, MostTwoRounds, std::integer_sequence<int>>>;
using NeonBatchTwoRounds = std::conditional_t<has_neon_batches, ShortTwoRounds, std::integer_sequence<int>>;
using SveTwoRounds = std::conditional_t<sizeof(Real) == 8, AllTwoRounds, ShortTwoRounds>;

template <int... A, int... B>
constexpr std::integer_sequence<int, A..., B...> operator+(std::integer_sequence<int, A...>, std::integer_sequence<int, B...>)
{
    return {};
}

#define FAMILY(unit, member) []<int R, Direction D>() { return &unit##Codelets<R, D>::member; }

}  // namespace

constinit const Codelets<DirectFn> neon_direct = table<DirectFn>(0, NeonRadices() + NeonTwoRounds(), FAMILY(Neon, direct));
constinit const Codelets<StridedFn> neon_direct_strided = table<StridedFn>(0, NeonRadices(), FAMILY(Neon, direct_strided));
constinit const Codelets<StageFn> neon_first = table<StageFn>(1, NeonRadices(), FAMILY(Neon, first));
constinit const Codelets<StageFn> neon_first_strided = table<StageFn>(1, NeonRadices(), FAMILY(Neon, first_strided));
constinit const Codelets<StageFn> neon_middle = table<StageFn>(1, NeonRadices(), FAMILY(Neon, middle));
constinit const Codelets<StageFn> neon_last = table<StageFn>(by_precision(1, 2, 1), NeonRadices(), FAMILY(Neon, last));
constinit const Codelets<StageFn> neon_last_strided = table<StageFn>(1, NeonRadices(), FAMILY(Neon, last_strided));

constinit const Codelets<BatchFn> neon_batched = table<BatchFn>(0, NeonBatchRadices() + NeonBatchTwoRounds(), FAMILY(NeonBatch, all));
constinit const Codelets<StageFn> neon_first_group = table<StageFn>(1, NeonBatchRadices(), FAMILY(NeonGroup, first));
constinit const Codelets<StageFn> neon_last_group = table<StageFn>(1, NeonBatchRadices(), FAMILY(NeonGroup, last));

constinit const Codelets<DirectFn> sve_direct = table<DirectFn>(0, DirectRadices(), FAMILY(Sve, direct));
constinit const Codelets<StridedFn> sve_batched = table<StridedFn>(0, Radices(), FAMILY(Sve, batched));
constinit const Codelets<StageFn> sve_first = table<StageFn>(1, Radices(), FAMILY(Sve, first));
constinit const Codelets<StageFn> sve_first_strided = table<StageFn>(1, Radices(), FAMILY(Sve, first_strided));
constinit const Codelets<StageFn> sve_first_group = table<StageFn>(1, Radices() + SveTwoRounds(), FAMILY(Sve, first_group));
constinit const Codelets<StageFn> sve_middle = table<StageFn>(1, Radices(), FAMILY(Sve, middle));
constinit const Codelets<StageFn> sve_middle_group = table<StageFn>(1, Radices(), FAMILY(Sve, middle_group));
constinit const Codelets<StageFn> sve_last = table<StageFn>(0, Radices(), FAMILY(Sve, last));
constinit const Codelets<StageFn> sve_last_strided = table<StageFn>(1, Radices(), FAMILY(Sve, last_strided));
constinit const Codelets<StageFn> sve_last_group = table<StageFn>(1, Radices(), FAMILY(Sve, last_group));
constinit const Codelets<StageFn> sve_first_narrow = table<StageFn>(1, ScaledRadices(), FAMILY(Sve, first_narrow));
constinit const Codelets<StageFn> sve_first_group_narrow = table<StageFn>(1, ScaledRadices(), FAMILY(Sve, first_group_narrow));
constinit const Codelets<StageFn> sve_last_wide = table<StageFn>(0, ScaledRadices(), FAMILY(Sve, last_wide));
constinit const Codelets<StageFn> sve_last_group_wide = table<StageFn>(1, ScaledRadices(), FAMILY(Sve, last_group_wide));
constinit const Codelets<StageFn> sve_whole_wide = table<StageFn>(1, ScaledRadices(), FAMILY(Sve, whole_wide));
constinit const Codelets<StageFn> sve_dit_first = table<StageFn>(0, Radices(), FAMILY(Sve, dit_first));
constinit const Codelets<StageFn> sve_dit_middle = table<StageFn>(0, Radices(), FAMILY(Sve, dit_middle));
constinit const Codelets<StageFn> sve_dit_last = table<StageFn>(0, Radices(), FAMILY(Sve, dit_last));
constinit const Codelets<StageFn> sme_first = table<StageFn>(0, SmeRadices(), FAMILY(Sme, first));

constinit const Codelets<DirectFn> scalar_direct = table<DirectFn>(0, ScalarRadices(), FAMILY(Scalar, direct));
constinit const Codelets<DirectFn> scalar_zoom_out = table<DirectFn>(0, ScaledScalarRadices(), FAMILY(Scalar, zoom_out));
constinit const Codelets<WideDirectFn> scalar_zoom_in = table<WideDirectFn>(0, ScaledScalarRadices(), FAMILY(Scalar, zoom_in));
constinit const Codelets<WideDirectFn> scalar_scale = table<WideDirectFn>(0, ScaledScalarRadices(), FAMILY(Scalar, scale));

const Codelets<StageFn>& choose_last() { return has_neon_codelets && svcntb() == 16 ? neon_last : sve_last; }

}  // namespace VFFT
