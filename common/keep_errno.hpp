// Gives errno back as it was, whatever is called in its scope: so what a library does on its own account isn't seen by a program.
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
