// The search for the chain of stages that costs least.
#pragma once
#include <cfloat>
#include <iterator>

#include "fft/core/chain.hpp"

namespace VFFT {

// Costs::rows are the radices that there are, the largest first: with them a good chain is found soon, and most others needn't be followed
// to their end. For a stage of radix r = row.radix that makes transforms of length r*l out of those of length l, m of them,
// costs.of(row, l, m) is what it costs. costs.of_rest(m) is the least that stages can cost whose radices have the product m. With
// Costs::falling, the radices after the first one come in falling order.
template <class Costs> class ChainSearch
{
public:
    // Some stages may be there already.
    ChainSearch(const Costs& costs, u64 n, const Chain& first = {}) : costs(costs), n(n), chain(first)
    {
        u64 l = 1;
        for (int s = 0; s < first.count; ++s) l *= first.radix[s];
        for (const auto& row : Costs::rows)
            if (n / l % row.radix == 0) rows[count++] = &row;
        if (n > 0) extend(l, 0, 0);
    }

    Chain best;  // of no stages, if there is no chain

private:
    const Costs& costs;
    const u64 n;
    Chain chain;
    double limit = DBL_MAX;  // what the best one costs
    const typename Costs::Row* rows[std::size(Costs::rows)];
    int count = 0;

    // What follows depends only on how far a chain has come, and on the radices that may follow. So it isn't tried again for one that has
    // come there at a higher cost, as far as a few places remember.
    struct Reached {
        u64 l;
        int from;
        double cost;
    } reached[61] = {};
    int left_to_try = 5000;  // very long lengths may have millions of good chains

    // Adds one of the radices from rows[from] on to a chain that has brought transforms of length l together.
    void extend(u64 l, int from, double cost)
    {
        if (l == n) {
            best = chain, limit = cost;
            return;
        }
        if (best.count && left_to_try-- <= 0) return;
        Reached& before = reached[l % std::size(reached)];
        if (before.l == l && before.from <= from && before.cost < cost) return;
        before = {l, from, cost};
        for (int k = from; k < count; ++k) {
            const u64 radix = rows[k]->radix, left = n / l, m = left / radix;
            if (m * radix != left) continue;
            const double sum = cost + costs.of(*rows[k], l, m);
            if (sum + costs.of_rest(m) > limit) continue;
            chain.radix[chain.count++] = radix;
            extend(l * radix, Costs::falling && l > 1 ? k : 0, sum);
            --chain.count;
        }
    }
};

}  // namespace VFFT
