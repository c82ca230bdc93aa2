#include "blas/runtime/memory.hpp"

#include <sys/syscall.h>
#include <sys/wait.h>

#include <atomic>
#include <cerrno>
#include <thread>

#include "tests/kit/kit.hpp"

using namespace blas;

namespace {
thread_local bool refuse = false;                     // make the system's mappings fail
thread_local std::size_t last_mapped, last_unmapped;  // lengths
constexpr std::size_t overhead = 136;                 // of a mapping: what a borrower doesn't get
}  // namespace

extern "C" void* mmap(void* address, size_t length, int protection, int flags, int file, off_t offset) noexcept
{
    last_mapped = length;
    if (!refuse) return reinterpret_cast<void*>(syscall(SYS_mmap, address, length, protection, flags, file, offset));
    errno = ENOMEM;
    return MAP_FAILED;
}
extern "C" int munmap(void* address, size_t length) noexcept
{
    last_unmapped = length;
    return int(syscall(SYS_munmap, address, length));
}

// A child has only the thread that forked, but chunks that others had are its own too. This comes first: the fewer are mapped, the
// faster a process forks.
TEST(Memory, GoesOnInAForkedChild)
{
    std::atomic<bool> done = false;
    std::atomic<void*> held = nullptr;
    std::vector<std::thread> threads;
    threads.emplace_back([&] {
        const WorkBlock block(1);
        held = block.as<void>();
        while (!done) std::this_thread::yield();
    });
    for (int id = 0; id < 4; ++id)
        threads.emplace_back([&] {
            while (!done) WorkBlock(1);
        });
    while (!held) std::this_thread::yield();
    int well = 0;
    for (int i = 0; i < 60; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(60);
            bool is_back = false;
            for (int k = 0; k < 8; ++k) is_back |= BlasMemoryAlloc(1) == held;
            _exit(is_back);
        }
        int status;
        waitpid(child, &status, 0);
        well += WIFEXITED(status) && WEXITSTATUS(status) == 1;
    }
    done = true;
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(well, 60);
}

TEST(Memory, LendsAThreadTheSameChunkAgain)
{
    void* const first = BlasMemoryAlloc(0);
    void* const second = BlasMemoryAlloc(chunk_bytes - overhead);
    EXPECT_NE(first, second);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(first) % 64, 0u);
    BlasMemoryFree(second);
    BlasMemoryFree(first);
    last_mapped = 0;
    EXPECT_EQ(WorkBlock(1000).as<void>(), first);
    EXPECT_EQ(last_mapped, 0u);
}

TEST(Memory, MapsWhatDoesNotFitInAChunkForOneRequest)
{
    const std::size_t size = chunk_bytes - overhead + 1;
    errno = 0;
    char* const block = static_cast<char*>(BlasMemoryAlloc(size));
    EXPECT_EQ(errno, 0);  // though emulators and containers don't let a program choose its memory node
    EXPECT_EQ(last_mapped, size + overhead);
    block[size - 1] = 1;
    BlasMemoryFree(block);
    EXPECT_EQ(last_unmapped, size + overhead);
}

TEST(Memory, ReportsWhatItCannotHave)
{
    std::vector<void*> blocks;  // the chunks that are mapped already
    refuse = true;
    const auto output = kit::capture([&] {
        while (void* const block = BlasMemoryAlloc(1)) blocks.push_back(block);
    });
    refuse = false;
    EXPECT_EQ(output.err, "BLAS : mmap failed!: Cannot allocate memory\nerror code=12 in AllocMmap\n");
    blocks.push_back(BlasMemoryAlloc(1));
    EXPECT_TRUE(blocks.back());
    for (void* block : blocks) BlasMemoryFree(block);

    for (const std::uint64_t size : {~0ull, ~0ull - 135, ~0ull - 136, ~0ull - 4096, 1ull << 60}) {
        const auto output = kit::capture([&] { EXPECT_FALSE(BlasMemoryAlloc(size)) << size; });
        EXPECT_NE(output.err.find("in BlasMemoryAllocWithSize\n"), std::string::npos) << size;
    }
    EXPECT_EQ(kit::capture([] { BlasMemoryFree(nullptr); }).err, "BlasMemoryFree Error invalid address\n");
}

TEST(Memory, Has512ChunksAndMapsWhatMoreIsNeeded)
{
    std::vector<void*> blocks(600);
    if (!kit::AddressRange(blocks.size() * chunk_bytes).start) GTEST_SKIP() << "the system gives a program too few addresses";
    for (void*& block : blocks) ASSERT_TRUE(block = BlasMemoryAlloc(1));
    refuse = true;
    EXPECT_EQ(kit::capture([] { EXPECT_FALSE(BlasMemoryAlloc(1)); }).out, "BlasMemoryAlloc memory fail!\n");
    refuse = false;
    BlasMemoryFree(blocks[300]);
    EXPECT_EQ(BlasMemoryAlloc(1), blocks[300]);
    static_cast<char*>(blocks.back())[chunk_bytes - overhead - 1] = 1;
    last_unmapped = 0;
    for (void* block : blocks) BlasMemoryFree(block);
    EXPECT_EQ(last_unmapped, chunk_bytes);
}

TEST(Memory, NeverLendsABlockTwice)
{
    constexpr std::size_t sizes[] = {64, 1 << 20, chunk_bytes - overhead, chunk_bytes};
    std::atomic<void*> handed_over = nullptr;  // some blocks are given back by another thread
    std::atomic<int> shared = 0;
    std::vector<std::thread> threads;
    for (int id = 0; id < 16; ++id)
        threads.emplace_back([&, id] {
            for (int round = 0; round < 50; ++round) {
                const std::size_t last = sizes[(id + round) % 4] / sizeof(int) - 1;
                WorkBlock held(64);
                int* const block = static_cast<int*>(BlasMemoryAlloc((last + 1) * sizeof(int)));
                block[0] = block[last] = *held.as<int>() = 1000 * id + round;
                std::this_thread::yield();
                for (const int value : {block[0], block[last], *held.as<int>()}) shared += value != 1000 * id + round;
                if (void* const other = handed_over.exchange(block)) BlasMemoryFree(other);
            }
        });
    for (auto& thread : threads) thread.join();
    BlasMemoryFree(handed_over);
    EXPECT_EQ(shared, 0);
}

// Threads may still compute while the program ends.
TEST(Memory, TakesNoChunkFromARunningCall)
{
    WorkBlock busy(64);
    unmap_idle_chunks();
    *busy.as<int>() = 1;
    EXPECT_TRUE(WorkBlock(64));
}
