// What the benchmark programs share: a list of routines, which Google Benchmark times and ./instructions counts.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace bench {

struct Work {
    double flops;  // floating-point operations of a call
    double steps;  // multiply-adds, elements or points: what instructions are related to
};

struct Routine {
    std::string name;
    std::vector<int> sizes;
    std::function<Work(double size)> work;
    std::function<std::function<void()>(int size)> prepare;  // makes the operands and returns the call
};

// A routine joins the list of its program by being defined.
struct Listed {
    explicit Listed(Routine routine);
};

}  // namespace bench
