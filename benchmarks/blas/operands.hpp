// The benchmark of a routine is its list of arguments, written once for all element types:
//
//     const Routines trmm({"/100"}, volume, std::tuple(columns, side, uplo, op, diagonal, m, n, one, square, matrix), ALL(trmm));
//
// Each argument is made from what the name of a call says. Its options are letters, in the order of the arguments: dtrsm_rlt has a
// transposed lower triangle on the right.
#pragma once
#include <algorithm>
#include <bit>
#include <complex>
#include <memory>
#include <tuple>

#include "benchmarks/frame.hpp"
#include "include/vblas.h"

namespace bench {

using ComplexFloat = std::complex<float>;
using Complex = std::complex<double>;
using ComplexHalf = std::complex<__fp16>;
using ComplexBf16 = std::complex<__bf16>;

template <class T> constexpr int flops_per_step = 2;
template <class R> constexpr int flops_per_step<std::complex<R>> = 8;

template <class T> const T number_one = 1;
template <> inline const __bf16 number_one<__bf16> = std::bit_cast<__bf16>(uint16_t(0x3f80));
template <class R> const std::complex<R> number_one<std::complex<R>>{number_one<R>};

// As any routine takes it: complex ones have it by pointer, or as a real number.
template <class T> struct One {
    operator T() const { return number_one<T>; }
};
template <class R> struct One<std::complex<R>> : One<R> {
    operator const void*() const { return &number_one<std::complex<R>>; }
};

template <class T> struct Packed {
    std::shared_ptr<T[]> elements;
    operator T*() const { return elements.get(); }
};

// Two arguments: the elements and the leading dimension, or the increment of a vector.
template <class T> struct Matrix : Packed<T> {
    int ld;
};

// Scalars and results are of type T, operands of type X: ones and identities, so that numbers neither vanish nor overflow, however often a
// call is repeated.
template <class T, class X> struct Operands : Wish {
    int m = size(0, 1), n = size(1, m), k = size(2, m);
    std::size_t used = 0;  // options
    CBLAS_SIDE side = CblasLeft;
    CBLAS_UPLO uplo = CblasUpper;
    std::vector<CBLAS_TRANSPOSE> op = {};

    // The next option. Its letters stand for the first value and those that follow.
    template <class Option> Option option(Option first, const std::string& letters)
    {
        const auto found = used < options.size() ? letters.find(options[used++]) : 0;
        if (found == letters.npos) refuse("option " + options.substr(used - 1));
        return Option(first + found);
    }

    // Whose op(A) has so many rows and columns, with ones at every `step`.
    template <class E = X>
    Matrix<E> matrix(int rows, int cols, CBLAS_TRANSPOSE op = CblasNoTrans, std::size_t first = 0, int step = 1) const
    {
        const std::size_t size = std::size_t(rows) * cols;
        const Matrix<E> made{{std::shared_ptr<E[]>(new E[size + 1]())}, op == CblasNoTrans ? rows : cols};
        for (std::size_t i = first; i < size; i += step) made.elements[i] = number_one<E>;
        return made;
    }
    int order() const { return side == CblasLeft ? m : n; }
};

constexpr auto columns = CblasColMajor;
constexpr auto m = [](auto& of) { return of.m; };
constexpr auto n = [](auto& of) { return of.n; };
constexpr auto k = [](auto& of) { return of.k; };
constexpr auto one = []<class T, class X>(Operands<T, X>&) { return One<T>(); };
constexpr auto side = [](auto& of) { return of.side = of.option(CblasLeft, "lr"); };
constexpr auto uplo = [](auto& of) { return of.uplo = of.option(CblasUpper, "ul"); };
constexpr auto op = [](auto& of) { return of.op.emplace_back(of.option(CblasNoTrans, "ntc")); };
constexpr auto diagonal = [](auto& of) { return of.option(CblasNonUnit, "nu"); };

// Its increment is the size with that number.
template <int increment> constexpr auto vector = [](auto& of) { return of.matrix(of.size(increment, 1), std::max(of.m, of.n)); };
constexpr auto matrix = [](auto& of) { return of.matrix(of.m, of.n); };
template <int i> constexpr auto transposed = [](auto& of) { return of.matrix(of.m, of.n, of.op[i]); };  // by the i-th operation
constexpr auto square = [](auto& of) { return of.matrix(of.order(), of.order(), CblasNoTrans, 0, of.order() + 1); };

// What most routines of matrices are timed with, and their elements.
const std::vector<std::string> usual = {"/8", "/100", "/1000"};
constexpr auto area = [](auto& of) { return double(of.m) * of.n; };

template <class T, class X, class Function> struct Typed {
    const char* name;
    Function* function;
};

// The routines that have a list of arguments in common.
struct Routines {
    template <class Steps, class List, class... T, class... X, class... Function>
    Routines(std::vector<std::string> usual, Steps steps, List list, Typed<T, X, Function>... routines)
    {
        (Listed(routines.name, usual, [=](const Wish& wish) { return call(Operands<T, X>{wish}, steps, list, routines.function); }), ...);
    }

private:
    template <class T, class X, class Steps, class List, class Function>
    static Call call(Operands<T, X> of, Steps steps, List list, Function function)
    {
        // Braces keep the order, in which options are taken.
        const auto made = std::apply([&](auto... each) { return std::tuple{arguments(each, of)...}; }, list);
        if (of.used < of.options.size()) refuse("option " + of.options.substr(of.used));
        const auto all = std::apply([](auto... each) { return std::tuple_cat(each...); }, made);
        return {flops_per_step<T> * steps(of), steps(of), [=] { std::apply(function, all); }};
    }
    template <class Argument, class Of> static auto arguments(const Argument& argument, Of& of)
    {
        if constexpr (std::is_invocable_v<Argument, Of&>) return arguments(argument(of), of);
        else if constexpr (requires { argument.ld; }) return std::tuple(Packed(argument), argument.ld);
        else return std::tuple(argument);
    }
};

}  // namespace bench

#define TYPED(T, X, name) bench::Typed<T, X, decltype(cblas_##name)>(#name, cblas_##name)
#define ONE(T, name) TYPED(T, T, name)
#define REAL(name) ONE(float, s##name), ONE(double, d##name)
#define COMPLEX(name) ONE(ComplexFloat, c##name), ONE(Complex, z##name)
#define ALL(name) REAL(name), COMPLEX(name)
