// Where the data of transforms of several dimensions lie, for tests.
#pragma once
#include "tests/fft/transforms.hpp"

namespace fft {

struct Side {
    std::vector<int> embed;
    int stride, distance;

    // The place of element i of transform b.
    std::size_t place(const std::vector<int>& n, std::size_t i, int b) const
    {
        std::size_t offset = std::size_t(b) * distance, unit = stride;
        for (std::size_t d = n.size(); d-- > 0; unit *= embed[d], i /= n[d]) offset += i % n[d] * unit;
        return offset;
    }
};

// One transform behind the other, or one between the elements of the other.
inline Side rows(const std::vector<int>& embed, int stride = 1, int gap = 0)
{
    int distance = stride;
    for (const int n : embed) distance *= n;
    return {embed, stride, distance + gap};
}
inline Side columns(std::vector<int> embed, int howmany, int distance = 1, int gap = 0)
{
    return {std::move(embed), howmany * distance + gap, distance};
}

class Random
{
public:
    explicit Random(int seed) : numbers(seed, 1 << 20) {}
    int below(int limit) { return (numbers.next() + (1 << 20)) % limit; }
    Side side(std::vector<int> n, int howmany)
    {
        for (std::size_t d = 1; d < n.size(); ++d) n[d] += below(3) / 2 * below(3);
        return below(2) ? rows(n, 1 + below(3), below(4)) : columns(n, howmany, 1 + below(2), below(4));
    }

private:
    kit::Integers numbers;
};

}  // namespace fft
