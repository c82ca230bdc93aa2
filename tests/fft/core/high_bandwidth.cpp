// High-bandwidth memory in single and half precision. No test machine has any, so the functions of memkind are played by this
// program, which hands out memory full of rubbish, or says that there is none.
#include <memkind.h>

#include <atomic>
#include <thread>

#include "tests/fft/transforms.hpp"

namespace {
std::atomic<int> taken, returned;

bool is_missing() { return std::getenv("NO_HIGH_BANDWIDTH"); }
}  // namespace

#pragma GCC visibility push(default)  // the libraries have to find them

int memkind_check_available(memkind_t) { return is_missing() ? MEMKIND_ERROR_UNAVAILABLE : 0; }

int memkind_posix_memalign(memkind_t, void** block, size_t alignment, size_t bytes)
{
    ++taken;
    const int error = posix_memalign(block, alignment, bytes);
    if (!error) std::memset(*block, 0x7e, bytes);
    return error;
}

void memkind_free(memkind_t, void* block)
{
    ++returned;
    free(block);
}

#pragma GCC visibility pop

template <class A> void transform(bool from_memkind)
{
    const int n = 1001, before = taken;
    std::vector<typename A::Real> x(n), y(n);
    const unsigned kind = ARX_FFT_REDFT10;
    const auto plan = A::plan_many_r2r(1, &n, 1, x.data(), nullptr, 1, 0, y.data(), nullptr, 1, 0, &kind, ARX_FFT_MEASURE);
    std::fill(x.begin(), x.end(), 1);
    A::execute(plan);
    A::destroy_plan(plan);
    EXPECT_EQ(taken > before, from_memkind && !is_missing());
    EXPECT_NEAR(y[0], 2 * n, 2 * n * A::accuracy);
    for (int k = 1; k < n; ++k) ASSERT_NEAR(y[k], 0, 2 * n * A::accuracy) << k;
}

TEST(HighBandwidthMemory, ServesSingleAndHalfPrecision)
{
    std::thread user([] {  // which keeps some of it until it ends
        transform<fft::Single>(true);
        transform<fft::Half>(true);
        transform<fft::Double>(false);
    });
    user.join();
    EXPECT_EQ(taken, returned);
}

TEST(HighBandwidthMemory, MayBeMissing)
{
    const kit::Output other =
        kit::run(kit::beside("fft.high_bandwidth"), {"--gtest_filter=*Serves*"}, {"NO_HIGH_BANDWIDTH=1", "ARX_FFT_NOT_USE_HBM=1"});
    EXPECT_EQ(other.status, 0) << other.out;
    const std::string note = "'ARX_FFT_NOT_USE_HBM' has been deprecated, please use 'ARX_FFT_USE_HBM' instead.\n";
    EXPECT_EQ(other.out.substr(0, 2 * note.size()), note + note);  // from two libraries
}
