// Several functions offer the same: short forms and general ones, each with a twin for Fortran, to which numbers and plans come by
// reference and arrays as they are.
#include "tests/fft/transforms.hpp"

namespace {

template <class T> struct Number {
    using Argument = const T*;
    static Argument pass(const T& value) { return &value; }
};
template <class T> struct ByReference : Number<T> {
};
template <class T> struct ByReference<T*> {
    using Argument = T*;
    static Argument pass(T* array) { return array; }
};
template <> struct ByReference<arx_fft_plan> : Number<arx_fft_plan> {
};
template <> struct ByReference<arx_fftf_plan> : Number<arx_fftf_plan> {
};
template <> struct ByReference<arx_ffth_plan> : Number<arx_ffth_plan> {
};

// A function for C and its twin.
template <class Function> struct Entry;
template <class Result, class... Parameters> struct Entry<Result(Parameters...)> {
    using Twin = Result(typename ByReference<Parameters>::Argument...);
    const char* name;
    Result (*function)(Parameters...);
    Twin* twin;

    Result call(bool from_fortran, Parameters... arguments) const
    {
        return from_fortran ? twin(ByReference<Parameters>::pass(arguments)...) : function(arguments...);
    }
};

// NAME<Precision> for every function.
#define IN_PRECISION(NAME, PREFIX, Precision)                       \
    extern "C" Entry<decltype(PREFIX##NAME)>::Twin PREFIX##NAME##_; \
    template <> constexpr Entry<decltype(PREFIX##NAME)> NAME<fft::Precision>{#NAME, PREFIX##NAME, PREFIX##NAME##_};
#define ENTRY(NAME)                                    \
    template <class Precision> constexpr int NAME = 0; \
    IN_PRECISION(NAME, arx_fft_, Double)               \
    IN_PRECISION(NAME, arx_fftf_, Single)              \
    IN_PRECISION(NAME, arx_ffth_, Half)
namespace entry {

ENTRY(plan_dft_1d)
ENTRY(plan_dft_2d)
ENTRY(plan_dft_3d)
ENTRY(plan_dft)
ENTRY(plan_many_dft)
ENTRY(plan_dft_r2c_1d)
ENTRY(plan_dft_r2c_2d)
ENTRY(plan_dft_r2c_3d)
ENTRY(plan_dft_r2c)
ENTRY(plan_many_dft_r2c)
ENTRY(plan_dft_c2r_1d)
ENTRY(plan_dft_c2r_2d)
ENTRY(plan_dft_c2r_3d)
ENTRY(plan_dft_c2r)
ENTRY(plan_many_dft_c2r)
ENTRY(plan_r2r_1d)
ENTRY(plan_r2r_2d)
ENTRY(plan_r2r_3d)
ENTRY(plan_r2r)
ENTRY(plan_many_r2r)
ENTRY(plan_guru_dft)
ENTRY(plan_guru_dft_r2c)
ENTRY(plan_guru_dft_c2r)
ENTRY(plan_guru_r2r)
ENTRY(plan_guru_split_dft)
ENTRY(plan_guru_split_dft_r2c)
ENTRY(plan_guru_split_dft_c2r)
ENTRY(plan_guru64_dft)
ENTRY(plan_guru64_dft_r2c)
ENTRY(plan_guru64_dft_c2r)
ENTRY(plan_guru64_r2r)
ENTRY(plan_guru64_split_dft)
ENTRY(plan_guru64_split_dft_r2c)
ENTRY(plan_guru64_split_dft_c2r)
ENTRY(execute)
ENTRY(execute_dft)
ENTRY(execute_dft_r2c)
ENTRY(execute_dft_c2r)
ENTRY(execute_r2r)
ENTRY(execute_split_dft)
ENTRY(execute_split_dft_r2c)
ENTRY(execute_split_dft_c2r)
ENTRY(destroy_plan)
ENTRY(plan_with_nthreads)
ENTRY(init_threads)
ENTRY(cleanup_threads)
ENTRY(malloc)
ENTRY(free)

}  // namespace entry
using namespace entry;

// Calls a function for C and its twin with the same arguments, which must do the same with the arrays here. Returns what `out` holds then.
template <class F> class BothLanguages
{
    using Real = typename F::Real;
    using Plan = typename F::Plan;
    using Result = std::vector<double>;

public:
    static constexpr int middle = 64;  // where imaginary parts begin if they have an array of their own
    Real in[2 * middle], out[2 * middle];
    typename F::Complex *const x = F::complex(in), *const y = F::complex(out);  // the same as complex numbers

    // Plans, executes and destroys. Planning must leave the arrays alone, unless it measures.
    template <class... Parameters, class... Arguments> Result plan(const Entry<Plan(Parameters...)>& entry, Arguments... arguments)
    {
        return compare(entry.name, [&](bool from_fortran) {
            const Result before = result();
            const Plan measured = entry.call(from_fortran, arguments..., ARX_FFT_MEASURE);
            EXPECT_TRUE(measured) << entry.name;
            EXPECT_NE(result(), before) << entry.name;
            destroy_plan<F>.call(from_fortran, measured);

            fill();
            const Plan plan = entry.call(from_fortran, arguments..., 0);
            EXPECT_TRUE(plan) << entry.name;
            EXPECT_EQ(result(), before) << entry.name;
            execute<F>.call(from_fortran, plan);
            destroy_plan<F>.call(from_fortran, plan);
        });
    }
    template <class... Parameters, class... Arguments> Result run(const Entry<void(Parameters...)>& entry, Arguments... arguments)
    {
        return compare(entry.name, [&](bool from_fortran) { entry.call(from_fortran, arguments...); });
    }

private:
    void fill()
    {
        kit::Integers(1).fill(in);
        kit::Integers(2).fill(out);
    }
    Result result() const { return {std::begin(out), std::end(out)}; }
    template <class Call> Result compare(const char* name, Call call)
    {
        fill();
        const Result before = result();
        call(false);
        const Result from_c = result();
        fill();
        call(true);
        EXPECT_EQ(result(), from_c) << name;
        EXPECT_NE(from_c, before) << name;
        return from_c;
    }
};

template <class Precision> struct Entries : testing::Test {
};
TYPED_TEST_SUITE(Entries, fft::Precisions);

constexpr unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT01, ARX_FFT_DHT};

// Functions for one rank or any do the same as those for batches.
TYPED_TEST(Entries, PlanDenseTransforms)
{
    using F = TypeParam;
    BothLanguages<F> both;
    typename F::Real *const in = both.in, *const out = both.out;
    const auto x = both.x, y = both.y;
    const int n[] = {2, 3, 4};
    const auto plan_batch = [&](const auto& plan_many, int rank, auto in, auto out, auto... options) {
        return both.plan(plan_many, rank, n + 3 - rank, 1, in, nullptr, 1, 0, out, nullptr, 1, 0, options...);
    };
    const auto compare = [&](const auto& plan_many, const auto& any_rank, const auto& rank_1, const auto& rank_2, const auto& rank_3,
                             auto... arguments) {
        EXPECT_EQ(both.plan(rank_1, 4, arguments...), plan_batch(plan_many, 1, arguments...));
        EXPECT_EQ(both.plan(rank_2, 3, 4, arguments...), plan_batch(plan_many, 2, arguments...));
        EXPECT_EQ(both.plan(rank_3, 2, 3, 4, arguments...), plan_batch(plan_many, 3, arguments...));
        EXPECT_EQ(both.plan(any_rank, 3, n, arguments...), plan_batch(plan_many, 3, arguments...));
    };
    for (const int sign : {-1, 1}) compare(plan_many_dft<F>, plan_dft<F>, plan_dft_1d<F>, plan_dft_2d<F>, plan_dft_3d<F>, x, y, sign);
    for (const auto reals : {in, out})  // from array to array and in place
        compare(plan_many_dft_r2c<F>, plan_dft_r2c<F>, plan_dft_r2c_1d<F>, plan_dft_r2c_2d<F>, plan_dft_r2c_3d<F>, reals, y);
    for (const auto bins : {x, y})
        compare(plan_many_dft_c2r<F>, plan_dft_c2r<F>, plan_dft_c2r_1d<F>, plan_dft_c2r_2d<F>, plan_dft_c2r_3d<F>, bins, out);

    EXPECT_EQ(both.plan(plan_r2r_1d<F>, 4, in, out, kinds[0]), plan_batch(plan_many_r2r<F>, 1, in, out, kinds));
    EXPECT_EQ(both.plan(plan_r2r_2d<F>, 3, 4, in, out, kinds[0], kinds[1]), plan_batch(plan_many_r2r<F>, 2, in, out, kinds));
    EXPECT_EQ(both.plan(plan_r2r_3d<F>, 2, 3, 4, in, out, kinds[0], kinds[1], kinds[2]), plan_batch(plan_many_r2r<F>, 3, in, out, kinds));
    EXPECT_EQ(both.plan(plan_r2r<F>, 3, n, in, out, kinds), plan_batch(plan_many_r2r<F>, 3, in, out, kinds));
}

// Functions for any shape do the same as those for batches: with a single row, and with three whose results are columns.
TYPED_TEST(Entries, PlanShapes)
{
    using F = TypeParam;
    BothLanguages<F> both;
    typename F::Real *const in = both.in, *const out = both.out;
    const auto x = both.x, y = both.y;
    const auto compare = [&](auto dimension, const auto& plan_shape, const auto& plan_many, int distance, auto... arguments) {
        const int n = 4;
        const decltype(dimension) row = {n, 1, 1}, to_column = {n, 1, 3}, rows = {3, distance, 1};
        const auto plan_batch = [&](int howmany, int distance, int to_stride, int to_distance, auto in, auto out, auto... options) {
            return both.plan(plan_many, 1, &n, howmany, in, nullptr, 1, distance, out, nullptr, to_stride, to_distance, options...);
        };
        EXPECT_EQ(both.plan(plan_shape, 1, &row, 0, nullptr, arguments...), plan_batch(1, 0, 1, 0, arguments...));
        EXPECT_EQ(both.plan(plan_shape, 1, &to_column, 1, &rows, arguments...), plan_batch(3, distance, 3, 1, arguments...));
    };
    compare(arx_fft_dimension(), plan_guru_dft<F>, plan_many_dft<F>, 4, x, y, -1);
    compare(arx_fft_dimension(), plan_guru_dft_r2c<F>, plan_many_dft_r2c<F>, 4, in, y);
    compare(arx_fft_dimension(), plan_guru_dft_c2r<F>, plan_many_dft_c2r<F>, 3, x, out);
    compare(arx_fft_dimension(), plan_guru_r2r<F>, plan_many_r2r<F>, 4, in, out, kinds);
    compare(arx_fft_dimension64(), plan_guru64_dft<F>, plan_many_dft<F>, 4, x, y, -1);
    compare(arx_fft_dimension64(), plan_guru64_dft_r2c<F>, plan_many_dft_r2c<F>, 4, in, y);
    compare(arx_fft_dimension64(), plan_guru64_dft_c2r<F>, plan_many_dft_c2r<F>, 3, x, out);
    compare(arx_fft_dimension64(), plan_guru64_r2r<F>, plan_many_r2r<F>, 4, in, out, kinds);
}

TYPED_TEST(Entries, PlanSplitArrays)
{
    using F = TypeParam;
    BothLanguages<F> both;
    typename F::Real *const in = both.in, *const in_imaginary = in + both.middle;
    typename F::Real *const out = both.out, *const out_imaginary = out + both.middle;
    const auto compare = [&](const auto& plan_shape, const auto& plan_shape64, int distance, auto... arrays) {
        const arx_fft_dimension to_column = {4, 1, 3}, rows = {3, distance, 1};
        const arx_fft_dimension64 to_column64 = {4, 1, 3}, rows64 = {3, distance, 1};
        EXPECT_EQ(
            both.plan(plan_shape, 1, &to_column, 1, &rows, arrays...), both.plan(plan_shape64, 1, &to_column64, 1, &rows64, arrays...));
    };
    compare(plan_guru_split_dft<F>, plan_guru64_split_dft<F>, 4, in, in_imaginary, out, out_imaginary);
    compare(plan_guru_split_dft_r2c<F>, plan_guru64_split_dft_r2c<F>, 4, in, out, out_imaginary);
    compare(plan_guru_split_dft_c2r<F>, plan_guru64_split_dft_c2r<F>, 3, in, in_imaginary, out);
}

TYPED_TEST(Entries, ExecutePlansOnOtherArrays)
{
    using F = TypeParam;
    BothLanguages<F> both;
    constexpr int n = 12;
    typename F::Real in[2 * n], out[2 * n];
    const auto x = F::complex(in), y = F::complex(out);
    const auto run = [&](const auto& execute_on, typename F::Plan plan, auto... arrays) {
        EXPECT_TRUE(plan) << execute_on.name;
        both.run(execute_on, plan, arrays...);
        destroy_plan<F>.call(false, plan);
    };
    run(execute_dft<F>, plan_dft_1d<F>.call(false, n, x, y, 1, 0), both.x, both.y);
    run(execute_dft_r2c<F>, plan_dft_r2c_1d<F>.call(false, n, in, y, 0), both.in, both.y);
    run(execute_dft_c2r<F>, plan_dft_c2r_1d<F>.call(false, n, x, out, 0), both.x, both.out);
    run(execute_r2r<F>, plan_r2r_1d<F>.call(false, n, in, out, ARX_FFT_REDFT11, 0), both.in, both.out);
}

// Imaginary parts may lie further behind the real ones than in the arrays that a plan was made for. It does what one for these arrays does.
TYPED_TEST(Entries, ExecutePlansOnOtherSplitArrays)
{
    using F = TypeParam;
    BothLanguages<F> both;
    typename F::Real *const in = both.in, *const in_imaginary = in + both.middle;
    typename F::Real *const out = both.out, *const out_imaginary = out + both.middle;
    constexpr int n = 12;
    typename F::Real planned[4][n];
    static_assert(n < both.middle);
    const arx_fft_dimension row = {n, 1, 1};
    const auto plan_row = [&](const auto& plan_shape, auto... arrays) { return plan_shape.call(false, 1, &row, 0, nullptr, arrays..., 0); };
    const auto compare = [&](const auto& plan_shape, const auto& execute_on, typename F::Plan plan, auto... arrays) {
        EXPECT_TRUE(plan) << plan_shape.name;
        EXPECT_EQ(both.run(execute_on, plan, arrays...), both.plan(plan_shape, 1, &row, 0, nullptr, arrays...));
        destroy_plan<F>.call(false, plan);
    };
    compare(plan_guru_split_dft<F>, execute_split_dft<F>, plan_row(plan_guru_split_dft<F>, planned[0], planned[1], planned[2], planned[3]),
        in, in_imaginary, out, out_imaginary);
    compare(plan_guru_split_dft_r2c<F>, execute_split_dft_r2c<F>, plan_row(plan_guru_split_dft_r2c<F>, planned[0], planned[1], planned[2]),
        in, out, out_imaginary);
    compare(plan_guru_split_dft_c2r<F>, execute_split_dft_c2r<F>, plan_row(plan_guru_split_dft_c2r<F>, planned[0], planned[1], planned[2]),
        in, in_imaginary, out);
}

TYPED_TEST(Entries, OfferMemoryAndThreadsToFortran)
{
    using F = TypeParam;
    void* const block = entry::malloc<F>.call(true, 100);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 64, 0u);
    entry::free<F>.call(true, block);
    EXPECT_EQ(init_threads<F>.call(true), 1);
    plan_with_nthreads<F>.call(true, 1);
    cleanup_threads<F>.call(true);
}

}  // namespace
