// Arrays that reach so far that no 32-bit offset leads to their ends.
#pragma once
#include <sys/mman.h>

#include <algorithm>
#include <climits>

#include "tests/kit/kit.hpp"

namespace calls {

// A range of addresses for them. Only pages that somebody touches take memory.
constexpr long unit = 1000128, units = 34000;
inline char* far_memory()
{
    static void* const memory = mmap(nullptr, units * unit, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) std::abort();
    return static_cast<char*>(memory);
}

// A copy of an array whose lines lie whole units apart: the columns of a matrix, or the elements of a vector with an increment. What a
// routine writes there is copied back. The arrays of a call are numbered from 0 to 3: each has another quarter of the units that it uses,
// and another distance.
template <class T> class FarApart
{
public:
    FarApart(const kit::Guarded<T>& array, int near_step, int number)
        : first(array), step(near_step), array(array), length(std::abs(near_step))
    {
        const long lines = array.size() / std::max(length, 1) + 1,
                   distance = std::min<long>(units / lines, INT_MAX / unit * sizeof(T)) - number;
        // Other arrays stay as they are, those with odd steps too: routines look whether a leading dimension is large enough.
        if (length == 0 || length % 2 || length * sizeof(T) > unit / 4 || distance < 1) return;
        first = reinterpret_cast<T*>(far_memory() + number * unit / 4 + alignof(T));
        step = (near_step < 0 ? -distance : distance) * (unit / long(sizeof(T)));
        for_each_line([](T* near, T* far, std::size_t bytes) { std::memcpy(far, near, bytes); });
    }
    ~FarApart()
    {
        if (first != array) for_each_line([](T* near, T* far, std::size_t bytes) { std::memcpy(near, far, bytes); });
    }

    T* first;
    int step;

private:
    template <class Copy> void for_each_line(Copy copy) const
    {
        T* far = first;
        for (std::size_t i = 0; i < array.size(); i += length, far += std::abs(long(step)))
            copy(array + i, far, std::min<std::size_t>(length, array.size() - i) * sizeof(T));
    }
    const kit::Guarded<T>& array;
    const int length;
};

// What a routine gets for an argument.
template <class T> const T& address(const T& argument) { return argument; }
template <class T> T* address(const kit::Guarded<T>& array) { return array; }

// f(arguments...) with every array that a leading dimension or an increment follows far apart.
template <class F> auto far_apart(int, F f) { return f(); }
// A matrix that is copied onto itself has two leading dimensions.
template <class F, class T> auto far_apart(int number, F f, const kit::Guarded<T>& array, int step, int new_step)
{
    if (step != new_step) return f(address(array), step, new_step);
    const FarApart<T> far(array, step, number);
    return f(far.first, far.step, far.step);
}
template <class F, class T, class... Rest> auto far_apart(int number, F f, const kit::Guarded<T>& array, int step, const Rest&... rest)
{
    const FarApart<T> far(array, step, number);
    return far_apart(
        number + 1, [&](auto... rest) { return f(far.first, far.step, rest...); }, rest...);
}
template <class F, class First, class... Rest> auto far_apart(int number, F f, const First& first, const Rest&... rest)
{
    return far_apart(
        number, [&](auto... rest) { return f(address(first), rest...); }, rest...);
}

}  // namespace calls
