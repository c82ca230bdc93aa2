// Calls of the library's routines by name, as C programs and as Fortran programs make them.
#pragma once
#include <dlfcn.h>

#include <array>
#include <cfenv>
#include <stdexcept>
#include <thread>
#include <tuple>
#include <type_traits>

#include "include/vblas.h"
#include "tests/blas/far_apart.hpp"

namespace calls {

enum class Language { C, Fortran };
inline std::ostream& operator<<(std::ostream& out, Language language) { return out << (language == Language::C ? "C" : "Fortran"); }

// A program that calls routines for matrices, and how it stores them: column by column or row by row.
struct Caller {
    Language language;
    bool by_rows;

    friend std::ostream& operator<<(std::ostream& out, const Caller& caller)
    {
        return out << caller.language << (caller.by_rows ? " by rows" : " by columns");
    }
};
constexpr Caller c_by_columns{Language::C, false}, c_by_rows{Language::C, true}, fortran{Language::Fortran, false};
constexpr Caller callers[] = {c_by_columns, c_by_rows, fortran};

// Numbers of 16 bits: made from floats that they can hold, and read as floats.
struct Bf16 {
    std::uint16_t bits = 0;

    Bf16() = default;
    Bf16(float x) : bits(__builtin_bit_cast(std::uint32_t, x) >> 16) {}
    operator float() const { return __builtin_bit_cast(float, std::uint32_t(bits) << 16); }
};
template <class R> struct Pair {
    R re = 0, im = 0;

    Pair() = default;
    Pair(std::complex<float> x) : re(x.real()), im(x.imag()) {}
    friend bool operator==(Pair x, Pair y) { return x.re == y.re && x.im == y.im; }
};

template <class T> constexpr char letter = 's';  // of a type, in names
template <> inline constexpr char letter<double> = 'd';
template <> inline constexpr char letter<std::complex<float>> = 'c';
template <> inline constexpr char letter<std::complex<double>> = 'z';

template <class T> constexpr bool is_complex = false;
template <class R> constexpr bool is_complex<std::complex<R>> = true;
template <class R> constexpr bool is_complex<Pair<R>> = true;

template <class T> using Real = decltype(std::abs(T()));
template <class T> T conj(T a)
{
    if constexpr (is_complex<T>) return std::conj(a);
    else return a;
}
template <class T> T scalar(int re, int im)
{
    if constexpr (is_complex<T>) return T(re, im);
    else return re;
}

// An option of a matrix: a code in C programs, a letter in Fortran programs.
struct Option {
    char letter;
    int code;
};
inline Option transposition(char letter)
{
    if (letter == 'N') return {letter, CblasNoTrans};
    if (letter == 'T') return {letter, CblasTrans};
    if (letter == 'C') return {letter, CblasConjTrans};
    return {letter, CblasConjNoTrans};
}
inline Option triangle(char letter) { return {letter, letter == 'U' ? CblasUpper : CblasLower}; }
inline Option diagonal(char letter) { return {letter, letter == 'N' ? CblasNonUnit : CblasUnit}; }
inline Option side(char letter) { return {letter, letter == 'L' ? CblasLeft : CblasRight}; }

// ---- Calls ----

// What C programs pass for an argument: the address of a complex number.
inline int c_argument(const Option& option) { return option.code; }
inline __bf16 c_argument(const Bf16& number) { return __builtin_bit_cast(__bf16, number); }
template <class T> T* c_argument(const kit::Guarded<T>& array) { return array; }
template <class T> auto c_argument(const T& argument)
{
    if constexpr (is_complex<T>) return &argument;
    else return argument;
}

// Fortran programs pass the address of everything.
inline Argument fortran_argument(const Option& option) { return {&option.letter}; }
template <class T> Argument fortran_argument(T* const& pointer) { return {pointer}; }
template <class T> Argument fortran_argument(const T& value) { return {&value, std::is_same_v<T, int>}; }
template <class T> Argument fortran_argument(const kit::Guarded<T>& array)
{
    const long bytes = array.size() * sizeof(T);
    return {.address = array.data(), .array_bytes = bytes, .element_bytes = sizeof(T), .alignment = alignof(T)};
}

inline void* find_entry(const std::string& name)
{
    void* const entry = dlsym(RTLD_DEFAULT, name.c_str());
    if (!entry) throw std::runtime_error("no " + name);
    return entry;
}

template <class Result = void, class... T> Result call_from_c(const std::string& name, const T&... arguments)
{
    const auto entry = reinterpret_cast<Result (*)(decltype(c_argument(arguments))...)>(find_entry("cblas_" + name));
    return entry(c_argument(arguments)...);
}

// Fortran programs have their arrays far apart here.
template <class Result = void, class... T> Result call_from_fortran(const std::string& name, const T&... arguments)
{
    void* const entry = find_entry(name + "_");
    std::array addresses{fortran_argument(arguments)...};
    const FarApart far(addresses);
    return std::apply(
        [=](const auto&... argument) { return reinterpret_cast<Result (*)(decltype(argument.address)...)>(entry)(argument.address...); },
        addresses);
}

template <class Result = void, class... T> Result call(Language language, const std::string& name, const T&... arguments)
{
    if (language == Language::C) return call_from_c<Result>(name, arguments...);
    return call_from_fortran<Result>(name, arguments...);
}

// An argument as a list, or a list of them as it is.
template <class T> std::tuple<const T&> as_list(const T& argument) { return argument; }
template <class... T> const std::tuple<T...>& as_list(const std::tuple<T...>& arguments) { return arguments; }

// Routines for matrices: C programs also say how these are stored. Arguments that only some forms of a routine have come in tuples.
template <class... T> void call(const Caller& caller, const std::string& name, const T&... arguments)
{
    const auto call_with = [&](const auto&... arguments) {
        if (caller.language == Language::C) call_from_c(name, caller.by_rows ? CblasRowMajor : CblasColMajor, arguments...);
        else call_from_fortran(name, arguments...);
    };
    std::apply(call_with, std::tuple_cat(as_list(arguments)...));
}

// ---- Threads ----

// f(0), f(1), ... at the same time, on threads with little stack. None of them may raise what a program would report at its end.
template <class F> void on_threads(int count, F f)
{
    const auto run = [=](int i) {
        constexpr int reported = FE_INVALID | FE_DIVBYZERO | FE_OVERFLOW;
        std::feclearexcept(reported);
        f(i);
        EXPECT_EQ(std::fetestexcept(reported), 0) << i;
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < count; ++i) threads.emplace_back(kit::on_smallest_stack, [=] { run(i); });
    for (std::thread& thread : threads) thread.join();
}

// After an inexact result, emulators leave arithmetic to the processor: tests of whole numbers take half the time.
inline const int inexact = std::feraiseexcept(FE_INEXACT);

}  // namespace calls
