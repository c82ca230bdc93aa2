// The exported planning and execution functions. Every planning function ends in plan_problem.
#include <algorithm>

#include "fft/core/plan.hpp"
#include "include/vfft.h"

namespace VFFT {
namespace {

using Plan = VFFT_EXPORT(plan);
using Complex = VFFT_EXPORT(complex);

// Where the data of a transform lie on one side, as the caller says it.
struct Side {
    const int* embed;
    i64 stride, distance;
};

struct Request {
    Kind kind;
    int rank;
    const int* n;
    i64 howmany;
    Side in, out;
};

// Elements in the innermost row of one side: a half spectrum has n/2 + 1.
i64 row_length(const Request& request, bool input)
{
    const i64 n = request.n[request.rank - 1];
    return request.kind == (input ? Kind::c2r : Kind::r2c) ? n / 2 + 1 : n;
}

bool is_valid(const Request& request, const Side& side, bool input)
{
    for (int d = 1; side.embed && d < request.rank; ++d)
        if (side.embed[d] < (d == request.rank - 1 ? row_length(request, input) : request.n[d])) return false;
    return side.stride >= 1 && (request.howmany == 1 || side.distance >= 1);
}

bool is_valid(const Request& request)
{
    if (!request.n || request.rank < 1 || request.rank > max_rank || request.howmany < 1) return false;
    if (std::any_of(request.n, request.n + request.rank, [](int n) { return n < 1; })) return false;
    return is_valid(request, request.in, true) && is_valid(request, request.out, false);
}

// Whether the transforms of a batch keep out of each other's way, for complex transforms in one array.
bool is_separable(const Request& request, const Side& side)
{
    if (request.rank == 2 && side.stride == 1) return side.distance >= request.n[1];
    i64 length = 1;
    for (int d = 0; d < request.rank; ++d) length = multiply(length, request.n[d]);
    return side.stride == 1 || side.stride >= multiply(side.distance, request.howmany) || side.distance > multiply(length - 1, side.stride);
}

Problem describe(const Request& request, const void* in, void* out)
{
    Problem problem;
    problem.as(request.kind, request.kind == Kind::c2r ? 1 : -1).on(in, out);
    fft_problem_set_dims(problem, request.rank, request.n, request.in.embed, request.in.stride, request.out.embed, request.out.stride);
    fft_problem_set_howmany(problem, request.howmany, request.in.distance, request.out.distance);
    return problem;
}

Plan plan_problem(Problem& problem, unsigned flags)
{
    problem.measure = flags == ARX_FFT_MEASURE;  // together with other flags it counts for nothing
    FftPlan* plan = fits_memory(problem) ? fft_plan_create(problem) : nullptr;
    if (plan && !fft_planner_plan(*plan)) {
        fft_plan_destroy_node(plan);
        plan = nullptr;
    }
    return reinterpret_cast<Plan>(plan);
}

const FftPlan* node(Plan plan) { return reinterpret_cast<const FftPlan*>(plan); }

}  // namespace
}  // namespace VFFT

using namespace VFFT;

// ---- Complex transforms ----

Plan VFFT_EXPORT(plan_many_dft)(int rank, const int* n, int howmany, Complex* in, const int* inembed, int istride, int idist, Complex* out,
    const int* onembed, int ostride, int odist, int sign, unsigned flags)
{
    const Request request = {Kind::c2c, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}};
    if ((sign != ARX_FFT_FORWARD && sign != ARX_FFT_BACKWARD) || !is_valid(request)) return nullptr;
    if (in == out && howmany != 1 && !(is_separable(request, request.in) && is_separable(request, request.out))) return nullptr;
    Problem problem = describe(request, in, out);
    problem.sign = sign;
    return plan_problem(problem, flags);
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

#define REAL_PLANS(KIND, IN, OUT)                                                                                                   \
    Plan VFFT_EXPORT(plan_many_dft_##KIND)(int rank, const int* n, int howmany, IN* in, const int* inembed, int istride, int idist, \
        OUT* out, const int* onembed, int ostride, int odist, unsigned flags)                                                       \
    {                                                                                                                               \
        const Request request = {Kind::KIND, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}};               \
        if (!is_valid(request)) return nullptr;                                                                                     \
        Problem problem = describe(request, in, out);                                                                               \
        return plan_problem(problem, flags);                                                                                        \
    }                                                                                                                               \
    Plan VFFT_EXPORT(plan_dft_##KIND)(int rank, const int* n, IN* in, OUT* out, unsigned flags)                                     \
    {                                                                                                                               \
        return VFFT_EXPORT(plan_many_dft_##KIND)(rank, n, 1, in, nullptr, 1, 0, out, nullptr, 1, 0, flags);                         \
    }                                                                                                                               \
    Plan VFFT_EXPORT(plan_dft_##KIND##_1d)(int n, IN* in, OUT* out, unsigned flags)                                                 \
    {                                                                                                                               \
        return VFFT_EXPORT(plan_dft_##KIND)(1, &n, in, out, flags);                                                                 \
    }                                                                                                                               \
    Plan VFFT_EXPORT(plan_dft_##KIND##_2d)(int n0, int n1, IN* in, OUT* out, unsigned flags)                                        \
    {                                                                                                                               \
        const int n[] = {n0, n1};                                                                                                   \
        return VFFT_EXPORT(plan_dft_##KIND)(2, n, in, out, flags);                                                                  \
    }                                                                                                                               \
    Plan VFFT_EXPORT(plan_dft_##KIND##_3d)(int n0, int n1, int n2, IN* in, OUT* out, unsigned flags)                                \
    {                                                                                                                               \
        const int n[] = {n0, n1, n2};                                                                                               \
        return VFFT_EXPORT(plan_dft_##KIND)(3, n, in, out, flags);                                                                  \
    }
REAL_PLANS(r2c, Real, Complex)
REAL_PLANS(c2r, Complex, Real)
#undef REAL_PLANS

// ---- Transforms between reals ----

Plan VFFT_EXPORT(plan_many_r2r)(int rank, const int* n, int howmany, Real* in, const int* inembed, int istride, int idist, Real* out,
    const int* onembed, int ostride, int odist, const unsigned* kinds, unsigned flags)
{
    const Request request = {Kind::r2r, rank, n, howmany, {inembed, istride, idist}, {onembed, ostride, odist}};
    if (!kinds || !is_valid(request)) return nullptr;
    Problem problem = describe(request, in, out);
    std::transform(kinds, kinds + rank, problem.kinds, [](unsigned kind) { return R2rKind(kind); });
    return plan_problem(problem, flags);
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
    problem.as(Kind::upsampling_2d, 0).shape(small, 2).batch(large, 2).on(in, out);
    problem.shift[0] = shift0, problem.shift[1] = shift1;
    return plan_problem(problem, flags);
}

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

void VFFT_EXPORT(destroy_plan)(Plan plan) { fft_plan_destroy_node(reinterpret_cast<FftPlan*>(plan)); }
