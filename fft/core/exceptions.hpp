// Floating-point exceptions of planning: tables of halves underflow, and data that are measured in place grow until they overflow. They
// are forgotten when the planning ends, so that a program finds only its own.
#pragma once
#include <cfenv>

namespace VFFT {

class CallersExceptions
{
public:
    CallersExceptions() { std::feholdexcept(&before); }
    ~CallersExceptions() { std::fesetenv(&before); }
    CallersExceptions(const CallersExceptions&) = delete;

private:
    std::fenv_t before;
};

}  // namespace VFFT
