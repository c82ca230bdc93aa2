#include "fft/core/together.hpp"

#include "fft/codelets/passes/interleave.hpp"
#include "fft/codelets/real/r2r_codelets.hpp"
#include "fft/codelets/real/real_codelets.hpp"
#include "fft/core/numbers.hpp"

namespace VFFT {

bool has_neighbours(const Problem& problem)
{
    const Dimension& loop = problem.howmany[0];
    return problem.kind == Kind::c2c && !problem.split && problem.is_batch_1d() && loop.is == 1 && loop.os == 1 && problem.dims[0].n > 1 &&
           !fft_has_large_prime_factor(problem.dims[0].n);
}

// The legs of a first or last stage lie about a sixteenth of the length apart. If that is a multiple of 128 KB, they compete for a few
// places in the caches and drive each other out before a line is used up. Short transforms do so less, and of longer ones the caches don't
// hold enough to be worth the move.
bool needs_move(const Problem& batch, i64 distance, i64 stride)
{
    const i64 n = batch.dims[0].n, bytes = stride * sizeof(Cpx);
    const bool competes = n > 256 && n <= 2048 && bytes >= 4096 && n * bytes % (2 << 20) == 0;
    return distance != 1 || (batch.kind == Kind::c2c && competes);
}

namespace {

// Which batches are worth moving together: of so many members at least, and of these lengths.
struct Together {
    i64 fewest, shortest, longest;

    bool suits(i64 howmany, i64 n) const { return howmany >= fewest && n >= shortest && n <= longest && !fft_has_large_prime_factor(n); }
};
constexpr Together never = {0, 1, 0};

// Transforms between reals that have no codelet make two passes over their data, which neighbours do in whole vectors. Even lengths gain
// less, as they take little time alone, and in double precision nothing. Type I has twice its length inside. Halves stay alone where that
// length has a codelet, which computes in single precision.
Together choose_between_reals(R2rKind kind, i64 n)
{
    using enum R2rKind;
    const bool type_1 = kind == redft00 || kind == rodft00, type_4 = kind == redft11 || kind == rodft11;
    const i64 length = !type_1 ? n : 2 * (kind == redft00 ? n - 1 : n + 1);
    if (find_r2r_codelets(kind, n).neighbours || fft_has_large_prime_factor(length)) return never;
    if (type_4 || (n % 2 && !type_1)) return {n > 64 ? 16 : 8, 2, by_precision(100, 100, 1000)};
    if (sizeof(Real) == 2 && find_single_real_codelet(length, -1)) return never;
    return by_precision<Together>(never, {16, 2, 64}, {n > 64 ? 16 : 8, 2, type_1 ? 64 : 1000});
}

// With neighbours on one side, all but the shortest transforms are worth the move on the other. If members lie apart on both sides they
// are moved twice; that pays where a chain for one transform fills its vectors badly: never in double precision. Reals with gaps between
// them would be copied anyway, those without have a way of their own, and so have short ones.
Together choose_together(const Problem& problem)
{
    const Dimension &elements = problem.dims[0], &members = problem.howmany[0];
    const Kind kind = unscaled(problem.kind);
    const bool complex = kind == Kind::c2c, real = kind == Kind::r2c || kind == Kind::c2r;
    if (problem.split || !problem.is_batch_1d()) return never;
    if (!needs_move(problem, members.is, elements.is) && !needs_move(problem, members.os, elements.os)) return never;
    if (kind == Kind::r2r) return choose_between_reals(problem.kinds[0], elements.n);
    if (!complex && !real) return never;
    if (members.is == 1 || members.os == 1) return {fewest_together, 8, 4096};
    const bool fills_vectors = elements.n > 75 && elements.n % 4 == 0;  // alone, which a few members together may not
    const auto fewest = [&](i64 of_such) { return fills_vectors ? of_such : fewest_together; };
    if (complex) return by_precision<Together>(never, {fewest(12), 33, 126}, {fewest(6), 2, 130});
    const bool has_gaps = elements.is != 1 || elements.os != 1;
    if (!has_gaps || suits_real_codelet(elements.n)) return never;
    const bool slow_alone = elements.n % 2 && elements.n <= 100 && !find_forward_codelet(elements.n, {});
    return {slow_alone ? 8 : 16, 2, 256};
}

}  // namespace

bool goes_together(const Problem& problem) { return choose_together(problem).suits(problem.howmany[0].n, problem.dims[0].n); }

// A single member is solved otherwise than a batch, with other last bits. So are two or three that could be moved together or whose reals
// lie side by side, and short rows of reals that are too few to be interleaved.
i64 fewest_members(const Problem& batch)
{
    const Kind kind = unscaled(batch.kind);
    const bool has_half_spectra = kind == Kind::r2c || kind == Kind::c2r;
    if (goes_together(batch)) return choose_together(batch).fewest;
    if (kind != Kind::c2c && batch.howmany[0].is == 1 && batch.howmany[0].os == 1) return fewest_together;
    return has_half_spectra && batch.rank == 1 && batch.dims[0].n <= longest_interleaved ? interleaved : 2;
}

}  // namespace VFFT
