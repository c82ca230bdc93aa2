// What tests of the inner parts share: problems in the words of core/plan.hpp, and numbers of the precision that is compiled.
#pragma once
#include <algorithm>

#include "fft/core/plan.hpp"
#include "tests/fft/transforms.hpp"

namespace VFFT {

constexpr double accuracy = by_precision(fft::Double::accuracy, fft::Single::accuracy, fft::Half::accuracy);

inline Problem complex_1d(i64 n, i64 sign = -1)
{
    Problem problem;
    return problem.as(Kind::c2c, sign).shape({n, 1, 1});
}
inline Problem rows(i64 n, i64 howmany) { return complex_1d(n).batch({howmany, n, n}); }
inline Problem neighbours(i64 n, i64 howmany, i64 stride) { return complex_1d(n).shape({n, stride, stride}).batch({howmany, 1, 1}); }
inline Problem between_reals(R2rKind kind, i64 n)
{
    Problem problem = complex_1d(n).as(Kind::r2r, -1);
    problem.kinds[0] = kind;
    return problem;
}

// Of a complex transform.
inline double allowed_error(i64 n) { return accuracy * std::log2(n) * (fft::has_large_prime_factor(int(n)) ? 10 : 1); }

inline Cpx number(fft::Value value) { return {Real(value.real()), Real(value.imag())}; }
inline fft::Value value(Cpx number) { return {double(number.re), double(number.im)}; }
template <class Numbers> fft::Values values(const Numbers& numbers)
{
    fft::Values all(numbers.size());
    std::ranges::transform(numbers, all.begin(), [](auto number) { return fft::Value(number.re, number.im); });
    return all;
}

// The transform of some_values(n). The backward one is kept, and the forward one is the same from its end.
inline fft::Values spectrum_of_some_values(i64 n, i64 sign)
{
    static std::map<i64, fft::Values> backward;
    fft::Values& known = backward[n];
    if (known.empty()) known = fft::dft(fft::some_values(n), 1);
    fft::Values spectrum = known;
    if (sign == -1) std::reverse(spectrum.begin() + 1, spectrum.end());
    return spectrum;
}

}  // namespace VFFT
