//     PROGRAM [options of Google Benchmark]      times every routine and prints floating-point operations per second
//     PROGRAM --calls=COUNT ROUTINE/SIZE         calls one of them COUNT times, prints the steps of a call and does nothing else
#include "benchmarks/frame.hpp"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace bench {
namespace {

std::vector<Routine>& routines()
{
    static std::vector<Routine> list;
    return list;
}

std::string case_name(const Routine& routine, int size) { return routine.name + "/" + std::to_string(size); }

void time_calls(benchmark::State& state, const Routine& routine, int size)
{
    const auto call = routine.prepare(size);
    for (auto _ : state) call();
    state.counters["FLOP"] = {routine.work(size).flops, benchmark::Counter::kIsIterationInvariantRate};
}

int call_only(const std::string& name, int count)
{
    for (const Routine& routine : routines())
        for (const int size : routine.sizes) {
            if (case_name(routine, size) != name) continue;
            const auto call = routine.prepare(size);
            for (int i = 0; i < count; ++i) call();
            std::printf("%.0f\n", routine.work(size).steps);
            return 0;
        }
    std::fprintf(stderr, "no routine and size called %s\n", name.c_str());
    return 1;
}

}  // namespace

Listed::Listed(Routine routine) { routines().push_back(std::move(routine)); }

}  // namespace bench

int main(int argc, char** argv)
{
    using namespace bench;
    if (argc == 3 && !std::strncmp(argv[1], "--calls=", 8)) return call_only(argv[2], std::atoi(argv[1] + 8));
    for (const Routine& routine : routines())
        for (const int size : routine.sizes)
            benchmark::RegisterBenchmark(
                case_name(routine, size).c_str(), [&routine, size](benchmark::State& state) { time_calls(state, routine, size); });
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    benchmark::RunSpecifiedBenchmarks();
}
