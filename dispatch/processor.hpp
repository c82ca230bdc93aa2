// Which builds suit a processor, by its identification register.
#pragma once
#include <cstdint>

// The processors with 512-bit vectors have a second directory of libraries, "matrix".
constexpr int matrix_processor = 3;

constexpr int processor_type(std::uint64_t identification)
{
    const unsigned implementer = identification >> 24 & 0xff, part = identification >> 4 & 0xfff;
    const bool arm = implementer == 0x41;
    if (arm && part == 0xd0c) return 0;          // Neoverse N1
    if (part == 0x001) return matrix_processor;  // A64FX; others with this number have no scalable vectors
    if (arm && part == 0xd40) return 1;          // Neoverse V1
    if (arm && part == 0xd49) return 2;          // Neoverse N2
    if (arm && part == 0xd4f) return 4;          // Neoverse V2
    return 0;
}
