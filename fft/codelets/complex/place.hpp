// The places of complex numbers, for gathers and scatters.
#pragma once
#include <type_traits>

#include "fft/prec.hpp"

namespace VFFT {

// Where a number lies in an array, as vector instructions take it: an index for each part that they move at once.
struct Place {
    using Index = std::conditional_t<sizeof(Real) == 2, u32, u64>;
    static constexpr int parts = sizeof(Cpx) / sizeof(Index);
    Index part[parts];

    static Place of(i64 number)
    {
        Place place;
        for (int k = 0; k < parts; ++k) place.part[k] = number * parts + k;
        return place;
    }
};

}  // namespace VFFT
