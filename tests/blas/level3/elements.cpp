// Copies, sums, products and quotients of matrices: every entry, by name, against plain loops. Numbers and divisors are such that all
// results are exact. What must not be read is NaN, and so is what lies between columns or rows.
#include "include/vblas.h"
#include "tests/blas/dense.hpp"

using namespace calls;
using namespace dense;

namespace {

const char operations[] = {'N', 'T', 'R', 'C'};
bool transposes(char op) { return op == 'T' || op == 'C'; }

template <class T> const std::vector<T> scalars{0, 1, -1, 2, scalar<T>(2, -1)};

// Fortran programs say how their matrices are stored, too.
const Caller all_callers[] = {c_by_columns, c_by_rows, fortran, {Language::Fortran, true}};
Option order(const Caller& caller) { return caller.by_rows ? Option{'R', CblasRowMajor} : Option{'C', CblasColMajor}; }

// Where X lies if op(X) is m x n.
Storage storage(const Caller& caller, char op, int m, int n)
{
    return transposes(op) ? full(n, m, 2, caller.by_rows) : full(m, n, 2, caller.by_rows);
}

// Numbers by which division is exact.
template <class T> Matrix<T> random_divisors(int m, int n, int seed)
{
    const T divisors[] = {-1, scalar<T>(1, 1), 2, -2};
    Matrix<T> a{m, n};
    kit::Integers numbers(seed);
    for (T& x : a.elements) x = divisors[std::abs(numbers.next()) % 4];
    return a;
}
template <class T> T divide(T x, T y)
{
    if constexpr (is_complex<T>) return x * std::conj(y) / std::norm(y);
    else return x / y;
}

template <class T, class F> Matrix<T> each(F f, const Matrix<T>& x, const Matrix<T>& y)
{
    Matrix<T> z = x;
    for (std::size_t i = 0; i < z.elements.size(); ++i) z.elements[i] = f(x.elements[i], y.elements[i]);
    return z;
}

// One call of an entry, C = f(op(A), op(B)) for an m x n matrix C.
template <class T> struct Case {
    Caller caller;
    int m, n;
    char op_a, op_b;
    T alpha, beta;

    std::string name(const char* routine) const { return letter<T> + std::string(routine); }
    kit::Guarded<T> in_memory(char op, const Matrix<T>& x) const { return store(storage(caller, op, m, n), transformed(op, x)); }
    int ld(char op) const { return storage(caller, op, m, n).ld; }
    Matrix<T> if_read(T factor, const Matrix<T>& x) const { return factor == T() ? unread_matrix<T>(m, n) : x; }

    void expect(const char* routine, const kit::Guarded<T>& result, const Matrix<T>& wanted) const
    {
        EXPECT_TRUE(same(result, in_memory('N', wanted))) << name(routine) << " " << op_a << op_b << ", " << m << " x " << n << ", alpha "
                                                          << alpha << ", beta " << beta << ", " << caller;
    }

    void copy(const char* routine, const Matrix<T>& x) const
    {
        const auto a = in_memory(op_a, if_read(alpha, x)), b = in_memory('N', unread_matrix<T>(m, n));
        const int rows_of_a = transposes(op_a) ? n : m, columns_of_a = transposes(op_a) ? m : n;
        call(caller.language, name(routine), order(caller), transposition(op_a), rows_of_a, columns_of_a, alpha, a, ld(op_a), b, ld('N'));
        expect(routine, b, combine(alpha, x, T(), x));
    }
    void sum(const char* routine, const Matrix<T>& x, const Matrix<T>& y, T sign) const
    {
        const auto a = in_memory(op_a, if_read(alpha, x)), b = in_memory(op_b, if_read(beta, y)),
                   c = in_memory('N', unread_matrix<T>(m, n));
        call(caller.language, name(routine), order(caller), transposition(op_a), transposition(op_b), m, n, alpha, a, ld(op_a), beta, b,
            ld(op_b), c, ld('N'));
        expect(routine, c, combine(alpha, x, sign * beta, y));
    }
    void product(const char* routine, const Matrix<T>& x, const Matrix<T>& y, const Matrix<T>& wanted) const
    {
        const auto a = in_memory(op_a, if_read(alpha, x)), b = in_memory(op_b, if_read(alpha, y)),
                   c = in_memory('N', unread_matrix<T>(m, n));
        call(caller.language, name(routine), order(caller), transposition(op_a), transposition(op_b), m, n, alpha, a, ld(op_a), b, ld(op_b),
            c, ld('N'));
        expect(routine, c, combine(alpha, wanted, T(), wanted));
    }
    void update(const char* routine, const Matrix<T>& x, const Matrix<T>& before, const Matrix<T>& wanted) const
    {
        const auto a = in_memory(op_a, if_read(alpha, x)), b = in_memory('N', before);
        call(caller.language, name(routine), order(caller), transposition(op_a), m, n, alpha, a, ld(op_a), b, ld('N'));
        expect(routine, b, wanted);
    }
};

template <class T> class ElementsOf : public testing::Test
{
};
using Types = testing::Types<float, double, std::complex<float>, std::complex<double>>;
TYPED_TEST_SUITE(ElementsOf, Types);

// All combinations for one small matrix, every seventeenth for others, which also cross the edges of vectors and blocks.
template <class T, class Body> void for_each_case(Body body)
{
    on_threads(4, [&](int i) {
        int count = i;
        for (const auto& [m, n] : {std::pair(5, 3), {1, 1}, {2, 9}, {67, 34}, {33, 131}})
            for (const char op_a : operations)
                for (const char op_b : operations)
                    for (const T alpha : scalars<T>)
                        for (const T beta : scalars<T>) {
                            ++count;
                            if (m == 5 || count % 17 == 0) body(Case<T>{all_callers[i], m, n, op_a, op_b, alpha, beta});
                        }
    });
}

TYPED_TEST(ElementsOf, AreExactOutOfPlace)
{
    using T = TypeParam;
    for_each_case<T>([](const Case<T>& call) {
        const auto x = random<T>(call.m, call.n, 1), y = random_divisors<T>(call.m, call.n, 2);
        call.sum("omatadd", x, y, 1);
        call.sum("omatsub", x, y, -1);
        if (call.beta != T()) return;  // without a factor for B
        call.product("omatmul", x, y, each(std::multiplies<T>(), x, y));
        call.product("omatdiv", x, y, each(divide<T>, x, y));
    });
}

TYPED_TEST(ElementsOf, AreExactInPlace)
{
    using T = TypeParam;
    for_each_case<T>([](const Case<T>& call) {
        if (call.op_b != 'N' || call.beta != T()) return;
        const T alpha = call.alpha;
        const auto x = random_divisors<T>(call.m, call.n, 1), b = random<T>(call.m, call.n, 2);
        const auto product = each(std::multiplies<T>(), b, x), quotient = each(divide<T>, b, x), before = call.if_read(alpha, b);
        call.update("imatadd", x, b, combine(alpha, x, T(1), b));
        call.update("imatsub", x, b, combine(-alpha, x, T(1), b));
        call.update("imatmul", x, before, combine(alpha, product, T(), b));
        call.update("imatdiv", x, before, combine(alpha, quotient, T(), b));
        const bool reads_for_nothing = is_complex<T> && transposes(call.op_a) && alpha == T();
        if (!reads_for_nothing) call.copy("omatcopy", x);
    });
}

TYPED_TEST(ElementsOf, AreTransposedInEveryShape)
{
    using T = TypeParam;
    const auto expect_copy = [](int m, int n) { Case<T>{c_by_columns, m, n, 'C', 'N', 1, 0}.copy("omatcopy", random<T>(m, n, 1)); };
    for (int m = 1; m < 10; ++m)
        for (int n = 1; n < 10; ++n) expect_copy(m, n);
    expect_copy(1003, 301);  // larger than caches
}

// The elements of a matrix, where they lie in a larger memory.
template <class T> void put(const Storage& storage, const Matrix<T>& a, const kit::Guarded<T>& memory)
{
    for (int j = 0; j < a.n; ++j)
        for (int i = 0; i < a.m; ++i) memory[storage.at(i, j)] = a(i, j);
}

// The result is m x n, with `padding` elements between its columns or rows.
template <class T> void expect_copy_onto_itself(const Caller& caller, char op, int m, int n, T alpha, int padding)
{
    const Matrix<T> x = random<T>(m, n, 1), a = transformed(op, x);
    const Storage from = full(a.m, a.n, 2, caller.by_rows), to = full(m, n, padding, caller.by_rows);
    const kit::Guarded<T> memory(std::max(from.size(), to.size()), unread<T>());
    put(from, a, memory);
    const kit::Guarded<T> wanted = memory;
    put(to, combine(alpha, x, T(), x), wanted);
    call(caller.language, letter<T> + std::string("imatcopy"), order(caller), transposition(op), a.m, a.n, alpha, memory, from.ld, to.ld);
    EXPECT_TRUE(same(memory, wanted)) << op << ", " << m << " x " << n << ", alpha " << alpha << ", padding " << padding << ", " << caller;
}

TYPED_TEST(ElementsOf, AreCopiedOntoThemselves)
{
    using T = TypeParam;
    for (const auto& [m, n] : {std::pair(1, 1), {5, 5}, {5, 3}, {3, 70}, {75, 75}, {130, 130}})
        for (const Caller& caller : all_callers)
            for (const char op : operations)
                for (const T alpha : scalars<T>)
                    for (const int padding : {0, 2, 5}) expect_copy_onto_itself(caller, op, m, n, alpha, padding);
}

void expect_product_of_halves(const Caller& caller, char op_a, char op_b, int m, int n, std::complex<float> alpha)
{
    using T = std::complex<float>;
    using Number = Pair<__fp16>;
    const Matrix<T> x = random<T>(m, n, 1), y = random<T>(m, n, 2), xy = each(std::multiplies<T>(), x, y);
    const Storage of_a = storage(caller, op_a, m, n), of_b = storage(caller, op_b, m, n), of_c = storage(caller, 'N', m, n);
    const auto a = store_as<Number>(of_a, transformed(op_a, x)), b = store_as<Number>(of_b, transformed(op_b, y)),
               c = store_as<Number>(of_c, unread_matrix<T>(m, n));
    call(caller.language, "chomatmul", order(caller), transposition(op_a), transposition(op_b), m, n, Number(alpha), a, of_a.ld, b, of_b.ld,
        c, of_c.ld);
    EXPECT_TRUE(same(c, store_as<Number>(of_c, combine(alpha, xy, T(), xy))))
        << op_a << op_b << ", " << m << " rows, alpha " << alpha << ", " << caller;
}

TEST(Elements, OfHalfPrecisionAreMultiplied)
{
    for (const auto& [m, n] : {std::pair(2, 9), {67, 131}})
        for (const Caller& caller : all_callers)
            for (const char op_a : operations)
                for (const char op_b : operations)
                    for (const auto alpha : scalars<std::complex<float>>) expect_product_of_halves(caller, op_a, op_b, m, n, alpha);
}

// ---- What the numbers of a factor decide ----

constexpr auto by_columns = CblasColMajor;
constexpr auto N = CblasNoTrans, T = CblasTrans;

TEST(Elements, AreCopiedBitByBitWithoutAFactor)
{
    const std::uint32_t integers[] = {0x7f800001, 1, 0xff812345, 0x80000000};  // as floats, two of them are signalling NaN
    const float* const x = reinterpret_cast<const float*>(integers);
    std::uint32_t copy[4], transposed[4], sum[4];
    cblas_somatcopy(by_columns, N, 2, 2, 1, x, 2, reinterpret_cast<float*>(copy), 2);
    cblas_somatcopy(by_columns, T, 2, 2, 1, x, 2, reinterpret_cast<float*>(transposed), 2);
    cblas_somatadd(by_columns, N, T, 2, 2, 0, x, 2, 1, x, 2, reinterpret_cast<float*>(sum), 2);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(copy[i], integers[i]);
        EXPECT_EQ(transposed[i], integers[i / 2 + i % 2 * 2]);
        EXPECT_EQ(sum[i], transposed[i]);
    }
    cblas_simatcopy(by_columns, T, 2, 2, 1, reinterpret_cast<float*>(copy), 2, 2);
    EXPECT_TRUE(std::equal(copy, copy + 4, transposed));
}

TEST(Elements, OfComplexMatricesHaveTheSameBitsInPlace)
{
    const float one[] = {1, 0}, complex[] = {-0.0f, 0, 1, INFINITY, NAN, -0.0f, INFINITY, 1};
    float moved[8], in_place[8];
    std::copy(complex, complex + 8, in_place);
    cblas_comatcopy(by_columns, T, 2, 2, one, complex, 2, moved, 2);
    cblas_cimatcopy(by_columns, T, 2, 2, one, in_place, 2, 2);
    EXPECT_EQ(std::memcmp(in_place, moved, sizeof moved), 0);
}

TEST(Elements, OfComplexMatricesMeetSomeFactorsOfZeroAndOne)
{
    using Number = std::complex<float>;
    const Number zero = 0, one = 1, infinite(1, INFINITY), large = 1e20;
    const auto real_part = [&](auto call) {
        Number result = 1;
        call(&result);
        return result.real();
    };
    // Out of place, zero clears but for transposes; a matrix that is added in place is multiplied by one, but for transposes.
    EXPECT_EQ(real_part([&](Number* b) { cblas_comatcopy(by_columns, N, 1, 1, &zero, &infinite, 1, b, 1); }), 0);
    EXPECT_TRUE(std::isnan(real_part([&](Number* b) { cblas_comatcopy(by_columns, T, 1, 1, &zero, &infinite, 1, b, 1); })));
    EXPECT_TRUE(std::isnan(real_part([&](Number* b) { cblas_cimatadd(by_columns, N, 1, 1, &one, &infinite, 1, b, 1); })));
    EXPECT_EQ(real_part([&](Number* b) { cblas_cimatadd(by_columns, T, 1, 1, &one, &infinite, 1, b, 1); }), 2);
    // Quotients aren't scaled.
    EXPECT_EQ(real_part([&](Number* b) { cblas_cimatdiv(by_columns, N, 1, 1, &one, &large, 1, b, 1); }), 0);
}

}  // namespace
