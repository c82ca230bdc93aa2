// Copies and transposes.
#include "fft/core/move.hpp"

#include "fft/codelets/complex/outer_products.hpp"
#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

namespace {

// Every element has other bits than those around it.
template <class T> kit::Guarded<T> some_elements(i64 count)
{
    kit::Guarded<T> x(count);
    const auto bytes = reinterpret_cast<char*>(x.data());
    // The factor 7 is odd, so 256 bytes in a row all differ, and i / 256 shifts the next 256: byte
    // 0 is 0, byte 256 is 1.
    for (u64 i = 0; i < count * sizeof(T); ++i) bytes[i] = char(i * 7 + i / 256);
    return x;
}

template <class T> void check_transposes()
{
    for (const i64 rows : {0, 1, 3, 4, 13, 16, 17, 70, 130})
        for (const i64 cols : {0, 1, 5, 8, 15, 17, 33, 70}) {
            SCOPED_TRACE(testing::Message() << rows << " x " << cols);
            // Both strides exceed the lengths they span, so mistaking one for the other shows. For
            // 3 x 5 they are 7 and 4, and the element at row 2, column 1 goes from in[15] to
            // expected[6].
            const i64 is = cols + 2, os = rows + 1;
            const kit::Guarded<T> in = some_elements<T>(rows * is), out(cols * os), expected(cols * os);
            for (i64 i = 0; i < rows; ++i)
                for (i64 j = 0; j < cols; ++j) expected[j * os + i] = in[i * is + j];
            VFFT::transpose(in.data(), out.data(), rows, cols, is, os);
            EXPECT_TRUE(out.same_bits(expected) && out.intact());

            if constexpr (has_outer_products && std::is_same_v<T, Cpx>) {
                const kit::Guarded<T> by_matrix_unit(cols * os);
                // Built with outer products, the program may still run where there is no matrix
                // unit, and then only the general transpose is checked.
                if (matrix_unit_bytes() == 0) continue;
                sme_transpose_complex(rows, cols, in, is, by_matrix_unit, os);
                EXPECT_TRUE(by_matrix_unit.same_bits(expected) && by_matrix_unit.intact()) << "by the matrix unit";
            }
        }
}

template <class T> void check_copies()
{
    for (const i64 n : {0, 1, 3, 4, 13, 16, 17, 70, 130})
        for (const i64 is : {1, 3, 10})
            for (const i64 os : {1, 2, 9}) {
                // With n = 3, is = 10 and os = 2, in[20] goes to out[4]. The odd places of out are
                // gaps, which are compared too.
                const kit::Guarded<T> in = some_elements<T>(n * is), out(n * os), expected(n * os);
                for (i64 i = 0; i < n; ++i) expected[i * os] = in[i * is];
                copy_1d(in.data(), out.data(), n, is, os);
                EXPECT_TRUE(out.same_bits(expected) && out.intact()) << n << " elements, strides " << is << ", " << os;
            }
}

}  // namespace

TEST(Moves, TransposeAnyShape)
{
    check_transposes<Real>();
    // Only complex numbers also go through the matrix unit.
    check_transposes<Cpx>();
}

TEST(Moves, CopyWithAnyStrides)
{
    check_copies<Real>();
    check_copies<Cpx>();
}
