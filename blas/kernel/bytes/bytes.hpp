// Products of matrices of 8-bit integers. Sums have 32 bits and wrap.
//
// A line is a row of A or a column of B. Packed, the neighbouring bytes of a line stand in groups, which are the elements of panels: one
// instruction multiplies whole groups. How large they are depends on the processor, so packed lines belong to the running program.
#pragma once
#include "blas/types.hpp"

namespace blas::kernel {

// Byte d of line i is first[i * line_stride + d * byte_stride] + offset, modulo 256. One of the strides is 1.
struct ByteLines {
    const uint8_t* first;
    int64_t line_stride, byte_stride;
    uint8_t offset;

    ByteLines from(int64_t line) const { return {first + line * line_stride, line_stride, byte_stride, offset}; }
};

// Whether the bytes of A and of B are unsigned.
struct Signs {
    bool a_unsigned, b_unsigned;
};

int64_t padded_depth(int64_t depth);  // the bytes that a packed line takes: those beyond its depth are zero
int64_t byte_panel_rows();            // of a whole panel of A
constexpr int64_t byte_panel_columns = 12;
void pack_byte_rows(int64_t rows, int64_t depth, const ByteLines& a, void* block);
void pack_byte_columns(int64_t columns, int64_t depth, const ByteLines& b, void* block);

// What is added to the elements of C: one number for each row, for each column, or for all of them.
struct Offset {
    const int32_t* first;
    bool per_row, per_column;

    Offset from(int64_t row, int64_t column) const { return {first + (per_row ? row : per_column ? column : 0), per_row, per_column}; }
};

// C = A B + beta C + offset for packed lines, where beta is a whole number.
void byte_product(Signs signs, int64_t m, int64_t n, int64_t depth, const void* a, const void* b, int32_t beta, const Offset& offset,
    int32_t* c, int64_t ldc);

// The sums of a matrix A times a vector, one for each line of A. The vector is packed as a column, A is read where it lies.
void byte_vector_product(Signs signs, int64_t lines, int64_t depth, const ByteLines& a, const void* vector, int32_t* sums);

// C = alpha sum + beta C + offset for the sums of an m x n block, which lie side by side.
struct Rounding {
    float alpha, beta;
    bool by_term;  // alpha sum and beta C each become whole numbers, towards zero; else all terms together, with ties away from zero
    bool fused;    // together: beta C + offset is rounded once on the way

    bool is_exact() const { return alpha == 1 && (beta == 0 || beta == 1); }  // modulo 2^32: nothing is rounded
};
void round_sums(const Rounding& r, int64_t m, int64_t n, const int32_t* sums, const Offset& offset, int32_t* c, int64_t ldc);

}  // namespace blas::kernel
