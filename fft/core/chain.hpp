// A chain: the radices into which a length is split, one for each stage of the transform.
#pragma once
#include "fft/core/plan.hpp"

namespace VFFT {

constexpr int max_stages = 32;  // no 64-bit length has more than 5^27

// The radices of the stages in order. A count of 0: there is no such chain.
struct Chain {
    int count = 0;
    u64 radix[max_stages] = {};
};

// The chain of a complex transform of length n. A prime factor without codelets, or a product of some, comes first.
Chain fft_factor_c2c(const Problem& problem, u64 n);

// One whose first stage the matrix unit does faster than vectors do. Few lengths have one.
Chain fft_factor_outer_products(u64 n);

// Whether reals of an odd length have a chain of stages that are made for them. Only its first radix may have a prime factor above 13.
constexpr i64 longest_real_chain = 32768;  // others are better off as complex ones, which are made for the caches
bool has_odd_real_chain(i64 n);

}  // namespace VFFT
