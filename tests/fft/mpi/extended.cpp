// What the extended distributed transforms compute: between any boxes, in any order of the axes, with every way to exchange.
#include <gtest/gtest.h>
#include <omp.h>

#include <algorithm>
#include <array>
#include <cfenv>
#include <string>
#include <vector>

#include "fft/mpi/ext_config.hpp"
#include "tests/fft/mpi/distributed.hpp"
#include "tests/fft/transforms.hpp"
#include "tests/kit/kit.hpp"

using namespace VFFT;
using Plan = VFFT_EXPORT(mpi_ext_plan);

namespace {

constexpr double tolerance = by_precision(1e-14, 2e-6, 1e-2);

// Between reals each axis has a transform of its own. There and back, the last two count twice.
constexpr int kinds_there[] = {ARX_FFT_DHT, ARX_FFT_REDFT10, ARX_FFT_RODFT10};
constexpr int kinds_back[] = {ARX_FFT_DHT, ARX_FFT_REDFT01, ARX_FFT_RODFT01};

using Triple = std::array<int, 3>;  // a number for each axis

// An array whose element (i, j, k) is a[0][i] * a[1][j] * a[2][k]. Its spectrum is the product of their transforms.
using Product = std::array<fft::Values, 3>;

Product some_numbers(Kind kind, const Triple& n)
{
    Product a;
    for (int d = 0; d < 3; ++d)
        for (int j = 0; j < n[d]; ++j) a[d].push_back(fft::Value((d + 2) * j % 13 - 3.5, kind == Kind::c2c ? j : 0) / 16.0);
    return a;
}

Product transform(Kind kind, const Product& a)
{
    Product spectrum;
    for (int d = 0; d < 3; ++d) spectrum[d] = kind == Kind::r2r ? fft::real_transform(a[d], kinds_there[d]) : fft::dft(a[d], -1);
    return spectrum;
}

// The part of an array that a process has, the last indices included.
struct Box {
    Triple lo, hi;
    const int* order;  // of the axes in memory

    // Its numbers: complex ones as their real and imaginary parts.
    std::vector<Real> take(const Product& a, bool is_complex) const
    {
        if (lo == nowhere) return {};
        const auto [inner, middle, outer] = order ? Triple{order[0], order[1], order[2]} : Triple{0, 1, 2};
        std::vector<Real> numbers;
        Triple i;
        for (i[outer] = lo[outer]; i[outer] <= hi[outer]; ++i[outer])
            for (i[middle] = lo[middle]; i[middle] <= hi[middle]; ++i[middle])
                for (i[inner] = lo[inner]; i[inner] <= hi[inner]; ++i[inner]) {
                    const fft::Value number = a[0][i[0]] * a[1][i[1]] * a[2][i[2]];
                    numbers.push_back(Real(number.real()));
                    if (is_complex) numbers.push_back(Real(number.imag()));
                }
        return numbers;
    }

    static constexpr Triple nowhere = {-1, -1, -1};  // both ends of the box of a process without data
};

// A transform from one division of the data to another, and its way back.
struct Transform {
    Kind kind;
    Triple n;
    Decomposition type;  // while they are transformed
    Box in, out;
    bool in_boxes = false;  // of the program's own

    Plan plan(bool back) const;
    void execute(Plan plan, bool back, const Real* from, Real* to, bool normalize) const;
};

Plan Transform::plan(bool back) const
{
    const Box &from = back ? out : in, &to = back ? in : out;
    const int* const kind_of_axis = back ? kinds_back : kinds_there;
    int kinds[3];  // in the order of the input's axes
    for (int place = 0; place < 3; ++place) kinds[place] = kind_of_axis[from.order ? from.order[place] : place];

    const FftMpiExtOptions options = {.reserved = 0, .decompose_type = type};
    const auto plan_shape = [&](auto planner, auto... more) {
        return planner(n[0], n[1], n[2], from.order, to.order, more..., everyone, options);
    };
    const auto plan_boxes = [&](auto planner, auto... more) {
        constexpr int unused = -1;
        return planner(
            unused, from.lo.data(), from.hi.data(), from.order, to.lo.data(), to.hi.data(), to.order, more..., everyone, options);
    };
    if (in_boxes) {
        if (kind == Kind::c2c) return plan_boxes(MPI(plan_create));
        if (kind == Kind::r2r) return plan_boxes(MPI(plan_create_r2r), kinds);
        return plan_boxes(back ? MPI(plan_create_c2r) : MPI(plan_create_r2c));
    }
    if (kind == Kind::c2c) return plan_shape(MPI(plan_dft_3d_ext));
    if (kind == Kind::r2r) return plan_shape(MPI(plan_r2r_3d_ext), kinds[0], kinds[1], kinds[2]);
    return plan_shape(back ? MPI(plan_dft_c2r_3d_ext) : MPI(plan_dft_r2c_3d_ext));
}

// Most transforms have two names: in place they are called by the general one.
void Transform::execute(Plan plan, bool back, const Real* from, Real* to, bool normalize) const
{
    const bool in_place = from == to;
    if (kind == Kind::r2r) MPI(execute_r2r_ext)(plan, from, to, normalize);
    else if (kind == Kind::c2c && in_place) MPI(execute_dft_ext)(plan, from, to, normalize, back ? 1 : -1);
    else if (kind == Kind::c2c) (back ? MPI(backward_c2c) : MPI(forward_c2c))(plan, from, to, normalize);
    else if (in_place) (back ? MPI(execute_dft_c2r_ext) : MPI(execute_dft_r2c_ext))(plan, from, to, normalize);
    else (back ? MPI(backward_c2r) : MPI(forward_r2c))(plan, from, to, normalize);
}

// What this process has of an array before and after a transform.
struct Example {
    std::vector<Real> signal, spectrum;
};
Example take_example(const Transform& t)
{
    const Product numbers = some_numbers(t.kind, t.n);
    return {t.in.take(numbers, t.kind == Kind::c2c), t.out.take(transform(t.kind, numbers), t.kind != Kind::r2r)};
}

// The arrays of a process without data are null.
Real* start(const kit::Guarded<Real>& array) { return array.size() > 0 ? array.data() : nullptr; }

// There and back: from array to array, which leaves the input as it is, and then in place. One of the two ways divides by the number of
// elements. In place it is the other one, and between pencils another one than between slabs: so every function does both.
void check(const Transform& t)
{
    SCOPED_TRACE(testing::Message() << "kind " << int(t.kind) << ", " << t.n[0] << " x " << t.n[1] << " x " << t.n[2]
                                    << (t.type == slabs ? ", slabs" : ", pencils") << (t.in_boxes ? ", own boxes" : ""));
    std::feclearexcept(FE_ALL_EXCEPT);
    const Plan there = t.plan(false), back = t.plan(true);
    EXPECT_FALSE(std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT));
    ASSERT_TRUE(there && back);

    const auto [signal, spectrum] = take_example(t);
    const double elements = t.n[0] * t.n[1] * t.n[2], gain = t.kind == Kind::r2r ? 4 : 1;
    const kit::Guarded<Real> first(signal.size(), Real(NAN)), second(spectrum.size(), Real(NAN)), third(signal.size(), Real(NAN));
    const kit::Guarded<Real> only(std::max(signal.size(), spectrum.size()), Real(NAN));
    for (const bool in_place : {false, true}) {
        Real* const in = start(in_place ? only : first);
        Real* const middle = start(in_place ? only : second);
        Real* const out = start(in_place ? only : third);
        const bool divide_there = t.type == slabs ? in_place : !in_place;
        const double scale = in_place ? 2 : 1;  // so that numbers left from the first time are wrong
        for (std::size_t i = 0; i < signal.size(); ++i) in[i] = Real(scale * double(signal[i]));
        t.execute(there, false, in, middle, divide_there);
        EXPECT_LE(error(middle, spectrum, scale / (divide_there ? elements : 1)), tolerance) << "there, in place: " << in_place;
        if (!in_place) { EXPECT_EQ(error(in, signal), 0); }
        t.execute(back, true, middle, out, !divide_there);
        EXPECT_LE(error(out, signal, scale * gain), tolerance) << "back, in place: " << in_place;
    }
    EXPECT_TRUE(first.intact() && second.intact() && third.intact() && only.intact());
    for (const Plan plan : {there, back}) VFFT_EXPORT(destroy_plan_ext)(plan);
}

// Between the boxes that the library gives each process.
Transform between_shares(Kind kind, const Triple& n, Decomposition type, const int* in_order = nullptr, const int* out_order = nullptr)
{
    const auto find_share = [&](const Triple& n, const int* order) {
        const i64 size[] = {n[0], n[1], n[2]};
        i64 lo[3], hi[3];
        MPI(local_size_transposed_ext)(3, size, everyone, type, order, lo, hi);
        return Box{{int(lo[0]), int(lo[1]), int(lo[2])}, {int(hi[0]), int(hi[1]), int(hi[2])}, order};
    };
    const Triple stored = {kind == Kind::r2c ? n[0] / 2 + 1 : n[0], n[1], n[2]};
    return {.kind = kind, .n = n, .type = type, .in = find_share(n, in_order), .out = find_share(stored, out_order)};
}

// From boxes that overlap and make no regular grid, on the first four processes, to those of one on the last four.
Transform between_boxes(Kind kind, Decomposition type, const int* in_order, const int* out_order)
{
    const Box boxes[] = {
        {{0, 0, 1}, {6, 2, 4}, in_order},
        {{0, 2, 1}, {2, 5, 4}, in_order},
        {{3, 2, 1}, {6, 5, 4}, in_order},
        {{0, 0, 0}, {6, 5, 0}, in_order},
    };
    const Triple n = {7, 6, 5}, stored = {kind == Kind::r2c ? 4 : 7, 6, 5}, grid = type == slabs ? Triple{1, 4, 1} : Triple{2, 2, 1};
    Triple lo[4], hi[4];
    MPI(split_world)(stored.data(), grid.data(), lo[0].data(), hi[0].data());
    const Box no_input = {Box::nowhere, Box::nowhere, in_order}, no_output = {Box::nowhere, Box::nowhere, out_order};
    const int place = me() - (processes() - 4);  // among the last four
    return {
        .kind = kind,
        .n = n,
        .type = type,
        .in = me() < 4 ? boxes[me()] : no_input,
        .out = place >= 0 ? Box{lo[place], hi[place], out_order} : no_output,
        .in_boxes = true,
    };
}
void check_boxes(Kind kind, const int* in_order, const int* out_order)
{
    for (const Decomposition type : {slabs, pencils}) check(between_boxes(kind, type, in_order, out_order));
}

// How many numbers this process sends to others on the way there and back.
long count_sent(const Transform& t)
{
    std::vector<Real> signal(1024), spectrum(1024);
    const Plan there = t.plan(false), back = t.plan(true);
    shims.sent = 0;
    t.execute(there, false, signal.data(), spectrum.data(), false);
    t.execute(back, true, spectrum.data(), signal.data(), false);
    for (const Plan plan : {there, back}) VFFT_EXPORT(destroy_plan_ext)(plan);
    return shims.sent;
}

}  // namespace

TEST(Transforms, ComeBackFromEveryOrder)
{
    constexpr int lines_first[3] = {0, 2, 1};
    const std::pair<const int*, const int*> orders[] = {
        {nullptr, nullptr}, {nullptr, rotated}, {rotated, nullptr}, {reversed, lines_first}};
    for (const Decomposition type : {slabs, pencils})
        for (const auto& [in, out] : orders) {
            check(between_shares(Kind::c2c, {8, 6, 10}, type, in, out));
            check(between_shares(Kind::c2c, {1, 1, 3}, type, in, out));
            check(between_shares(Kind::r2c, {9, 6, 5}, type, in, out));
            check(between_shares(Kind::r2r, {9, 6, 5}, type, in, out));
        }
}

TEST(Transforms, TakeAnyBoxes)
{
    if (processes() < 4) return;
    check_boxes(Kind::c2c, nullptr, nullptr);
    for (const Kind kind : {Kind::c2c, Kind::r2c, Kind::r2r}) check_boxes(kind, rotated, reversed);
}

TEST(Transforms, RunOnSeveralThreads)
{
    on_two_threads([] { check(between_shares(Kind::c2c, {8, 6, 10}, pencils, nullptr, rotated)); });
}

TEST(Exchanges, AllDeliverTheSame)
{
    const int usual = omp_get_max_threads();
    const struct {
        std::string algorithms;  // each is one digit
        const char* tiles;
        int threads;
    } rows[] = {{"12345678", "100", usual}, {"123", "3", 1}, {"123", "1", usual}};  // only the first three cut the data into tiles
    for (const auto& [algorithms, tiles, threads] : rows) {
        omp_set_num_threads(threads);
        for (const char digit : algorithms) {
            const std::string algorithm(1, digit);
            SCOPED_TRACE("algorithm " + algorithm + ", tiles " + tiles);
            Environment environment;
            for (const char* const exchange : {"PRE", "MID", "POST"})
                environment.set(std::string("DARODIV_") + exchange + "_A2A_ALGO", algorithm);
            environment.set("DARODIV_TILE_COUNT", tiles);
            check(between_shares(Kind::c2c, {8, 14, 15}, slabs));
            check(between_shares(Kind::c2c, {8, 12, 9}, pencils));
            check(between_shares(Kind::r2c, {10, 8, 6}, pencils, reversed, nullptr));
            check(between_shares(Kind::r2r, {8, 12, 9}, pencils, nullptr, rotated));
            if (processes() >= 4) check_boxes(Kind::c2c, rotated, rotated);
        }
    }
    omp_set_num_threads(usual);
}

// A spectrum in the order 2, 0, 1 stays where its last lines were transformed, and the way back begins there.
TEST(Exchanges, AreFewestWhenTheSpectrumStaysWhereItWasComputed)
{
    if (processes() != 4) return;
    constexpr long own = 8 * 8 * 8 / 4;
    for (const Decomposition type : {slabs, pencils}) {
        // There and back each number takes part in 2 exchanges between slabs, which send 3 of 4, or in 4 between pencils, which send half.
        const long reals = type == slabs ? 2 * own * 3 / 4 : 4 * own / 2;
        EXPECT_EQ(count_sent(between_shares(Kind::r2r, {8, 8, 8}, type, nullptr, rotated)), reals) << type;
        EXPECT_EQ(count_sent(between_shares(Kind::c2c, {8, 8, 8}, type, nullptr, rotated)), 2 * reals) << type;
        EXPECT_EQ(count_sent(between_shares(Kind::r2c, {14, 8, 8}, type, nullptr, rotated)), 2 * reals) << type;
    }
}

// A launcher may give the variables of a shell to some processes only.
TEST(Settings, AreThoseOfTheFirstProcess)
{
    if (processes() != 4) return;
    const std::pair<const char*, const char*> variables[] = {{"DARODIV_PROC_GRID", "1,1,4"}, {"DARODIV_DECOMPOSE_TYPE", "0"},
        {"DARODIV_MID_A2A_ALGO", "1"}, {"DARODIV_PRE_A2A_ALGO", "2"}, {"DARODIV_POST_A2A_ALGO", "3"}, {"DARODIV_TILE_COUNT", "2"}};
    for (const auto& [name, value] : variables)
        for (const int process : {0, 3}) {
            SCOPED_TRACE(testing::Message() << name << " on process " << process);
            Environment environment;
            environment.set("DARODIV_MID_A2A_ALGO", "2");
            if (me() == process) environment.set(name, value);
            check_boxes(Kind::c2c, nullptr, nullptr);
        }
}

// Where each process finds its box by itself, all have to divide the array alike.
TEST(Settings, DivideAnArrayAlikeOrGiveNoPlan)
{
    if (processes() != 4) return;
    for (const int process : {0, 3}) {
        Environment environment;
        if (me() == process) environment.set("DARODIV_PROC_GRID", "1,1,4");
        Plan plan;
        const kit::Output output = kit::capture([&] { plan = MPI(plan_dft_3d_ext)(8, 8, 8, nullptr, nullptr, everyone, {0, pencils}); });
        EXPECT_FALSE(plan);
        EXPECT_EQ(output.err, me() == 0 ? "Error: DARODIV_PROC_GRID must be the same on all processes\n" : "");
    }
    Environment environment;
    environment.set("DARODIV_PROC_GRID", "1,4,1");
    check(between_shares(Kind::c2c, {8, 6, 10}, pencils, nullptr, rotated));
}
