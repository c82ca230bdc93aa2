// What callers of the planning functions ask for: lengths, and a layout for both sides.
#pragma once
#include "fft/core/plan.hpp"

namespace VFFT {

// Where the data of a transform lie on one side, as the caller says it.
struct Side {
    const int* embed;
    i64 stride, distance;
};

struct Request {
    Kind kind;
    i64 sign;
    int rank;
    const int* n;
    i64 howmany;
    Side in, out;
    const unsigned* kinds = nullptr;  // of transforms between reals, one for each dimension
};

// Each gives null if the arguments make no sense or memory runs out.
FftPlan* plan_request(const Request& request, const void* in, void* out, unsigned flags);
FftPlan* plan_problem(Problem& problem, unsigned flags);

}  // namespace VFFT
