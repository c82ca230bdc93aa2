// The matrix unit: first stages, the transforms that begin with them, and what a caller has in the unit's registers. Without such a unit
// most of this is skipped.
#include "fft/codelets/complex/outer_products.hpp"

#include <sys/prctl.h>

#include <algorithm>
#include <cfenv>
#include <numeric>

#include "tests/fft/codelets/radices.hpp"
#include "tests/fft/core/inside/problems.hpp"

using namespace VFFT;

namespace {

const char* const solver = "solve_problem_c2c_1d_sme";

bool set_vectors(u64 bytes)
{
    constexpr int set_streaming_length = 63;  // PR_SME_SET_VL, which older headers lack
    return matrix_unit_bytes() && prctl(set_streaming_length, bytes) >= 0 && matrix_unit_bytes() == bytes;
}

struct OuterProducts : testing::Test {
    void SetUp() override
    {
        if (!set_vectors(64)) GTEST_SKIP() << "no matrix unit with vectors of 64 bytes";
    }
};

bool accepts(const Problem& problem)
{
    FftPlan plan(problem);
    return plan_with(plan, solver);
}

// Fills the tiles, of which the block at TPIDR2_EL0 tells where to save them, and registers 8 to 15. Then it calls codelet(stage, in, out).
struct Caller {
    double registers[8] = {8, 9, 10, 11, 12, 13, 14, 15};
    u64 waiting = 1, mode = 1;  // TPIDR2_EL0 and SVCR afterwards

    void call(StageFn codelet, const FftStage* stage, const Cpx* in, Cpx* out, const void* tiles, const void* block)
    {
        register const void* x0 asm("x0") = stage;
        register const void* x1 asm("x1") = in;
        register void* x2 asm("x2") = out;
        register const void* x3 asm("x3") = tiles;
        register const void* x4 asm("x4") = block;
        register double* x19 asm("x19") = registers;
        register StageFn x20 asm("x20") = codelet;
        asm volatile(
            ".arch_extension sme\n\t"
            "smstart za\n\t"
            "mov w12, #0\n"
            "1: ldr za[w12, #0], [x3]\n\t"
            "add x3, x3, #64\n\t"
            "add w12, w12, #1\n\t"
            "cmp w12, #64\n\t"
            "b.ne 1b\n\t"
            "msr tpidr2_el0, x4\n\t"
            "ldp d8, d9, [x19]\n\tldp d10, d11, [x19, #16]\n\tldp d12, d13, [x19, #32]\n\tldp d14, d15, [x19, #48]\n\t"
            "blr x20\n\t"
            "fneg d8, d8\n\t"  // so that registers which weren't stored can't pass
            "stp d8, d9, [x19]\n\tstp d10, d11, [x19, #16]\n\tstp d12, d13, [x19, #32]\n\tstp d14, d15, [x19, #48]"
            : "+r"(x0), "+r"(x1), "+r"(x2), "+r"(x3), "+r"(x4)
            : "r"(x19), "r"(x20)
            : "x5", "x6", "x7", "x8", "x9", "x10", "x11", "x12", "x13", "x14", "x15", "x16", "x17", "x30", "v0", "v1", "v2", "v3", "v4",
            "v5", "v6", "v7", "v8", "v9", "v10", "v11", "v12", "v13", "v14", "v15", "v16", "v17", "v18", "v19", "v20", "v21", "v22", "v23",
            "v24", "v25", "v26", "v27", "v28", "v29", "v30", "v31", "cc", "memory");
        asm volatile("mrs %0, tpidr2_el0\n\tmrs %1, svcr" : "=r"(waiting), "=r"(mode));
    }
};

}  // namespace

namespace {

// Of so many r-th parts of a turn.
float exact_cosine(int parts, int r)
{
    parts %= r;
    const bool is_zero = 4 * parts == r || 4 * parts == 3 * r;
    return is_zero ? 0 : float(std::cos(2 * M_PI * parts / r));
}
float exact_sine(int parts, int r) { return exact_cosine(parts + 3 * r / 4, r); }

// Of one leg's impulses, a one in every other column and an i in those between.
void check_stage(int r, int columns, int sign, int leg)
{
    const kit::Guarded<Cpx> in(r * columns), out(r * columns);
    for (int q = 0; q < columns; ++q) in[leg * columns + q] = q % 2 ? Cpx{0, 1} : Cpx{1, 0};
    const FftStage stage = first_stage(r, sign, columns);
    sme_first.find(r, sign)(&stage, in, out);
    bool right = out.intact();
    for (int q = 0; q < columns; ++q)
        for (int k = 0; k < r; ++k) {
            const float c = exact_cosine(leg * k, r), s = sign * exact_sine(leg * k, r);
            const Cpx y = out[q * r + k], expected = q % 2 ? Cpx{-s, c} : Cpx{c, s};
            right &= y.re == expected.re && y.im == expected.im;
        }
    EXPECT_TRUE(right) << "radix " << r << " leg " << leg << " sign " << sign << ", " << columns << " columns";
}

}  // namespace

TEST_F(OuterProducts, OfAnImpulseAreRoundedCosinesAndSines)
{
    for (const int r : {16, 32})
        for (const int columns : {16, 48})
            for (const int sign : {-1, 1})
                for (int leg = 0; leg < r; ++leg) check_stage(r, columns, sign, leg);
}

TEST_F(OuterProducts, BeginTransforms)
{
    const int lengths[] = {2048, 2304, 2560, 2816, 3072, 3328, 3584, 3840, 4096, 4352, 4608, 4864, 5120, 5376, 5888, 6144, 6400, 6912, 7168,
        7424, 7680, 7936, 8192, 9216, 1 << 14, 1 << 15, 1 << 16, 1 << 17, 1 << 18, 1 << 19, 1 << 20};
    for (const int n : lengths)
        for (const int sign : {1, -1}) {
            SCOPED_TRACE(testing::Message() << n << " sign " << sign);
            const bool is_planned_so = n <= 1 << 14;  // longer ones are taken apart first
            FftPlan plan(complex_1d(n, sign));
            ASSERT_TRUE(is_planned_so ? fft_planner_plan(plan) : plan_with(plan, solver));
            EXPECT_STREQ(plan.solver, solver);
            const kit::Guarded<Cpx> in(n), out(n);
            std::ranges::transform(fft::some_values(n), in.begin(), number);
            fft::run_beside_another(plan, in.data(), out.data());
            EXPECT_LE(fft::error(values(out), spectrum_of_some_values(n, sign)), allowed_error(n));
            plan.run(in.data(), in.data());
            EXPECT_TRUE(in.same_bits(out) && in.intact()) << "in place";
        }
}

TEST_F(OuterProducts, AreReplacedOnThreadsWithOtherVectors)
{
    constexpr int n = 2048;
    for (const int sign : {1, -1}) {
        ASSERT_TRUE(set_vectors(64));
        FftPlan plan(complex_1d(n, sign));
        ASSERT_TRUE(plan_with(plan, solver));
        ASSERT_TRUE(set_vectors(32));
        const kit::Guarded<Cpx> in(n), out(n);
        std::ranges::transform(fft::some_values(n), in.begin(), number);
        plan.run(in.data(), out.data());
        EXPECT_LE(fft::error(values(out), spectrum_of_some_values(n, sign)), allowed_error(n));
    }
}

TEST_F(OuterProducts, RefuseWhatTheyDontFit)
{
    for (const int n : {1792, 9984, 1 << 21}) EXPECT_FALSE(accepts(complex_1d(n))) << n;
    EXPECT_FALSE(accepts(complex_1d(4096).shape({4096, 2, 1})));
    EXPECT_FALSE(accepts(neighbours(4096, 8, 8)));
    Problem measured = complex_1d(4096);
    measured.measure = true;
    EXPECT_FALSE(accepts(measured));
    for (const u64 bytes : {16, 32, 128}) EXPECT_FALSE(set_vectors(bytes) && accepts(complex_1d(4096))) << bytes;
}

TEST_F(OuterProducts, LeaveACallersRegistersAlone)
{
    constexpr int n = 256, rows = 64, kept = 63;  // the caller needs all rows but one
    alignas(16) char tiles[rows][64], saved[rows][64] = {};
    std::iota(tiles[0], tiles[rows], 0);
    alignas(16) const struct {
        void* memory;
        u64 rows;
    } blocks[] = {{saved, kept}, {nullptr, kept}};
    const kit::Guarded<Cpx> in(n), out(n);
    const FftStage stage = first_stage(16, -1, n / 16);
    Caller caller;
    std::feclearexcept(FE_ALL_EXCEPT);
    caller.call(sme_first.find(16, -1), &stage, in, out, tiles, blocks);
    EXPECT_FALSE(std::fetestexcept(FE_ALL_EXCEPT));
    EXPECT_FALSE(std::memcmp(tiles, saved, sizeof saved[0] * kept));
    EXPECT_EQ(saved[kept][0], 0);
    EXPECT_TRUE(caller.waiting == 0 && caller.mode == 0);
    for (int i = 0; i < 8; ++i) EXPECT_EQ(caller.registers[i], i ? 8 + i : -8);
    caller.call(sme_first.find(16, -1), &stage, in, out, tiles, blocks + 1);
    EXPECT_TRUE(caller.waiting == 0 && caller.mode == 0) << "tiles that needn't be kept";
}

TEST(MatrixUnit, OfTheRightSizeIsUsed)
{
    for (const i64 n : {4096, 4000}) {
        FftPlan plan(complex_1d(n));
        ASSERT_TRUE(fft_planner_plan(plan));
        const bool by_matrix_unit = matrix_unit_bytes() == 64 && n == 4096;
        EXPECT_STREQ(plan.solver, by_matrix_unit ? solver : "solve_problem_c2c_1d_sve");
    }
}

TEST(MatrixUnit, MayBeMissing)
{
    for (const char* processor : {"QEMU_CPU=a64fx", "QEMU_CPU=max,sme=off"}) {
        const kit::Output other = kit::run(kit::beside("fft.outer_products"), {"--gtest_filter=*OfTheRightSizeIsUsed"}, {processor});
        EXPECT_TRUE(other.status == 0 && other.out.find("PASSED  ] 1 test") != std::string::npos) << processor << "\n" << other.out;
    }
}
