#include "fft/mpi/classic_plan.hpp"

#include <algorithm>
#include <cmath>
#include <new>
#include <set>
#include <string>
#include <vector>

#include "fft/core/exceptions.hpp"
#include "fft/core/threads.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {
namespace {

// How the exchange of one problem size is done best, as measured. `pair` is the number of bytes that two processes exchange.
struct MethodRule {
    i64 from;  // holds for pairs of at least this many bytes
    Method method;
    bool row_by_row;
    bool levels = false;  // only where the process count has factors and the blocks are the library's own
};
using enum Method;
constexpr MethodRule rules_1d[] = {{83888, by_chunks, true}, {52431, by_blocks_back, false}, {20974, by_chunks, true},
    {13109, by_blocks_back, false}, {3279, by_levels, true, true}, {2623, by_chunks, true}, {1640, by_blocks_back, false},
    {657, by_blocks, false}, {412, by_blocks_back, false}, {0, by_levels, true, true}, {0, by_chunks, true}};
constexpr MethodRule rules_2d[] = {{2359296, by_rows, true}, {10488, by_blocks_back, false}, {2623, by_levels, true, true},
    {578, by_blocks_back, false}, {0, by_chunks, true}};
constexpr MethodRule rules_3d[] = {
    {2684357, by_rows, true}, {10242, by_chunks, true}, {4322, by_levels, true, true}, {1282, by_blocks, false}, {0, by_chunks, true}};

struct Situation {
    int rank, processes, nodes;
    i64 pair;         // bytes between two processes
    i64 tile;         // reals in the largest block
    bool has_blocks;  // the caller chose the distribution
    bool has_levels() const { return mpi_largest_divisor_le_sqrt(processes) > 1 && !has_blocks; }
};

template <std::size_t N> MethodRule first_that_holds(const MethodRule (&rules)[N], const Situation& s)
{
    return *std::find_if(rules, rules + N, [&](const MethodRule& rule) { return s.pair >= rule.from && (!rule.levels || s.has_levels()); });
}

MethodRule choose_in_double(const Situation& s)
{
    if (s.nodes > 1) return {0, s.rank == 3 ? by_blocks : by_blocks_back, false};
    if (s.rank == 2 && s.pair == 167772) return s.processes >= 80 ? MethodRule{0, by_chunks, true} : MethodRule{0, by_blocks_back, false};
    if (s.rank == 2 && s.pair == 41943) return s.processes > 80 ? MethodRule{0, by_chunks, true} : MethodRule{0, by_blocks_back, false};
    return s.rank == 1 ? first_that_holds(rules_1d, s) : s.rank == 2 ? first_that_holds(rules_2d, s) : first_that_holds(rules_3d, s);
}

MethodRule choose_in_shorter(const Situation& s)
{
    const bool one = s.nodes == 1;
    const auto rule = [&](Method method) { return MethodRule{0, method, one}; };
    if (s.has_levels() && s.pair <= (s.rank == 3 && one ? 1025 : 8193)) return rule(by_levels);
    if (s.rank == 3) return rule(one ? by_rows : by_blocks);
    if (s.rank == 1) return rule(one ? by_chunks : by_blocks_back);
    return rule(one && s.tile < (sizeof(Real) == 4 ? 524289 : 131073) ? by_chunks : by_blocks_back);
}

MethodRule choose_for_transpose(const Situation& s, bool in_place, bool preserve)
{
    const bool one = s.nodes == 1;
    if (!in_place) return {0, preserve || one ? by_chunks : by_blocks, one};
    return {0, s.has_levels() && s.pair <= (one ? 1025 : 8193) ? by_levels : by_blocks_back, one};
}

// For calls that are in place when the plan isn't, or the other way round.
MethodRule choose_for_other_calls(bool in_place, bool preserve)
{
    return {0, in_place ? by_blocks_back : preserve ? by_chunks : by_blocks, true};
}

// On how many machines the processes run; the same value on all of them.
int mpi_count_nodes(MPI_Comm comm)
{
    int processes, me, count = 0;
    mpi_rank_size(&processes, &me, comm);
    std::vector<char> names(me == 0 ? std::size_t(processes) * MPI_MAX_PROCESSOR_NAME : 0);
    char name[MPI_MAX_PROCESSOR_NAME] = {};
    int length;
    MPI_Get_processor_name(name, &length);
    MPI_Gather(name, sizeof name, MPI_CHAR, names.data(), sizeof name, MPI_CHAR, 0, comm);
    if (me == 0) {
        std::set<std::string> distinct;
        for (int p = 0; p < processes; ++p) distinct.emplace(&names[std::size_t(p) * sizeof name]);
        count = int(distinct.size());
    }
    MPI_Bcast(&count, 1, MPI_INT, 0, comm);
    return count;
}

// The caller's problem as the matrix that is exchanged: A rows of B elements.
struct Matrix {
    i64 A, B;
    i64 inner;  // values inside one element of the matrix: a third dimension, in complex numbers unless the data are real
    i64 reals;  // reals per element, with all howmany transforms

    explicit Matrix(const ClassicRequest& r)
    {
        const bool halved = r.kind == Kind::r2c || r.kind == Kind::c2r;
        const auto last = [&](i64 n) { return halved ? n / 2 + 1 : n; };
        A = r.n[0];
        B = r.rank == 2 ? last(r.n[1]) : r.n[1];
        inner = r.rank == 3 ? last(r.n[2]) : 1;
        reals = (r.kind == Kind::r2r ? 1 : 2) * inner * r.howmany;
    }
};

// Local transforms along dimension 0 or 1 of the rows that this process holds of the other one. What lies inside a row
// and isn't transformed makes a batch of neighbours; where there is nothing inside, the rows themselves do.
void describe_stage(
    const ClassicRequest& r, const Matrix& matrix, Problem& child, FftBatchArgs& step, int dimension, bool with_last, i64 rows)
{
    const bool real_in = child.kind == Kind::r2c || child.kind == Kind::r2r, real_out = child.kind == Kind::c2r || child.kind == Kind::r2r;
    const bool padded = child.kind == Kind::r2c || child.kind == Kind::c2r;  // a row of reals has the room of its spectrum
    const i64 h = r.howmany, across = matrix.inner * h;
    const Dimension dims[2] = {
        {r.n[dimension], across * (padded && real_in && r.rank == 3 ? 2 : 1), across * (padded && real_out && r.rank == 3 ? 2 : 1)},
        {r.rank == 3 ? r.n[2] : 1, h, h}};
    child.shape(dims, with_last && r.rank == 3 ? 2 : 1);
    if (r.kinds) {
        child.kinds[0] = R2rKind(r.kinds[dimension]);
        if (with_last && r.rank == 3) child.kinds[1] = R2rKind(r.kinds[2]);
    }
    const i64 row = (dimension == 1 ? matrix.B : matrix.A) * matrix.reals, neighbours = with_last ? h : across;
    if (neighbours > 1) {
        child.batch({neighbours, 1, 1});
        step = {rows, row};
    } else {
        if (rows > 1) child.batch({rows, real_in ? row : row / 2, real_out ? row : row / 2});
        step = {rows > 0, 0};
    }
}

struct Prepared {
    FftPlan* node;
    FftMpiPlan* plan;
    FftMpiTables tables;
    i64 mine_a, mine_b;  // rows of dimension 0, and of dimension 1 in the transposed layout, that this process holds
};

// The node, and its record with the tables and room for twiddle factors after it, in one piece.
Prepared prepare(const ClassicRequest& r, const Matrix& matrix, int processes, int me, u64 factors)
{
    Prepared p{};
    Problem problem;
    problem.as(r.kind, r.sign).on(r.in, r.out);
    problem.threads = r.kind == Kind::r2c && r.howmany > 1 ? 1 : fft_thread_count();
    p.node = fft_plan_create(problem);
    if (!p.node) return p;
    const u64 table_bytes = FftMpiTables::bytes(processes);
    void* const memory = fft_internal_malloc(sizeof(FftMpiPlan) + table_bytes + factors * sizeof(Cpx));
    if (!memory) return p;
    p.plan = ::new (memory) FftMpiPlan();
    p.node->distributed.reset(p.plan);
    p.plan->flags = r.flags;
    p.tables = FftMpiTables(p.plan + 1, processes);
    p.plan->twiddle.table_lo = reinterpret_cast<Cpx*>(reinterpret_cast<char*>(p.plan + 1) + table_bytes);
    const Slabs a = mpi_slab_blocks(matrix.A, r.block, processes), b = mpi_slab_blocks(matrix.B, r.tblock, processes);
    p.tables.init(a, b, me);
    p.mine_a = a.rows(me), p.mine_b = b.rows(me);
    const bool has_blocks = r.rank > 1 && (r.block > 0 || r.tblock > 0);
    p.plan->buffer_count = p.tables.local_size() * (has_blocks ? std::max(a.last, b.last) + 1 : processes) * matrix.reals;
    p.node->install<execute_mpi_distributed>("execute_mpi_distributed");
    return p;
}

// A plan is made on all processes or on none: one that gave up alone would leave the others waiting.
FftPlan* finish(const Prepared& p, MPI_Comm comm, bool here)
{
    if (everywhere(comm, here)) return p.node;
    fft_plan_destroy_node(p.node);
    return nullptr;
}

// Blocks that are too long for a message go row by row. Others do only if their rows have 4 KB: to copy shorter ones takes less time than
// to send them one by one, and of a long, narrow array there are as many as it is long.
void install(FftTransposeMethod& installed, MethodRule rule, Method method, const FftTransposeArgs& t, int processes, bool& fits)
{
    const auto longest = [&](bool row_by_row) { return mpi_longest_message(method, t, processes, row_by_row); };
    const bool has_short_rows = longest(true) < i64(4096 / sizeof(Real));
    if (method == by_rows && has_short_rows) method = by_chunks;
    const bool row_by_row = (rule.row_by_row && !has_short_rows) || longest(false) > largest_message;
    installed = mpi_set_transpose_method(method, row_by_row);
    fits = fits && longest(row_by_row) <= largest_message;
}

// The even one-dimensional split, whose first two exchanges are single collective ones.
bool is_fused(const ClassicRequest& r, const Matrix& matrix, i64 mine_a, int processes)
{
    const i64 P = processes, n = matrix.A * matrix.B;
    return r.rank == 1 && matrix.A % P == 0 && n % P == 0 && n / P / P > P && !(r.flags & scrambled_in) && mine_a % P == 0 &&
           r.howmany == 1;
}

void set_exchanges(const ClassicRequest& r, const Prepared& p)
{
    FftMpiPlan& plan = *p.plan;
    const bool inverse = r.flags & transposed_in, both = inverse == bool(r.flags & transposed_out);
    const i64 reals = Matrix(r).reals;
    if (r.rank == 1) {
        plan.exchanges = Exchanges::one_dimension;
        plan.t1 = plan.t3 = p.tables.exchange(reals, true);
        plan.t2 = p.tables.exchange(reals, false);
    } else if (r.rank == 2 && r.kind == Kind::c2r) {
        plan.exchanges = Exchanges::c2r_2d;
        plan.t1 = p.tables.exchange(reals, false);
        plan.t2 = p.tables.exchange(reals, true);
    } else {
        plan.exchanges = both ? Exchanges::there_and_back : Exchanges::one_way;
        plan.t2 = p.tables.exchange(reals, inverse);
        plan.t3 = p.tables.exchange(reals, !inverse);
    }
}

// Chooses the ways to exchange and installs them where the plan exchanges at all. False: a message would be too long.
bool set_methods(const ClassicRequest& r, const Prepared& p, const Situation& situation, bool fused)
{
    FftMpiPlan& plan = *p.plan;
    const MethodRule rule = sizeof(Real) == 8 ? choose_in_double(situation) : choose_in_shorter(situation);
    const int P = situation.processes;
    bool fits = true;
    const auto set = [&](FftTransposeMethod& installed, const FftTransposeArgs& t, Method method) {
        install(installed, rule, method, t, P, fits);
    };
    switch (plan.exchanges) {
        case Exchanges::one_dimension:
            if (!(r.flags & scrambled_in))
                set(plan.t1_method, plan.t1, fused ? collective_first : r.flags & preserve_input ? by_chunks : rule.method);
            set(plan.t2_method, plan.t2, fused ? collective_last : rule.method);
            if (!(r.flags & scrambled_out)) set(plan.t3_method, plan.t3, rule.method);
            break;
        case Exchanges::c2r_2d:
            if (!(r.flags & transposed_in)) set(plan.t1_method, plan.t1, rule.method);
            set(plan.t2_method, plan.t2, rule.method);
            break;
        case Exchanges::there_and_back:
            set(plan.t3_method, plan.t3, rule.method);
            [[fallthrough]];
        default:
            set(plan.t2_method, plan.t2, rule.method);
    }
    return fits;
}

void set_levels(const Prepared& p, int processes, int me, LevelRequest request)
{
    u32* const schedule = p.tables.levels();
    const int levels = mpi_transpose_levels(schedule, schedule + processes, processes, me, request);
    for (FftTransposeArgs* t : {&p.plan->t1, &p.plan->t2, &p.plan->t3}) t->level_count = levels;
}

int twiddle_shift(i64 n) { return int(std::log(double(n)) / std::log(4.0)); }
u64 count_factors(i64 n) { return u64(ceil_div(n, i64(1) << twiddle_shift(n)) + (i64(1) << twiddle_shift(n))); }

void set_twiddle(const ClassicRequest& r, const Prepared& p, int me)
{
    const i64 n = r.n[0] * r.n[1], shift = twiddle_shift(n), low = i64(1) << shift;
    FftMpiTwiddleArgs& t = p.plan->twiddle;
    Cpx* const lo = const_cast<Cpx*>(t.table_lo);
    for (i64 j = 0; j < low; ++j) lo[j] = fft_twiddle_exact(j, n);
    for (i64 j = 0; j < ceil_div(n, low); ++j) lo[low + j] = fft_twiddle_exact(j * low, n);
    const i64 first = me * r.tblock;
    t = {r.n[0], shift, first, first + p.mine_b - 1, lo, lo + low, r.howmany, r.sign == -1};
}

bool plan_stages(const ClassicRequest& r, const Matrix& matrix, const Prepared& p, bool fused, int processes)
{
    if (!fft_plan_create_children(*p.node, 2)) return false;
    const bool swapped = r.rank > 1 && ((r.flags & transposed_in) || (r.kind == Kind::c2r && r.rank == 2));
    for (int stage = 0; stage < 2; ++stage) {
        // The real stage holds the last dimension. Complex data have it with dimension 0.
        const int dimension = (stage == 0) != swapped ? 1 : 0;
        const bool real = (r.kind == Kind::r2c && stage == 0) || (r.kind == Kind::c2r && stage == 1);
        const bool halved = r.kind == Kind::r2c || r.kind == Kind::c2r;
        Problem& problem = child(*p.node, stage);
        problem.on(nullptr, nullptr).as(real || !halved ? r.kind : Kind::c2c, r.sign);
        describe_stage(r, matrix, problem, stage == 0 ? p.plan->stepA : p.plan->stepB, dimension, halved ? real : dimension == 0,
            dimension == 1 ? p.mine_a : p.mine_b);
    }
    if (fused) {  // the first exchange left the rows cut into as many pieces as there are processes
        const i64 piece = p.mine_a / processes;
        child(*p.node, 0).shape({r.n[1], piece, piece}).batch({piece, 1, 1});
        p.plan->stepA = {matrix.B, 2 * p.mine_a};
    }
    return fft_plan_children(*p.node);
}

// Two dimensions of one, the shares of which the processes take as their blocks.
bool split_dimension(ClassicRequest& r, int processes, i64 (&factors)[2])
{
    factors[0] = mpi_split_1d(r.n[0], processes, r.sign, &r.block, &r.tblock);
    if (factors[0] == 0) return false;
    factors[1] = r.n[0] / factors[0];
    r.n = factors;
    return true;
}

}  // namespace

FftPlan* mpi_plan_build_classic(const ClassicRequest& request, bool is_valid)
{
    ClassicRequest r = request;
    const CallersExceptions kept;
    const PrivateComm comm(r.comm);
    int P, me;
    mpi_rank_size(&P, &me, comm);
    i64 factors[2];
    is_valid = is_valid && (r.rank > 1 || split_dimension(r, P, factors)) && fits_int(r.n, std::max(r.rank, 2));
    if (!everywhere(comm, is_valid)) return nullptr;
    const Matrix matrix(r);
    const int nodes = mpi_count_nodes(comm);
    const Prepared p = prepare(r, matrix, P, me, r.rank == 1 ? count_factors(matrix.A * matrix.B) : 0);
    if (!everywhere(comm, p.plan)) return finish(p, comm, false);

    p.plan->comm = comm;
    set_exchanges(r, p);
    const i64 reals = matrix.A * matrix.B * matrix.reals;
    set_levels(p, P, me, {reals / P, r.rank, nodes});
    const bool has_blocks = r.rank > 1 && (r.block > 0 || r.tblock > 0), fused = is_fused(r, matrix, p.mine_a, P);
    const Situation situation = {r.rank, P, nodes, reals * i64(sizeof(Real)) / (i64(P) * P), p.plan->t2.tile, has_blocks};
    const bool fits = set_methods(r, p, situation, fused);
    if (r.rank == 1) set_twiddle(r, p, me);
    return finish(p, comm, fits && plan_stages(r, matrix, p, fused, P));
}

FftPlan* mpi_plan_build_transpose(const ClassicRequest& r, bool is_valid)
{
    const CallersExceptions kept;
    const PrivateComm comm(r.comm);
    int P, me;
    mpi_rank_size(&P, &me, comm);
    if (!everywhere(comm, is_valid)) return nullptr;
    const Matrix matrix(r);
    const int nodes = mpi_count_nodes(comm);
    const Prepared p = prepare(r, matrix, P, me, 0);
    if (!everywhere(comm, p.plan)) return finish(p, comm, false);

    p.node->kind = Kind::distributed;
    p.plan->comm = comm;
    p.plan->exchanges = Exchanges::transpose;
    p.plan->t1 = p.tables.exchange(matrix.reals, r.flags & transposed_in);
    const i64 reals = matrix.A * matrix.B * matrix.reals;
    set_levels(p, P, me, {reals / P, 0, nodes});
    const bool has_blocks = r.block > 0 || r.tblock > 0;
    const Situation situation = {2, P, nodes, reals * i64(sizeof(Real)) / (i64(P) * P), p.plan->t1.tile, has_blocks};
    const bool in_place = r.in == r.out, preserve = r.flags & preserve_input;
    const MethodRule rule = choose_for_transpose(situation, in_place, preserve), other = choose_for_other_calls(!in_place, preserve);
    bool fits = true;
    install(p.plan->t1_method, rule, rule.method, p.plan->t1, P, fits);
    install(p.plan->t2_method, other, other.method, p.plan->t1, P, fits);
    return finish(p, comm, fits);
}

}  // namespace VFFT
