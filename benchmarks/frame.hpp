// What the benchmark programs share: a list of routines, whose calls Google Benchmark times and counting.py counts. The name of a call
// says its routine, options and sizes, as in dgemm_tn/6x7x65 or zdft_rows/64x100.
#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace bench {

// What a name says beside the routine. Every routine knows what it takes where nothing is said.
struct Wish {
    std::string options;
    std::vector<int> sizes;

    int size(std::size_t i, int otherwise) const { return i < sizes.size() ? sizes[i] : otherwise; }
};

// Ends the program: a name asks for what there isn't.
[[noreturn]] void refuse(const std::string& what);

struct Call {
    double flops;  // floating-point operations
    double steps;  // multiply-adds, elements or points: what instructions are related to
    std::function<void()> run;
};

struct Routine {
    std::vector<std::string> usual;  // calls that are timed if none is asked for, as in "/100" or "_tn/100"
    std::function<Call(const Wish&)> prepare;
};
inline std::map<std::string, Routine> routines;

// A routine joins the list of its program by being defined.
struct Listed {
    Listed(const std::string& name, const std::vector<std::string>& usual, const std::function<Call(const Wish&)>& prepare)
    {
        routines[name] = {usual, prepare};
    }
};

}  // namespace bench
