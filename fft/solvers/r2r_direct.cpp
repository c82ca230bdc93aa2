// Transforms between reals of short lengths: one codelet does a whole batch.
#include <algorithm>

#include "fft/codelets/passes/neighbours.hpp"
#include "fft/codelets/real/r2r_codelets.hpp"
#include "fft/core/move.hpp"

namespace VFFT {
namespace {

struct R2rDirect {
    R2rCodelets codelets;
    // Whether r2r_origin names another kind than the plan's. It is settled once while planning,
    // and all codelet calls are handed it.
    bool derived;
};

// Whether a batch is too small to fill vectors.
bool is_small(const R2rDirect& direct, i64 n, i64 count) { return direct.codelets.alone && n * count < 40; }

// Takes `alone` without a test for null, so a caller with a batch has to ask is_small first, which
// includes that test.
void run_one_by_one(const R2rDirect& direct, const Real* in, Real* out, const Dimension& element, const Dimension& members)
{
    for (i64 t = 0; t < members.n; ++t, in += members.is, out += members.os)
        direct.codelets.alone(in, element.is, out, element.os, direct.derived);
}

// Rows that fill only some of the lanes: the others have copies.
void run_few_rows(const R2rDirect& direct, const Real* in, Real* out, i64 n, const Dimension& members)
{
    // Sized for the longest codelet, so `n` may not exceed longest_r2r. Rows lie `n` apart without
    // gaps.
    Real rows[r2r_rows_together * longest_r2r];
    // The index stops at the last member: with 3 rows, t = 0, 1 and 2 take their own and any later
    // t takes row 2 again. No lane is left unset and nothing is read beyond the caller's rows.
    for (i64 t = 0; t < r2r_rows_together; ++t) copy_1d(in + std::min(t, members.n - 1) * members.is, rows + t * n, n, 1, 1);
    direct.codelets.rows(rows, n, rows, n, r2r_rows_together, direct.derived);
    // Only the real members go out; the results of the copies stay behind in `rows`.
    copy_2d(rows, out, members.n, n, n, members.os);
}

// Needs elements with stride 1 on both sides, since the rows codelet is given only the distances
// between members.
void run_rows(const R2rDirect& direct, const Real* in, Real* out, const Dimension& element, const Dimension& members)
{
    // If r2r_rows_together were 8, 19 rows would split into 16 for the codelet and 3 for the code
    // below.
    const i64 rest = members.n % r2r_rows_together, whole = members.n - rest;
    direct.codelets.rows(in, members.is, out, members.os, whole, direct.derived);
    if (rest == 0) return;
    in += whole * members.is, out += whole * members.os;
    const Dimension last = {rest, members.is, members.os};
    if (is_small(direct, element.n, rest)) run_one_by_one(direct, in, out, element, last);
    else run_few_rows(direct, in, out, element.n, last);
}

// Rows that are long enough move in squares of vectors, and what is very far apart one by one.
bool is_gathered(const Apart& apart, i64 n) { return (apart.element != 1 || n < 4) && apart.is_near(); }

// Element j of member t lands at out[j * row + t], the layout that the neighbours codelet reads
// with a stride of `row`.
void move_to_neighbours(const Real* in, const Apart& from, Real* out, i64 row, i64 n, i64 count)
{
    if (is_gathered(from, n)) gather_neighbours(in, from, out, row, n, count);
    else move_members(in, out, {count, from.member, 1}, {n, from.element, row});
}
void move_from_neighbours(const Real* in, i64 row, Real* out, const Apart& to, i64 n, i64 count)
{
    if (is_gathered(to, n)) scatter_neighbours(in, row, out, to, n, count);
    else move_members(in, out, {count, 1, to.member}, {n, row, to.element});
}

// Any other layout: some members at a time become neighbours.
void run_apart(const R2rDirect& direct, const Real* in, Real* out, const Dimension& element, const Dimension& members)
{
    // 128 bytes of neighbours in a row: 16 members in double precision, 32 in single.
    constexpr i64 block = 128 / sizeof(Real);
    Real neighbours[longest_r2r * block];
    for (i64 t = 0; t < members.n; t += block, in += block * members.is, out += block * members.os) {
        const i64 n = element.n, count = std::min(block, members.n - t);
        // A side whose members are already neighbours is used where it lies. At least one side
        // moves, because execute_r2r_direct takes batches with both distances 1 elsewhere.
        const bool moves_in = members.is != 1, moves_out = members.os != 1;
        if (moves_in) move_to_neighbours(in, {element.is, members.is}, neighbours, block, n, count);
        // If both sides move, the codelet works in place in the buffer. Its rows stay `block`
        // apart even when the last round has fewer members, so both moves must use `block` too,
        // not `count`.
        direct.codelets.neighbours(moves_in ? neighbours : in, moves_in ? block : element.is, moves_out ? neighbours : out,
            moves_out ? block : element.os, count, direct.derived);
        if (moves_out) move_from_neighbours(neighbours, block, out, {element.os, members.os}, n, count);
    }
}

void execute_r2r_direct(const FftPlan& plan, const Real* in, Real* out)
{
    const auto& direct = plan.get_data<R2rDirect>();
    const Dimension &element = plan.dims[0], &members = plan.howmany[0];
    // The order matters: `members` means something only if there is a batch, and run_apart comes
    // last because it accepts what the other ways refuse.
    if (plan.howmany_rank == 0) direct.codelets.alone(in, element.is, out, element.os, direct.derived);
    else if (members.is == 1 && members.os == 1) direct.codelets.neighbours(in, element.is, out, element.os, members.n, direct.derived);
    else if (direct.codelets.rows && element.is == 1 && element.os == 1) run_rows(direct, in, out, element, members);
    else if (is_small(direct, element.n, members.n)) run_one_by_one(direct, in, out, element, members);
    else run_apart(direct, in, out, element, members);
}

bool solve_direct(FftPlan& plan, const char* executor)
{
    if (plan.kind != Kind::r2r || plan.rank != 1 || plan.howmany_rank > 1) return false;
    const R2rKind kind = plan.kinds[0];
    const R2rCodelets codelets = find_r2r_codelets(kind, plan.dims[0].n);
    // A batch must have the neighbours codelet, as run_apart falls back on it for whatever layout
    // is left. The rows and lone codelets are optional there and are tested before use.
    const bool suits = plan.howmany_rank == 0 ? codelets.alone != nullptr : codelets.neighbours != nullptr;
    const auto direct = suits ? plan.create_data<R2rDirect>() : nullptr;
    if (!direct) return false;
    *direct = {codelets, r2r_origin(kind) != kind};
    plan.install<execute_r2r_direct>(executor);
    return true;
}

}  // namespace

// This solver and the next three admit a single kind each and name it in the executor's label;
// what runs is execute_r2r_direct all the same.
bool solve_problem_r2hc_direct(FftPlan& plan) { return plan.kinds[0] == R2rKind::r2hc && solve_direct(plan, "execute_r2hc_direct"); }
bool solve_problem_hc2r_direct(FftPlan& plan) { return plan.kinds[0] == R2rKind::hc2r && solve_direct(plan, "execute_hc2r_direct"); }
bool solve_problem_dht_direct(FftPlan& plan) { return plan.kinds[0] == R2rKind::dht && solve_direct(plan, "execute_dht_direct"); }
bool solve_problem_redft00_direct(FftPlan& plan)
{
    return plan.kinds[0] == R2rKind::redft00 && solve_direct(plan, "execute_redft00_direct");
}
bool solve_problem_r2r_direct(FftPlan& plan) { return solve_direct(plan, "execute_r2r_direct"); }

}  // namespace VFFT
