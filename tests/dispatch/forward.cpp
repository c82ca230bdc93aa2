// The forwarding entries, all of them: with no library behind them, and with a stand-in that answers for every one.
#include <dlfcn.h>

#include <cerrno>
#include <thread>

#include "dispatch/registry.hpp"
#include "tests/dispatch/stand_in.hpp"
#include "tests/kit/kit.hpp"

namespace {

struct Entry {
    std::string name, kind, cache, message;
    int slot;

    template <class Function> Function* function() const { return reinterpret_cast<Function*>(dlsym(RTLD_DEFAULT, name.c_str())); }
    void*& cell() const { return static_cast<void**>(dlsym(RTLD_DEFAULT, cache.c_str()))[slot]; }
};

std::vector<Entry> read_table()
{
    constexpr struct {
        const char *text, *more;
        int slot;
    } words[] = {
#define FAMILY(cache, slots, row, column, message) {#cache, #message, -1},
#define AT(slot) {nullptr, nullptr, slot},
#define ENTRY(name, kind) {#name, #kind, -2},
#include "dispatch/entries.def"
    };
    std::vector<Entry> entries;
    Entry next;
    for (const auto& word : words) {
        if (word.slot >= 0) {
            next.slot = word.slot;
        } else if (word.slot == -1) {
            next.cache = word.text;
            next.message = word.more;
        } else {
            next.name = word.text;
            next.kind = word.more;
            entries.push_back(next);
            ++next.slot;
        }
    }
    return entries;
}

// Handles in the table of open libraries, for the time of a test.
class Libraries
{
public:
    ~Libraries() { clear(); }
    void clear() { std::memset(g_dlHandleInfoList, 0, sizeof g_dlHandleInfoList); }
    void everywhere(void* library)
    {
        for (auto& row : g_dlHandleInfoList) std::fill_n(row, 6, library);
    }
};

void* stand_in() { return dlopen(kit::beside("libstand_in.so").c_str(), RTLD_LAZY); }

Arrival call(const Entry& entry)
{
    const auto r = [](double x) { return Pair{x, -x}; };
    return entry.function<Arrival(PARAMETERS)>()(1, 2, 3, 4, 5, 6, 7, 8, r(1), r(2), r(3), r(4), r(5), r(6), r(7), r(8), 9, r(9));
}

bool fails_as(const Entry& entry, const std::string& kind)
{
    if (kind == "I") return entry.function<long()>()() == -1;
    if (kind == "P") return entry.function<void*()>()() == nullptr;
    if (kind == "F") return entry.function<float()>()() == -1;
    if (kind == "D") return entry.function<double()>()() == -1;
    if (kind == "C") return entry.function<__complex__ float()>()() == -1;
    if (kind == "Z") return entry.function<__complex__ double()>()() == -1;
    if (kind == "ZERO") return entry.function<__complex__ float()>()() == 0 && entry.function<__complex__ double()>()() == 0;
    if (kind == "ONE") return entry.function<int()>()() == 1;
    if (kind == "SEVEN") return entry.function<int()>()() == -7;
    entry.function<void()>()();
    return kind == "V" || kind == "V1";
}

}  // namespace

TEST(Forward, without_a_library_every_call_says_so_and_returns_the_failure_value)
{
    std::string expected, wrong;
    const auto output = kit::capture([&] {
        for (const auto& entry : read_table()) {
            errno = 1234;
            if (!fails_as(entry, entry.kind) || errno != 1234 || entry.cell()) wrong += entry.name + " ";
            const bool first = entry.message == "first" || entry.kind == "V1";
            const std::string line =
                first ? "Error getting symbol: " + entry.name + "\n" : "Error! getting symbol: " + entry.name + " failed!\n";
            expected += entry.kind == "ZERO" ? line + line : line;  // called in both precisions
        }
    });
    EXPECT_EQ(wrong, "");
    EXPECT_EQ(output.err, expected);
}

// Results that are easy to get wrong: the table can't vouch for itself.
TEST(Forward, failure_values_of_single_entries)
{
    const struct {
        const char *name, *kind;
    } cases[] = {{"VesMatrixCreate", "SEVEN"}, {"VesVectorDenseGetValues", "P"}, {"dlaisnan_", "ONE"}, {"slaisnan_", "I"},
        {"ArxVerbose", "ONE"}, {"cblas_izamax", "I"}, {"cblas_sgemm_pack_get_size", "P"}, {"LAPACKE_clange", "F"}, {"LAPACKE_zlange", "D"},
        {"zladiv_", "ZERO"}, {"zdotc_", "Z"}, {"cblas_cdotu", "C"}, {"arx_fft_plan_dft_1d", "P"}, {"arx_ffth_mpi_local_size_2d", "I"}};
    for (const auto& [name, kind] : cases) {
        bool right = false;
        kit::capture([&] { right = fails_as({name, kind, "", "", 0}, kind); });
        EXPECT_TRUE(right) << name;
    }
    const auto message = [](const char* name) { return kit::capture([&] { fails_as({name, "V", "", "", 0}, "V"); }).err; };
    EXPECT_EQ(message("conv1d_fp32"), "Error getting symbol: conv1d_fp32\n");
    EXPECT_EQ(message("conv1d_fp16"), "Error! getting symbol: conv1d_fp16 failed!\n");
}

TEST(Forward, a_loader_error_of_the_program_stays_its_own)
{
    const auto entry = Entry{"conv1d_fp32", "V", "", "", 0}.function<void()>();
    dlopen("libnowhere.so", RTLD_NOW);
    EXPECT_EQ(kit::capture(entry).err, "Error getting symbol: conv1d_fp32\n");
    const char* const error = dlerror();
    EXPECT_TRUE(error && std::strstr(error, "libnowhere.so"));
}

TEST(Forward, each_family_asks_its_own_library)
{
    const struct {
        const char *name, *cache;
        int slot, row, column;
    } cases[] = {{"VesSolverSetThreshold", "g_vesPointers", 17, 11, 0}, {"sdot_", "g_f77blasPointers", 5, 8, 0},
        {"lsame_", "g_f77indepPointers", 0, 8, 0}, {"cblas_cgemm_compute", "g_vblasPointers", 226, 8, 0},
        {"arx_fft_mpi_init", "g_arxDFftMpiPointers", 0, 6, 1}, {"arx_fftf_mpi_init", "g_arxDFftfMpiPointers", 0, 6, 3},
        {"arx_ffth_mpi_init", "g_arxDFfthMpiPointers", 0, 6, 5}, {"arx_fft_plan_dft_1d", "g_arxFftPointers", 2, 6, 0},
        {"arx_fftf_plan_dft_1d", "g_arxFftfPointers", 2, 6, 2}, {"arx_ffth_plan_dft_1d", "g_arxFfthPointers", 2, 6, 4},
        {"VFFTGetVersion", "function", 0, 6, 4}, {"VIPL_Csval", "g_viplPointers", 1, 7, 1}, {"dgetrf_", "g_vlapackPointers", 245, 2, 2},
        {"LAPACKE_zupmtr", "g_lapackePointers", 1010, 2, 2}, {"pdsyev_", "g_scalapackPointers", 29, 2, 3},
        {"Xerbla", "g_vservicePointers", 29, 4, 0}, {"ArxDssSpdInitDI", "g_vsolverDssPointers", 0, 3, 0},
        {"VSOLVERGetVersion", "g_vscasolverPointers", 0, 3, 0}, {"VSCASOLVERGetVersion", "g_vsolverPointers", 0, 3, 1},
        {"arx_sparse_dcsradd", "g_vspblasPointers", 65, 1, 0}, {"arx_init_filter", "g_vcvPointers", 0, 5, 0},
        {"conv1d_fp32", "g_vconvPointers", 0, 5, 0}, {"csyr_", "g_lapackcPointers", 0, 2, 2},
        {"LAPACKE_cgb_trans", "g_lapackutilsPointers", 0, 2, 2}, {"clalsa_", "g_lapackefPointers", 0, 2, 2},
        {"blacs_abort_", "g_vblacsPointers", 0, 2, 3}, {"BI_Arecv", "g_blacsPointers", 0, 2, 3},
        {"Cblacs_pinfo", "g_pbblacsPointers", 0, 2, 3}, {"bdlaapp_", "g_scalapackfPointers", 0, 2, 3},
        {"pb_topget_", "g_vscalapackPointers", 0, 2, 3}, {"ArxIssCgInitSI", "g_vsolverIssPointers", 0, 3, 0},
        {"ArxScadssSpdInitSI", "g_vscasolverDssPointers", 0, 3, 1}, {"ArxScaissCgInitStripesSI", "g_vscasolverIssPointers", 0, 3, 1},
        {"arx_vsl_runif", "g_vvslPointers", 0, 10, 0}};
    Libraries libraries;
    for (const auto& [name, cache, slot, row, column] : cases) {
        libraries.clear();
        g_dlHandleInfoList[row][column] = stand_in();
        const Entry entry = {name, "", cache, "", slot};
        EXPECT_STREQ(call(entry).routine, name);
        EXPECT_EQ(entry.cell(), dlsym(stand_in(), name)) << name;
    }
}

TEST(Forward, every_call_reaches_the_routine_of_its_name_with_all_arguments)
{
    const auto entries = read_table();
    const auto call_all = [&] {
        for (const auto& entry : entries) {
            const Arrival arrival = call(entry);
            EXPECT_EQ(arrival.routine, entry.name);
            EXPECT_TRUE(arrival.integers == 285 && arrival.reals[0] == 285 && arrival.reals[1] == -285) << entry.name;
        }
    };
    Libraries libraries;
    libraries.everywhere(stand_in());
    {
        const std::jthread one(call_all), other(call_all);
    }
    libraries.clear();  // from now on nothing can be looked up
    call_all();
    for (const auto& entry : entries) EXPECT_EQ(entry.cell(), dlsym(stand_in(), entry.name.c_str())) << entry.name;
    EXPECT_EQ(entries.size(), 7791u);
}

// A library that is itself linked with the entry library shows the entries too: none of them must find itself.
TEST(Forward, a_library_that_lacks_the_routine)
{
    Libraries libraries;
    const Entry entry = {"BlasGetNumThreads_", "V", "g_f77blasPointers", "", 3};
    entry.cell() = nullptr;
    const struct {
        const char *library, *message;
    } cases[] = {{"libm.so.6", "libm.so.6: undefined symbol: BlasGetNumThreads_\n"},
        {"libarx_rt.so.1", "Error getting symbol: BlasGetNumThreads_\n"}};
    for (const auto& [library, message] : cases) {
        libraries.everywhere(dlopen(library, RTLD_NOW));
        EXPECT_TRUE(kit::capture(entry.function<void()>()).err.ends_with(message)) << library;
    }
}
