// Calls of the library's routines by name, as C programs and as Fortran programs make them.
#pragma once
#include <dlfcn.h>

#include <cfenv>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <tuple>
#include <type_traits>

#include "tests/blas/far_apart.hpp"

namespace calls {

enum Form { c, fortran };

// How a matrix is passed: by a C program, column by column or row by row, or by a Fortran program.
struct Way {
    Form form;
    bool by_rows;
};
const Way ways[] = {{c, false}, {c, true}, {fortran, false}};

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

// An option of a matrix: a code in C programs, a letter in Fortran programs.
struct Option {
    char letter;
    int code;
};
inline Option transposition(char letter) { return {letter, letter == 'N' ? 111 : letter == 'T' ? 112 : letter == 'C' ? 113 : 114}; }
inline Option triangle(char letter) { return {letter, letter == 'U' ? 121 : 122}; }
inline Option diagonal(char letter) { return {letter, letter == 'N' ? 131 : 132}; }
inline Option side(char letter) { return {letter, letter == 'L' ? 141 : 142}; }

// C programs pass complex numbers by address, Fortran programs everything.
template <Form form> auto passed(Option& option)
{
    if constexpr (form == c) return option.code;
    else return static_cast<const char*>(&option.letter);
}
template <Form form, class T> auto passed(T& argument)
{
    if constexpr (form == c && std::is_same_v<T, Bf16>) return __builtin_bit_cast(__bf16, argument);
    else if constexpr (std::is_pointer_v<T> || (form == c && !is_complex<T>)) return argument;
    else return &argument;
}
template <Form form, class Result, class... T> Result call_as(const std::string& name, T... arguments)
{
    const std::string symbol = form == c ? "cblas_" + name : name + "_";
    const auto entry = reinterpret_cast<Result (*)(decltype(passed<form>(arguments))...)>(dlsym(RTLD_DEFAULT, symbol.c_str()));
    if (!entry) throw std::runtime_error("no " + symbol);
    return entry(passed<form>(arguments)...);
}

// Fortran programs have their arrays far apart here. There is room for those of one call at a time.
inline std::mutex room;
template <class Result = void, class... T> Result call(Form form, const std::string& name, const T&... arguments)
{
    if (form == c) return call_as<c, Result>(name, address(arguments)...);
    const std::lock_guard lock(room);
    return far_apart(
        0, [&](auto... arguments) { return call_as<fortran, Result>(name, arguments...); }, arguments...);
}

// Level 2 and 3: C programs also say how matrices are stored. Arguments that only some forms of a routine have come in tuples.
template <class... T> void call(Form form, bool by_rows, const std::string& name, const T&... arguments)
{
    const auto flat = []<class A>(const A& argument) {
        if constexpr (requires { std::tuple_size<A>::value; }) return argument;
        else return std::tie(argument);
    };
    const auto go = [&](const auto&... arguments) {
        if (form == c) call(c, name, by_rows ? 101 : 102, arguments...);
        else call(fortran, name, arguments...);
    };
    std::apply(go, std::tuple_cat(flat(arguments)...));
}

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

// ---- Threads ----

// Every thread draws its own.
inline thread_local kit::Integers numbers;

// f(0), f(1), ... at the same time, on threads with little stack. None of them may raise what a program would report at its end.
template <class F> void on_threads(int count, F f)
{
    constexpr int reported = FE_INVALID | FE_DIVBYZERO | FE_OVERFLOW;
    std::vector<std::thread> threads;
    for (int i = 0; i < count; ++i)
        threads.emplace_back([=] {
            kit::on_smallest_stack([=] {
                numbers = kit::Integers(i + 1);
                std::feclearexcept(reported);
                f(i);
                EXPECT_EQ(std::fetestexcept(reported), 0) << i;
            });
        });
    for (std::thread& thread : threads) thread.join();
}

// After an inexact result, emulators leave arithmetic to the processor: tests of whole numbers take half the time.
inline const int inexact = std::feraiseexcept(FE_INEXACT);

}  // namespace calls
