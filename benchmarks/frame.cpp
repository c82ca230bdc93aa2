//     PROGRAM [CALL...] [options of Google Benchmark]    times calls, or the usual ones, and prints floating-point operations per second
//     PROGRAM --count CALL...                            has blocks.c count what each executes, and prints its steps
#include "benchmarks/frame.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

// Begins or ends what is counted: blocks.c watches for it.
extern "C" [[gnu::noipa]] void benchmark_mark() {}

namespace bench {

void refuse(const std::string& what)
{
    std::fprintf(stderr, "there is no %s; --benchmark_list_tests shows usual calls\n", what.c_str());
    std::exit(1);
}

namespace {

// The routine is the longest one with which the name begins; options follow it.
Call prepare(const std::string& name)
{
    const auto slash = name.find('/');
    if (slash == name.npos) refuse("size in " + name);
    Wish wish;
    for (auto before = slash; before < name.size(); before = name.find('x', before + 1)) wish.sizes.push_back(std::atoi(&name[before + 1]));
    for (auto end = slash; end != name.npos && end; end = name.rfind('_', end - 1)) {
        const auto found = routines.find(name.substr(0, end));
        if (found == routines.end()) continue;
        if (end < slash) wish.options = name.substr(end + 1, slash - end - 1);
        return found->second.prepare(wish);
    }
    refuse("routine for " + name);
}

// What only a first call does isn't counted.
void count(const std::string& name)
{
    const Call call = prepare(name);
    call.run();
    benchmark_mark();
    call.run();
    benchmark_mark();
    std::printf("%.1f\n", call.steps);
}

void time_calls(benchmark::State& state, const std::string& name)
{
    const Call call = prepare(name);
    for (auto _ : state) call.run();
    state.counters["FLOP"] = {call.flops, benchmark::Counter::kIsIterationInvariantRate};
}

}  // namespace
}  // namespace bench

int main(int argc, char** argv)
{
    using namespace bench;
    benchmark::Initialize(&argc, argv);
    std::vector<std::string> calls(argv + 1, argv + argc);
    if (!calls.empty() && calls[0] == "--count") return std::for_each(calls.begin() + 1, calls.end(), count), 0;
    if (calls.empty())
        for (const auto& [name, routine] : routines)
            for (const std::string& call : routine.usual) calls.push_back(name + call);
    for (const std::string& name : calls)
        benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) { time_calls(state, name); });
    benchmark::RunSpecifiedBenchmarks();
}
