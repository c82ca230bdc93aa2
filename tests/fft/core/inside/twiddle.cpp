// The roots of unity, and the tables of them that stages multiply by.
#include "fft/core/twiddle.hpp"

#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

namespace {

bool equal(Cpx a, Cpx b) { return a.re == b.re && a.im == b.im; }

}  // namespace

TEST(Twiddles, MirrorEachOtherExactly)
{
    for (const i64 n : {4, 7, 12, 90, 1000}) {
        const Roots roots(n);
        for (i64 k = 0; k <= n; ++k) {
            SCOPED_TRACE(testing::Message() << k << " of " << n);
            const Cpx root = fft_twiddle_exact(k, n), mirrored = fft_twiddle_exact(-k, n);
            const double re = std::cos(2 * M_PI * k / n), im = std::sin(2 * M_PI * k / n);
            EXPECT_NEAR(root.re, re, accuracy);
            EXPECT_NEAR(root.im, im, accuracy);
            const bool is_quarter_turn = 4 * k % n == 0;
            EXPECT_TRUE(!is_quarter_turn || equal(root, {Real(std::round(re)), Real(std::round(im))}));
            EXPECT_TRUE(equal(mirrored, {root.re, Real(-root.im)}));
            EXPECT_TRUE(equal(roots(k), root) && equal(roots(k - n), root));
        }
    }
}

// Those of a stage of radix 3, whose columns lie in blocks of 2, one by one, or all in one block.
TEST(Twiddles, LieInBlocksOfColumns)
{
    constexpr u64 radix = 3, columns = 5, m = 2, n = radix * columns * m;
    struct Place {
        int column, leg;
    };
    const std::pair<u64, std::vector<Place>> layouts[] = {
        {1, {{0, 1}, {0, 2}, {1, 1}, {1, 2}, {2, 1}, {2, 2}, {3, 1}, {3, 2}, {4, 1}, {4, 2}}},
        {2, {{0, 1}, {1, 1}, {0, 2}, {1, 2}, {2, 1}, {3, 1}, {2, 2}, {3, 2}, {4, 1}, {4, 2}}},
        {0, {{0, 1}, {1, 1}, {2, 1}, {3, 1}, {4, 1}, {0, 2}, {1, 2}, {2, 2}, {3, 2}, {4, 2}}},
    };
    for (const auto& [width, places] : layouts) {
        std::vector<Cpx> table(places.size());
        twiddles(table.data(), Roots(n), radix, columns, m, -1, width);
        for (u64 i = 0; i < table.size(); ++i) {
            const auto [column, leg] = places[i];
            EXPECT_TRUE(equal(table[i], fft_twiddle_exact(-i64(column * leg * m), n))) << "width " << width << ", place " << i;
        }
    }
}
