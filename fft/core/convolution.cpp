#include "fft/core/convolution.hpp"

#include <cmath>

namespace VFFT {
namespace {

// The factors of radix 24 are a few units beside the nearest numbers. In double precision, convolutions would be several times less
// accurate with it.
constexpr std::uint16_t inaccurate = 65535;

// How many instructions a radix takes for a vector of each of its legs, there and back, as counted with 256 bits.
constexpr struct {
    std::uint8_t radix;
    std::uint16_t cost;
} costs[] = {{64, 2613}, {37, 2638}, {32, 860}, {31, 1975}, {29, 1678}, {24, by_precision<std::uint16_t>(inaccurate, 567, 567)}, {23, 1142},
    {21, 626}, {20, 465}, {19, 806}, {18, 456}, {17, 666}, {16, 338}, {15, 370}, {14, 322}, {13, 363}, {12, 242}, {11, 280}, {10, 206},
    {9, 198}, {8, 138}, {7, 144}, {6, 104}, {5, 91}, {4, 58}, {3, 46}, {2, 24}};

constexpr double cost_around = 15;  // of the product and of bringing and fetching the data, for a vector

double vectors(i64 numbers) { return double((numbers * i64(sizeof(Cpx)) + 31) / 32); }

double count_instructions(const ConvolutionChain& chain)
{
    const auto cost_of = [](u64 radix) { return std::ranges::find(costs, radix, [](const auto& row) { return u64(row.radix); })->cost; };
    const i64 width = chain.width;
    double sum = cost_around * vectors(chain.length * width);
    i64 l = 1;
    for (int s = 0; s < chain.count; ++s) {
        const i64 radix = chain.radix[s], m = chain.length / (l * radix), cost = cost_of(radix);
        const bool at_an_end = s == 0 || s == chain.count - 1;
        if (at_an_end) sum += 200 + vectors(l * m * width) * cost;
        else sum += 350 + l * (30 + 3 * radix + vectors(m * width) * (cost + 3 * radix));
        l *= radix;
    }
    return sum / double(width);
}

// Tries all chains whose radices rise, as the best ones do, from the last stage to the first.
struct Search {
    i64 least, most, width;
    double limit;                            // what the next one has to cost less than
    ConvolutionChain best = {}, chain = {};  // and the one that is being made, from behind

    void finish()
    {
        ConvolutionChain found = chain;
        std::reverse(found.radix, found.radix + found.count);
        found.width = width, found.cost = count_instructions(found);
        if (found.count > 1 && found.cost < limit) best = found, limit = found.cost;
    }

    // Adds a stage to those before, which take at least so many instructions, with one of the radices from costs[first] on.
    void extend(u64 first, double cost)
    {
        if (chain.length >= least) return finish();
        const double numbers = vectors(least * width) / double(width), cheapest_doubling = 5.1;
        const double to_come = cheapest_doubling * numbers * std::log2(double(least) / double(chain.length));
        if (chain.count == most_convolution_stages || cost + to_come >= limit) return;
        const i64 length = chain.length;
        for (u64 k = first; k < std::size(costs); ++k) {
            const i64 longer = length * costs[k].radix;
            if (longer > most || (least == most && most % longer)) continue;
            chain.radix[chain.count++] = costs[k].radix, chain.length = longer;
            extend(k, cost + numbers * costs[k].cost / costs[k].radix);
            --chain.count;
        }
        chain.length = length;
    }
};

// Makes `width` copies of each piece of a table, one behind the other.
void repeat_pieces(Cpx* table, i64 numbers, i64 piece, i64 width)
{
    for (i64 i = numbers / piece - 1; i >= 0; --i)
        for (i64 q = width - 1; q >= 0; --q) std::copy_n(table + i * piece, piece, table + (i * width + q) * piece);
}

}  // namespace

ConvolutionChain find_convolution_chain(i64 least, i64 most, i64 width, double limit)
{
    Search search = {least, most, width, limit};
    search.extend(0, cost_around * vectors(least * width) / double(width));
    return search.best;
}

// The sequences are part of the columns of the stages before `split`, and further columns of the others, whose twiddle factors repeat for
// them by pieces.
void Convolution::make_stages(
    FftStage* stage, const StageFamilies& families, const Factors& order, const Roots& roots, i64 sign, int split, i64 piece, Cpx*& table)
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
    Factors reversed = chain;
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
