#include "fft/codelets/complex/outer_products.hpp"

#include <sys/auxv.h>

namespace VFFT {

// Processors without the unit don't have the instruction either: it is volatile so that it stays after the question.
u64 matrix_unit_bytes()
{
    constexpr u64 has_unit = 1 << 23;  // HWCAP2_SME, which older headers lack
    u64 bytes = 0;
    if (getauxval(AT_HWCAP2) & has_unit) asm volatile(".arch_extension sme\n\trdsvl %0, #1" : "=r"(bytes));
    return bytes;
}

namespace {

extern "C" void sme_first_16(i64 columns, const Cpx* in, Cpx* out, const float* matrix);
extern "C" void sme_first_32(i64 columns, const Cpx* in, Cpx* out, const float* matrix);

// What legs contribute to outputs 0 to 15: the cosine of leg 8/16 and the sines of 1/16 to 7/16, the cosines of 0/16 to 7/16, and cosines
// and sines of the odd legs of 32. The functions get the address of row 8.
struct Matrix {
    alignas(64) float row[32][16];

    constexpr explicit Matrix(Direction direction) : row()
    {
        const int sign = direction == Direction::forward ? -1 : 1;
        for (int k = 0; k < 16; ++k) {
            row[0][k] = cosine(16 * k);
            for (int p = 1; p < 8; ++p) row[p][k] = sign * sine(2 * p * k);
            for (int p = 0; p < 8; ++p) {
                row[8 + p][k] = cosine(2 * p * k);
                row[16 + p][k] = cosine((2 * p + 1) * k);
                row[24 + p][k] = sign * sine((2 * p + 1) * k);
            }
        }
    }

private:
    // Of i/32 of a turn, correctly rounded.
    static constexpr float sine(int i)
    {
        constexpr float quarter[] = {0, 0.19509032f, 0.38268343f, 0.55557023f, 0.70710678f, 0.83146961f, 0.92387953f, 0.98078528f, 1};
        i %= 32;
        return i >= 16 ? -sine(i - 16) : quarter[i > 8 ? 16 - i : i];
    }
    static constexpr float cosine(int i) { return sine(i + 8); }
};
template <Direction D> constexpr Matrix matrix(D);

}  // namespace

template <int R, Direction D> void SmeCodelets<R, D>::first(const FftStage* s, const Cpx* in, Cpx* out) requires has_outer_products
{
    constexpr auto multiply = R == 16 ? sme_first_16 : sme_first_32;
    if (matrix_unit_bytes() == 64) multiply(s->m, in, out, matrix<D>.row[8]);
    else SveCodelets<R, D>::dit_first(s, in, out);
}

template struct SmeCodelets<16, Direction::forward>;
template struct SmeCodelets<16, Direction::backward>;
template struct SmeCodelets<32, Direction::forward>;
template struct SmeCodelets<32, Direction::backward>;

}  // namespace VFFT
