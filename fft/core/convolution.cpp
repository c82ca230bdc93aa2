#include "fft/core/convolution.hpp"

#include <algorithm>
#include <bit>

namespace VFFT {
namespace {

// The factors of radix 24 are a few units beside the nearest numbers. In double precision, convolutions would be several times less
// accurate with it.
constexpr std::uint16_t inaccurate = 65535;

// How many instructions a radix takes for a vector of each of its legs, there and back, as counted with 256 bits.
struct Row {
    std::uint8_t radix;
    std::uint16_t cost;
};
constexpr Row costs[] = {{64, 2613}, {37, 2638}, {32, 860}, {31, 1975}, {29, 1678}, {24, by_precision<std::uint16_t>(inaccurate, 567, 567)},
    {23, 1142}, {21, 626}, {20, 465}, {19, 806}, {18, 456}, {17, 666}, {16, 338}, {15, 370}, {14, 322}, {13, 363}, {12, 242}, {11, 280},
    {10, 206}, {9, 198}, {8, 138}, {7, 144}, {6, 104}, {5, 91}, {4, 58}, {3, 46}, {2, 24}};

constexpr double cost_around = 15;  // of the product and of bringing and fetching the data, for a vector

double vectors(i64 numbers) { return double((numbers * i64(sizeof(Cpx)) + 31) / 32); }

// How many instructions a stage takes. In the middle of a chain, l and m are more than 1.
double count_stage(const Row& row, i64 l, i64 m, i64 width)
{
    if (l == 1 || m == 1) return 200 + vectors(l * m * width) * row.cost;
    return 350 + double(l) * (30 + 3 * row.radix + vectors(m * width) * (row.cost + 3 * row.radix));
}

// Tries all chains whose radices rise, as the best ones do, from the last stage to the first.
struct Search {
    i64 least, most, width;
    double limit;                                   // what the next one has to cost less than, for all sequences
    ConvolutionChain best = {}, chain = {};         // and the one that is being made, the last stage first
    const Row* rows[most_convolution_stages] = {};  // of its radices

    void finish()
    {
        double cost = cost_around * vectors(chain.length * width);
        i64 m = 1;
        for (int s = 0; s < chain.count; m *= rows[s++]->radix)
            cost += count_stage(*rows[s], chain.length / (m * rows[s]->radix), m, width);
        if (chain.count < 2 || cost >= limit) return;
        best = chain, limit = cost;
        std::reverse(best.radix, best.radix + best.count);
        best.width = width, best.cost = cost / double(width);
    }

    // At least so many for the stages before one with this l, as no radix is cheaper for a leg, or for half of its length.
    double count_least(i64 l) const
    {
        const double cheapest_leg = 12, cheapest_halving = 5.2, all = double(least * width * i64(sizeof(Cpx))) / 32;
        return l == 1 ? 0 : 200 + all * std::max(cheapest_leg, cheapest_halving * (std::bit_width(u64(l)) - 1));
    }

    // Adds a stage to those that are made, which take at least so many instructions, with one of the radices from costs[first] on.
    void extend(u64 first, double cost)
    {
        const i64 m = chain.length;
        if (chain.count == most_convolution_stages) return;
        for (u64 k = first; k < std::size(costs); ++k) {
            const i64 longer = m * costs[k].radix;
            if (longer > most || (least == most && most % longer)) continue;
            const i64 l = (least + longer - 1) / longer;
            const double sum = cost + count_stage(costs[k], l, m, width);
            if (sum + count_least(l) >= limit) continue;
            rows[chain.count] = &costs[k];
            chain.radix[chain.count++] = costs[k].radix, chain.length = longer;
            if (l == 1) finish();
            else extend(k, sum);
            --chain.count;
        }
        chain.length = m;
    }
};

// Makes `width` copies of each piece of a table, one after the other.
void repeat_pieces(Cpx* table, i64 numbers, i64 piece, i64 width)
{
    for (i64 i = numbers / piece - 1; i >= 0; --i)
        for (i64 q = width - 1; q >= 0; --q) std::copy_n(table + i * piece, piece, table + (i * width + q) * piece);
}

}  // namespace

ConvolutionChain find_convolution_chain(i64 least, i64 most, i64 width, double limit)
{
    Search search = {least, most, width, limit * double(width)};
    search.extend(0, cost_around * vectors(least * width));
    return search.best;
}

// The sequences are part of the columns of the stages before `split`, and further columns of the others, whose twiddle factors repeat for
// them by pieces.
void Convolution::make_stages(
    FftStage* stage, const StageFamilies& families, const Chain& order, const Roots& roots, i64 sign, int split, i64 piece, Cpx*& table)
{
    i64 l = 1;
    for (int s = 0; s < order.count; ++s) {
        const auto& codelets = s == 0 ? *families.first : s == order.count - 1 ? *families.last : *families.middle;
        const i64 radix = order.radix[s], m = length / (l * radix), in_m = s < split ? width : 1, in_l = width / in_m;
        stage[s] = {codelets.find(radix, sign), u64(m * in_m), u64(l * in_l), 1, 1, table, u64(radix), sign};
        if (s > 0) {
            const i64 factors = (radix - 1) * l;
            twiddles(table, roots, radix, l, m, sign, codelets.twiddle_group);
            if (in_l > 1) repeat_pieces(table, factors, piece, width);
            table += factors * in_l;
        }
        l *= radix;
    }
}

void Convolution::build(i64 back_sign, Cpx* tables)
{
    spectrum = tables, tables += length * width;
    Chain reversed = chain;
    std::reverse(reversed.radix, reversed.radix + chain.count);
    const Roots roots(length);
    const auto& last = width == 1 ? choose_last() : sve_last;  // which alone has factors that can be repeated
    make_stages(there, {&sve_first, &sve_middle, &last}, chain, roots, -1, chain.count - 1, 1, tables);
    make_stages(back, {&sve_dit_first, &sve_dit_middle, &sve_dit_last}, reversed, roots, back_sign, 1, piece, tables);
}

void Convolution::fix(Cpx* z)
{
    const Cpx* const spectra = run_stages(there, z, z + (length + 1) * width);
    const double scale = 1.0 / double(length);
    std::transform(spectra, spectra + length * width, spectrum, [=](Cpx value) {
        return Cpx{Real(value.re * scale), Real(value.im * scale)};
    });
}

}  // namespace VFFT
