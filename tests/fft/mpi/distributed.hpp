// What tests of distributed transforms share: short names for the precision of this build, how results are compared, and settings.
#pragma once
#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "fft/prec.hpp"
#include "include/vfft_mpi.h"
#include "tests/fft/mpi/shims.hpp"

#define MPI(function) VFFT_EXPORT(mpi_##function)  // MPI(plan_dft) is arx_fft_mpi_plan_dft in double precision

using Complex = VFFT_EXPORT(complex);
inline Complex* complex(VFFT::Real* reals) { return reinterpret_cast<Complex*>(reals); }

inline bool is_nan(VFFT::Real number) { return std::isnan(double(number)); }

// How far what this process has of a result is from what is expected, in proportion. The result is `gain` times as large as it should be.
// Where NaN is expected there may be anything.
inline double error(const VFFT::Real* result, const std::vector<VFFT::Real>& expected, double gain = 1)
{
    double wrong = 0, all = 0;
    for (std::size_t i = 0; i < expected.size(); ++i) {
        if (is_nan(expected[i])) continue;
        wrong += std::pow(double(result[i]) / gain - double(expected[i]), 2);
        all += std::pow(double(expected[i]), 2);
    }
    return all > 0 ? std::sqrt(wrong / all) : wrong;
}

// Variables of the environment that are set until the end of a scope.
class Environment
{
public:
    Environment() = default;
    Environment(const Environment&) = delete;
    ~Environment()
    {
        for (const std::string& name : names) unsetenv(name.c_str());
    }
    void set(const std::string& name, const std::string& value)
    {
        names.push_back(name);
        setenv(name.c_str(), value.c_str(), true);
    }

private:
    std::vector<std::string> names;
};

// Orders of three axes in memory, the contiguous one first. Null stands for 0, 1, 2.
inline constexpr int rotated[3] = {2, 0, 1}, reversed[3] = {2, 1, 0};
