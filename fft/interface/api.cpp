// The exported planning and execution functions. Every planning function ends in plan_problem.
#include <algorithm>

#include "fft/interface/request.hpp"
#include "include/vfft.h"

namespace VFFT {
namespace {

using Plan = VFFT_EXPORT(plan);
using Complex = VFFT_EXPORT(complex);

Plan handle(FftPlan* plan) { return reinterpret_cast<Plan>(plan); }

// ---- Shapes of any kind: every dimension and every loop has its own strides ----

template <class Given> struct Shape {
    int rank;
    const Given* dims;
    int howmany_rank;
    const Given* howmany;
};

// Copies dimensions if all of them make sense.
template <class Given> bool read(const Given* from, int count, Dimension* to)
{
    if (count < 0 || count > max_rank || (count > 0 && !from)) return false;
    for (int d = 0; d < count; ++d) {
        if (from[d].n < 1 || from[d].is < 1 || from[d].os < 1) return false;
        to[d] = {from[d].n, from[d].is, from[d].os};
    }
    return true;
}

// Whether no two numbers of complex transforms lie in one place, as far as that is checked.
bool is_separable(const Dimension* dims, int rank, const Dimension* loops, int loop_count)
{
    if (rank == 0 || (rank == 1 && dims[0].n == 1)) return true;
    for (const auto stride : {&Dimension::is, &Dimension::os}) {
        const auto span = [=](const Dimension& d, i64 n) { return multiply(n, d.*stride); };
        const auto fits = [=](const Dimension& inner, const Dimension& outer) { return span(inner, inner.n) <= outer.*stride; };
        if (rank == 2 && dims[1].*stride < dims[0].*stride && dims[0].*stride <= span(dims[1], dims[1].n - 1)) return false;
        if (rank == 4 && (span(dims[2], dims[2].n - 1) >= dims[1].*stride || !fits(dims[1], dims[0]))) return false;
        for (int k = 1; k < loop_count && loop_count < 4; ++k)
            if (!fits(loops[k], loops[k - 1])) return false;
    }
    return true;
}

// Only the functions with 32-bit numbers check the layout of complex transforms. To them one of a single number is a mere move too
// (one between reals may double it), and a move needs no dimensions.
template <class Given> constexpr bool checks_more = std::is_same_v<Given, arx_fft_dimension>;

template <class Given> bool describe(Problem& problem, Shape<Given> shape)
{
    Dimension dims[max_rank], howmany[max_rank];
    const bool may_move = checks_more<Given> && !problem.split && (problem.kind == Kind::c2c || problem.kind == Kind::r2r);
    if (may_move && problem.kind == Kind::c2c && shape.rank == 1 && shape.dims && shape.dims->n == 1) shape.rank = 0;
    if (!shape.dims && !(may_move && shape.rank == 0)) return false;
    if (!read(shape.dims, shape.rank, dims) || !read(shape.howmany, shape.howmany_rank, howmany)) return false;
    if (checks_more<Given> && problem.kind == Kind::c2c && !is_separable(dims, shape.rank, howmany, shape.howmany_rank)) return false;
    problem.shape(dims, shape.rank).batch(howmany, shape.howmany_rank);
    return true;
}

template <class Given> Plan plan_shape(const Shape<Given>& shape, Problem problem, unsigned flags)
{
    return describe(problem, shape) ? handle(plan_problem(problem, flags)) : nullptr;
}

template <class Given> Plan plan_real_shape(const Shape<Given>& shape, Problem problem, const unsigned* kinds, unsigned flags)
{
    if (!describe(problem, shape) || (!kinds && !(checks_more<Given> && problem.rank == 0))) return nullptr;
    const bool single = problem.rank == 1 && shape.howmany_rank == 0;
    const auto [n, is, os] = problem.dims[0];
    if (checks_more<Given> && single && problem.in_place() && n > 1 && is != os) return nullptr;
    std::transform(kinds, kinds + problem.rank, problem.kinds, [](unsigned kind) { return R2rKind(kind); });
    return handle(plan_problem(problem, flags));
}

Problem interleaved(Kind kind, int sign, const void* in, void* out)
{
    Problem problem;
    return problem.as(kind, sign == ARX_FFT_FORWARD ? -1 : 1).on(in, out);
}

Problem split(Kind kind, int sign, const void* in, const void* in_imaginary, void* out, void* out_imaginary)
{
    Problem problem = interleaved(kind, sign, in, out);
    problem.split = true, problem.in_imaginary = in_imaginary, problem.out_imaginary = out_imaginary;
    return problem;
}

const FftPlan* node(Plan plan) { return reinterpret_cast<const FftPlan*>(plan); }

}  // namespace
}  // namespace VFFT

using namespace VFFT;

// ---- Complex transforms ----

Plan VFFT_EXPORT(plan_many_dft)(int rank, const int* n, int howmany, Complex* in, const int* inembed, int istride, int idist, Complex* out,
    const int* onembed, int ostride, int odist, int sign, unsigned flags)
{
    return handle(plan_request({Kind::c2c, sign, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}}, in, out, flags));
}

Plan VFFT_EXPORT(plan_dft)(int rank, const int* n, Complex* in, Complex* out, int sign, unsigned flags)
{
    return VFFT_EXPORT(plan_many_dft)(rank, n, 1, in, nullptr, 1, 0, out, nullptr, 1, 0, sign, flags);
}

Plan VFFT_EXPORT(plan_dft_1d)(int n, Complex* in, Complex* out, int sign, unsigned flags)
{
    return VFFT_EXPORT(plan_dft)(1, &n, in, out, sign, flags);
}

Plan VFFT_EXPORT(plan_dft_2d)(int n0, int n1, Complex* in, Complex* out, int sign, unsigned flags)
{
    const int n[] = {n0, n1};
    return VFFT_EXPORT(plan_dft)(2, n, in, out, sign, flags);
}

Plan VFFT_EXPORT(plan_dft_3d)(int n0, int n1, int n2, Complex* in, Complex* out, int sign, unsigned flags)
{
    const int n[] = {n0, n1, n2};
    return VFFT_EXPORT(plan_dft)(3, n, in, out, sign, flags);
}

// ---- Transforms between reals and half a spectrum ----

#define REAL_PLANS(KIND, IN, OUT)                                                                                                      \
    Plan VFFT_EXPORT(plan_many_dft_##KIND)(int rank, const int* n, int howmany, IN* in, const int* inembed, int istride, int idist,    \
        OUT* out, const int* onembed, int ostride, int odist, unsigned flags)                                                          \
    {                                                                                                                                  \
        constexpr int sign = Kind::KIND == Kind::r2c ? -1 : 1;                                                                         \
        return handle(                                                                                                                 \
            plan_request({Kind::KIND, sign, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}}, in, out, flags)); \
    }                                                                                                                                  \
    Plan VFFT_EXPORT(plan_dft_##KIND)(int rank, const int* n, IN* in, OUT* out, unsigned flags)                                        \
    {                                                                                                                                  \
        return VFFT_EXPORT(plan_many_dft_##KIND)(rank, n, 1, in, nullptr, 1, 0, out, nullptr, 1, 0, flags);                            \
    }                                                                                                                                  \
    Plan VFFT_EXPORT(plan_dft_##KIND##_1d)(int n, IN* in, OUT* out, unsigned flags)                                                    \
    {                                                                                                                                  \
        return VFFT_EXPORT(plan_dft_##KIND)(1, &n, in, out, flags);                                                                    \
    }                                                                                                                                  \
    Plan VFFT_EXPORT(plan_dft_##KIND##_2d)(int n0, int n1, IN* in, OUT* out, unsigned flags)                                           \
    {                                                                                                                                  \
        const int n[] = {n0, n1};                                                                                                      \
        return VFFT_EXPORT(plan_dft_##KIND)(2, n, in, out, flags);                                                                     \
    }                                                                                                                                  \
    Plan VFFT_EXPORT(plan_dft_##KIND##_3d)(int n0, int n1, int n2, IN* in, OUT* out, unsigned flags)                                   \
    {                                                                                                                                  \
        const int n[] = {n0, n1, n2};                                                                                                  \
        return VFFT_EXPORT(plan_dft_##KIND)(3, n, in, out, flags);                                                                     \
    }
REAL_PLANS(r2c, Real, Complex)
REAL_PLANS(c2r, Complex, Real)
#undef REAL_PLANS

// ---- Transforms between reals ----

Plan VFFT_EXPORT(plan_many_r2r)(int rank, const int* n, int howmany, Real* in, const int* inembed, int istride, int idist, Real* out,
    const int* onembed, int ostride, int odist, const unsigned* kinds, unsigned flags)
{
    return handle(
        plan_request({Kind::r2r, -1, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}, kinds}, in, out, flags));
}

Plan VFFT_EXPORT(plan_r2r)(int rank, const int* n, Real* in, Real* out, const unsigned* kinds, unsigned flags)
{
    return VFFT_EXPORT(plan_many_r2r)(rank, n, 1, in, nullptr, 1, 0, out, nullptr, 1, 0, kinds, flags);
}

Plan VFFT_EXPORT(plan_r2r_1d)(int n, Real* in, Real* out, unsigned kind, unsigned flags)
{
    return VFFT_EXPORT(plan_r2r)(1, &n, in, out, &kind, flags);
}

Plan VFFT_EXPORT(plan_r2r_2d)(int n0, int n1, Real* in, Real* out, unsigned kind0, unsigned kind1, unsigned flags)
{
    const int n[] = {n0, n1};
    const unsigned kinds[] = {kind0, kind1};
    return VFFT_EXPORT(plan_r2r)(2, n, in, out, kinds, flags);
}

Plan VFFT_EXPORT(plan_r2r_3d)(int n0, int n1, int n2, Real* in, Real* out, unsigned kind0, unsigned kind1, unsigned kind2, unsigned flags)
{
    const int n[] = {n0, n1, n2};
    const unsigned kinds[] = {kind0, kind1, kind2};
    return VFFT_EXPORT(plan_r2r)(3, n, in, out, kinds, flags);
}

Plan VFFT_EXPORT(plan_upsampling_2d)(int n0, int n1, int m0, int m1, Real* in, Real* out, unsigned flags, double shift0, double shift1)
{
    if (n0 < 1 || n1 < 1 || n0 > m0 || n1 > m1) return nullptr;
    const Dimension small[] = {{n0, n1, 0}, {n1, 1, 0}}, large[] = {{m0, 0, m1}, {m1, 0, 1}};
    Problem problem;
    problem.as(Kind::upsampling_2d, 0).shape(small, 2).on(in, out);
    problem.howmany_rank = 2, std::copy_n(large, 2, problem.howmany);  // as they are: these aren't loops
    problem.shift[0] = shift0, problem.shift[1] = shift1;
    return handle(plan_problem(problem, flags));
}

// ---- Any shape ----

#define SHAPED_PLANS(GURU, DIMENSION)                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_dft)(int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Complex* in,    \
        Complex* out, int sign, unsigned flags)                                                                                           \
    {                                                                                                                                     \
        return plan_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, interleaved(Kind::c2c, sign, in, out), flags);             \
    }                                                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_dft_r2c)(                                                                                              \
        int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Real* in, Complex* out, unsigned flags)         \
    {                                                                                                                                     \
        return plan_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, interleaved(Kind::r2c, -1, in, out), flags);               \
    }                                                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_dft_c2r)(                                                                                              \
        int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Complex* in, Real* out, unsigned flags)         \
    {                                                                                                                                     \
        return plan_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, interleaved(Kind::c2r, 1, in, out), flags);                \
    }                                                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_r2r)(int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Real* in,       \
        Real* out, const unsigned* kinds, unsigned flags)                                                                                 \
    {                                                                                                                                     \
        return plan_real_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, interleaved(Kind::r2r, -1, in, out), kinds, flags);   \
    }                                                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_split_dft)(int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Real* ri, \
        Real* ii, Real* ro, Real* io, unsigned flags)                                                                                     \
    {                                                                                                                                     \
        return plan_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, split(Kind::c2c, -1, ri, ii, ro, io), flags);              \
    }                                                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_split_dft_r2c)(                                                                                        \
        int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Real* in, Real* ro, Real* io, unsigned flags)   \
    {                                                                                                                                     \
        return plan_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, split(Kind::r2c, -1, in, nullptr, ro, io), flags);         \
    }                                                                                                                                     \
    Plan VFFT_EXPORT(plan_##GURU##_split_dft_c2r)(                                                                                        \
        int rank, const DIMENSION* dims, int howmany_rank, const DIMENSION* howmany_dims, Real* ri, Real* ii, Real* out, unsigned flags)  \
    {                                                                                                                                     \
        return plan_shape<DIMENSION>({rank, dims, howmany_rank, howmany_dims}, split(Kind::c2r, 1, ri, ii, out, nullptr), flags);         \
    }
SHAPED_PLANS(guru, arx_fft_dimension)
SHAPED_PLANS(guru64, arx_fft_dimension64)
#undef SHAPED_PLANS

// ---- Execution ----

void VFFT_EXPORT(execute)(const Plan plan)
{
    if (plan && node(plan)->in && node(plan)->out) node(plan)->run(node(plan)->in, node(plan)->out);
}

void VFFT_EXPORT(execute_dft)(const Plan plan, Complex* in, Complex* out)
{
    if (plan && in && out) node(plan)->run(in, out);
}

void VFFT_EXPORT(execute_dft_r2c)(const Plan plan, Real* in, Complex* out)
{
    if (plan && in && out) node(plan)->run(in, out);
}

void VFFT_EXPORT(execute_dft_c2r)(const Plan plan, Complex* in, Real* out)
{
    if (plan && in && out) node(plan)->run(in, out);
}

void VFFT_EXPORT(execute_r2r)(const Plan plan, Real* in, Real* out)
{
    if (plan && in && out) node(plan)->run(in, out);
}

void VFFT_EXPORT(execute_split_dft)(const Plan plan, Real* ri, Real* ii, Real* ro, Real* io)
{
    if (plan && ri && ii && ro && io) node(plan)->run_split(ri, ii, ro, io);
}

void VFFT_EXPORT(execute_split_dft_r2c)(const Plan plan, Real* in, Real* ro, Real* io)
{
    if (plan && in && ro && io) node(plan)->run_split(in, nullptr, ro, io);
}

void VFFT_EXPORT(execute_split_dft_c2r)(const Plan plan, Real* ri, Real* ii, Real* out)
{
    if (plan && ri && ii && out) node(plan)->run_split(ri, ii, out, nullptr);
}

void VFFT_EXPORT(destroy_plan)(Plan plan) { fft_plan_destroy_node(reinterpret_cast<FftPlan*>(plan)); }
