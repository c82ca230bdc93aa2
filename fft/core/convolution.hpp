// Cyclic convolutions of some sequences side by side, all with one that is fixed at planning: a transform, the product with the
// spectrum of that one, and a transform back.
//
// The numbers between the two transforms may have any order. They have the one in which every stage works on whole vectors, however few
// sequences there are: with r, the last radix of the chain, pieces of r elements of each sequence lie side by side.
#pragma once
#include <cmath>
#include <utility>

#include "fft/codelets/passes/pointwise.hpp"
#include "fft/core/chain.hpp"
#include "fft/core/stages.hpp"
#include "fft/core/twiddle.hpp"

namespace VFFT {

constexpr int most_convolution_stages = 16;

// How some sequences of a length are convolved side by side: the radices, and about how many instructions it takes for each.
struct ConvolutionChain : Chain {
    i64 length = 1, width = 1;
    double cost = 0;
};

// The best chain for a length from `least` to `most`, which is less than twice as long. A count of 0: there is none that costs less
// than `limit`.
ConvolutionChain find_convolution_chain(i64 least, i64 most, i64 width, double limit = INFINITY);

class Convolution
{
public:
    i64 length, width;  // of a sequence, and how many there are

    explicit Convolution(const ConvolutionChain& chain)
        : length(chain.length), width(chain.width), chain(chain), piece(chain.radix[std::max(chain.count - 1, 0)])
    {
    }

    // About as many as it takes for each sequence. Infinitely many: there is no such chain.
    double count_instructions() const { return chain.count ? chain.cost : INFINITY; }

    // How many numbers its tables take, and the sequences with spare memory and another number for each between the two.
    i64 table_size() const { return 4 * length * width; }
    i64 work_size() const { return (2 * length + 1) * width; }

    // The result comes in reverse order if the sign of the second transform is that of the first, -1.
    void build(i64 back_sign, Cpx* tables);

    // Takes the fixed sequence, which lies in z as often as there are others.
    void fix(Cpx* z);

    // Where element k of sequence q lies.
    i64 place(i64 k, i64 q) const { return width == 1 ? k : (k / piece * width + q) * piece + k % piece; }

    // Convolves what lies in z. Before the product, change(spectra) sees number k of the spectrum of sequence q at k*width + q.
    template <class Change> void convolve(Cpx* z, Change change) const
    {
        Cpx* const spare = z + (length + 1) * width;
        Cpx* const spectra = run_stages(there, z, spare);
        change(spectra);
        multiply(spectra, spectrum, spectra, length * width);
        run_stages(back, spectra, spectra == z ? spare : z);
    }

protected:
    ConvolutionChain chain;
    i64 piece;
    FftStage there[most_convolution_stages], back[most_convolution_stages];
    Cpx* spectrum;

    void make_stages(FftStage* stage, const StageFamilies& families, const Chain& order, const Roots& roots, i64 sign, int split, i64 piece,
        Cpx*& table);

    // With every stage the buffers change places. Returns the one with the result.
    Cpx* run_stages(const FftStage* stage, Cpx* z, Cpx* other) const
    {
        for (int s = 0; s < chain.count; ++s, std::swap(z, other)) stage[s].codelet(&stage[s], z, other);
        return z;
    }
};

}  // namespace VFFT
