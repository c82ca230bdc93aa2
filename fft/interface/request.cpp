#include "fft/interface/request.hpp"

#include <algorithm>

#include "fft/core/exceptions.hpp"
#include "fft/core/threads.hpp"
#include "include/vfft.h"

namespace VFFT {
namespace {

// Elements in the innermost row of one side: a half spectrum has n/2 + 1.
i64 row_length(const Request& request, bool input)
{
    const i64 n = request.n[request.rank - 1];
    return unscaled(request.kind) == (input ? Kind::c2r : Kind::r2c) ? n / 2 + 1 : n;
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
    if (request.sign != ARX_FFT_FORWARD && request.sign != ARX_FFT_BACKWARD) return false;
    if (request.kind == Kind::r2r && !request.kinds) return false;
    if (std::any_of(request.n, request.n + request.rank, [](int n) { return n < 1; })) return false;
    return is_valid(request, request.in, true) && is_valid(request, request.out, false);
}

// Whether no two complex transforms of a batch overlap in an array.
bool is_separable(const Request& request, const Side& side)
{
    if (request.rank == 2 && side.stride == 1) return side.distance >= request.n[1];
    i64 length = 1;
    for (int d = 0; d < request.rank; ++d) length = multiply(length, request.n[d]);
    return side.stride == 1 || side.stride >= multiply(side.distance, request.howmany) || side.distance > multiply(length - 1, side.stride);
}

}  // namespace

FftPlan* plan_request(const Request& request, const void* in, void* out, unsigned flags)
{
    if (!is_valid(request)) return nullptr;
    const bool complex = unscaled(request.kind) == Kind::c2c;
    if (complex && in == out && request.howmany != 1 && !(is_separable(request, request.in) && is_separable(request, request.out)))
        return nullptr;
    Problem problem;
    problem.as(unscaled(request.kind), request.sign).on(in, out);
    fft_problem_set_dims(problem, request.rank, request.n, request.in.embed, request.in.stride, request.out.embed, request.out.stride);
    fft_problem_set_howmany(problem, request.howmany, request.in.distance, request.out.distance);
    problem.kind = request.kind;
    if (request.kinds)
        std::transform(request.kinds, request.kinds + request.rank, problem.kinds, [](unsigned kind) { return R2rKind(kind); });
    return plan_problem(problem, flags);
}

FftPlan* plan_problem(Problem& problem, unsigned flags)
{
    problem.measure = flags == ARX_FFT_MEASURE;  // together with other flags it counts for nothing
    problem.threads = fft_thread_count();
    const CallersExceptions kept;
    FftPlan* const plan = fits_memory(problem) ? fft_plan_create(problem) : nullptr;
    if (!plan || fft_planner_plan(*plan)) return plan;
    fft_plan_destroy_node(plan);
    return nullptr;
}

}  // namespace VFFT
