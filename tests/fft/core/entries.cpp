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

// Calls an entry for C and its twin with the same arguments, among them `in` and `out`. A plan is executed and destroyed; one that is
// measured runs while it is made. Returns what is in `out` then.
template <class F> class Comparison
{
public:
    static constexpr int middle = 64;
    typename F::Real in[2 * middle], out[2 * middle];
    typename F::Complex *const x = F::complex(in), *const y = F::complex(out);

    template <class... Parameters, class... Arguments>
    std::vector<double> operator()(const Entry<typename F::Plan(Parameters...)>& entry, Arguments... arguments)
    {
        return compare(entry.name, [&](bool from_fortran) {
            const auto before = fill();
            for (const unsigned flags : {ARX_FFT_MEASURE, 0u}) {
                fill();
                const auto plan = entry.call(from_fortran, arguments..., flags);
                EXPECT_TRUE(plan) << entry.name;
                EXPECT_EQ(result() == before, flags == 0) << entry.name;
                if (flags == 0) execute<F>.call(from_fortran, plan);
                destroy_plan<F>.call(from_fortran, plan);
            }
        });
    }
    template <class... Parameters, class... Arguments>
    std::vector<double> operator()(const Entry<void(Parameters...)>& entry, Arguments... arguments)
    {
        return compare(entry.name, [&](bool from_fortran) { fill(), entry.call(from_fortran, arguments...); });
    }

private:
    std::vector<double> result() const { return {std::begin(out), std::end(out)}; }
    std::vector<double> fill()
    {
        kit::Integers().fill(in), kit::Integers(2).fill(out);
        return result();
    }
    template <class Call> std::vector<double> compare(const char* name, Call call)
    {
        const auto before = fill();
        call(false);
        const auto from_c = result();
        call(true);
        EXPECT_EQ(result(), from_c) << name;
        EXPECT_NE(from_c, before) << name;
        return from_c;
    }
};

template <class Precision> struct Entries : testing::Test {
};
TYPED_TEST_SUITE(Entries, fft::Precisions);

TYPED_TEST(Entries, PlanTheSameTransforms)
{
    using F = TypeParam;
    Comparison<F> same;
    const auto [in, out, x, y] = std::tuple(+same.in, +same.out, same.x, same.y);
    const int n[] = {2, 3, 4}, four = 4;
    const unsigned kinds[] = {ARX_FFT_REDFT10, ARX_FFT_RODFT01, ARX_FFT_DHT};
    const auto dense = [&](const auto& many, int rank, auto in, auto out, auto... options) {
        return same(many, rank, n + 3 - rank, 1, in, nullptr, 1, 0, out, nullptr, 1, 0, options...);
    };
    const auto plan_dense = [&](const auto& general, const auto& any_rank, const auto& rank_1, const auto& rank_2, const auto& rank_3,
                                auto... rest) {
        EXPECT_EQ(same(rank_1, 4, rest...), dense(general, 1, rest...));
        EXPECT_EQ(same(rank_2, 3, 4, rest...), dense(general, 2, rest...));
        EXPECT_EQ(same(rank_3, 2, 3, 4, rest...), dense(general, 3, rest...));
        EXPECT_EQ(same(any_rank, 3, n, rest...), dense(general, 3, rest...));
    };
    for (const int sign : {-1, 1}) plan_dense(plan_many_dft<F>, plan_dft<F>, plan_dft_1d<F>, plan_dft_2d<F>, plan_dft_3d<F>, x, y, sign);
    for (const auto reals : {in, out})  // from array to array and in place
        plan_dense(plan_many_dft_r2c<F>, plan_dft_r2c<F>, plan_dft_r2c_1d<F>, plan_dft_r2c_2d<F>, plan_dft_r2c_3d<F>, reals, y);
    for (const auto bins : {x, y})
        plan_dense(plan_many_dft_c2r<F>, plan_dft_c2r<F>, plan_dft_c2r_1d<F>, plan_dft_c2r_2d<F>, plan_dft_c2r_3d<F>, bins, out);
    EXPECT_EQ(same(plan_r2r_1d<F>, 4, in, out, kinds[0]), dense(plan_many_r2r<F>, 1, in, out, kinds));
    EXPECT_EQ(same(plan_r2r_2d<F>, 3, 4, in, out, kinds[0], kinds[1]), dense(plan_many_r2r<F>, 2, in, out, kinds));
    EXPECT_EQ(same(plan_r2r_3d<F>, 2, 3, 4, in, out, kinds[0], kinds[1], kinds[2]), dense(plan_many_r2r<F>, 3, in, out, kinds));
    EXPECT_EQ(same(plan_r2r<F>, 3, n, in, out, kinds), dense(plan_many_r2r<F>, 3, in, out, kinds));

    constexpr int middle = Comparison<F>::middle;
    const auto plan_shapes = [&](auto dimension, const auto& dft, const auto& r2c, const auto& c2r, const auto& r2r, const auto& split_dft,
                                 const auto& split_r2c, const auto& split_c2r) {
        const decltype(dimension) row = {4, 1, 1}, to_columns = {4, 1, 3}, loop = {3, 4, 1}, spectra = {3, 3, 1};
        EXPECT_EQ(same(dft, 1, &row, 0, nullptr, x, y, -1), dense(plan_many_dft<F>, 1, x, y, -1));
        EXPECT_EQ(same(r2c, 1, &row, 0, nullptr, in, y), dense(plan_many_dft_r2c<F>, 1, in, y));
        EXPECT_EQ(same(c2r, 1, &row, 0, nullptr, x, out), dense(plan_many_dft_c2r<F>, 1, x, out));
        EXPECT_EQ(same(r2r, 1, &row, 0, nullptr, in, out, kinds), dense(plan_many_r2r<F>, 1, in, out, kinds));
        EXPECT_EQ(
            same(dft, 1, &to_columns, 1, &loop, x, y, -1), same(plan_many_dft<F>, 1, &four, 3, x, nullptr, 1, 4, y, nullptr, 3, 1, -1));
        EXPECT_EQ(same(r2c, 1, &to_columns, 1, &loop, in, y), same(plan_many_dft_r2c<F>, 1, &four, 3, in, nullptr, 1, 4, y, nullptr, 3, 1));
        EXPECT_EQ(
            same(c2r, 1, &to_columns, 1, &spectra, x, out), same(plan_many_dft_c2r<F>, 1, &four, 3, x, nullptr, 1, 3, out, nullptr, 3, 1));
        EXPECT_EQ(same(r2r, 1, &to_columns, 1, &loop, in, out, kinds),
            same(plan_many_r2r<F>, 1, &four, 3, in, nullptr, 1, 4, out, nullptr, 3, 1, kinds));
        same(split_dft, 1, &to_columns, 1, &loop, in, in + middle, out, out + middle);
        same(split_r2c, 1, &to_columns, 1, &loop, in, out, out + middle);
        same(split_c2r, 1, &to_columns, 1, &spectra, in, in + middle, out);
    };
    plan_shapes(arx_fft_dimension(), plan_guru_dft<F>, plan_guru_dft_r2c<F>, plan_guru_dft_c2r<F>, plan_guru_r2r<F>, plan_guru_split_dft<F>,
        plan_guru_split_dft_r2c<F>, plan_guru_split_dft_c2r<F>);
    plan_shapes(arx_fft_dimension64(), plan_guru64_dft<F>, plan_guru64_dft_r2c<F>, plan_guru64_dft_c2r<F>, plan_guru64_r2r<F>,
        plan_guru64_split_dft<F>, plan_guru64_split_dft_r2c<F>, plan_guru64_split_dft_c2r<F>);
}

TYPED_TEST(Entries, ExecutePlansOnOtherArrays)
{
    using F = TypeParam;
    Comparison<F> same;
    const auto [in, out, x, y] = std::tuple(+same.in, +same.out, same.x, same.y);
    constexpr int middle = Comparison<F>::middle;
    const arx_fft_dimension row = {12, 1, 1};
    typename F::Real reals[4 * middle];
    const auto numbers = reinterpret_cast<typename F::Complex*>(reals);
    const auto execute = [&](const auto& entry, auto plan, auto... arrays) {
        ASSERT_TRUE(plan) << entry.name;
        same(entry, plan, arrays...);
        destroy_plan<F>.call(false, plan);
    };
    execute(execute_dft<F>, plan_dft_1d<F>.call(false, 12, numbers, numbers + middle, 1, 0), x, y);
    execute(execute_dft_r2c<F>, plan_dft_r2c_1d<F>.call(false, 12, reals, numbers + middle, 0), in, y);
    execute(execute_dft_c2r<F>, plan_dft_c2r_1d<F>.call(false, 12, numbers, reals + 2 * middle, 0), x, out);
    execute(execute_r2r<F>, plan_r2r_1d<F>.call(false, 12, reals, reals + middle, ARX_FFT_REDFT11, 0), in, out);
    const auto part = [&](int i) { return reals + i * middle; };
    execute(execute_split_dft<F>, plan_guru_split_dft<F>.call(false, 1, &row, 0, nullptr, part(0), part(1), part(2), part(3), 0), in,
        in + middle, out, out + middle);
    execute(execute_split_dft_r2c<F>, plan_guru_split_dft_r2c<F>.call(false, 1, &row, 0, nullptr, part(0), part(2), part(3), 0), in, out,
        out + middle);
    execute(execute_split_dft_c2r<F>, plan_guru_split_dft_c2r<F>.call(false, 1, &row, 0, nullptr, part(0), part(1), part(2), 0), in,
        in + middle, out);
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
