// No function of the entry library changes errno, whatever it calls on the way.
#pragma once
#include <cerrno>

class KeepErrno
{
public:
    KeepErrno() = default;
    KeepErrno(const KeepErrno&) = delete;
    ~KeepErrno() { errno = before; }

private:
    const int before = errno;
};
