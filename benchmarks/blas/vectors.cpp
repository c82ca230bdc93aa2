// Vectors, and matrices times vectors. Sizes: the length, the order, or rows and columns; for bands, how many diagonals lie on each side of
// the main one; last the increment of vectors. Steps are elements.
#include "benchmarks/blas/operands.hpp"

namespace bench {

const std::vector<std::string> lengths = {"/100", "/10000", "/1000000"}, bands = {"/480x1", "/480x8"};
constexpr auto elements = [](auto& of) -> double { return of.m; };
constexpr auto x = vector<1>;

const Routines norms(lengths, elements, std::tuple(m, x), REAL(asum), ONE(ComplexFloat, scasum), ONE(Complex, dzasum), REAL(nrm2),
    ONE(ComplexFloat, scnrm2), ONE(Complex, dznrm2), ONE(float, isamax), ONE(double, idamax), ONE(ComplexFloat, icamax),
    ONE(Complex, izamax), ONE(float, isamin), ONE(double, idamin), ONE(ComplexFloat, icamin), ONE(Complex, izamin));
const Routines pairs(
    lengths, elements, std::tuple(m, x, x), ALL(copy), ALL(swap), REAL(dot), COMPLEX(dotu), COMPLEX(dotc), ONE(float, dsdot));
const Routines scal(lengths, elements, std::tuple(m, one, x), ALL(scal));
const Routines axpy(lengths, elements, std::tuple(m, one, x, x), ALL(axpy));
const Routines axpby(lengths, elements, std::tuple(m, one, x, one, x), ALL(axpby));
const Routines rot(lengths, elements, std::tuple(m, x, x, 0.8, 0.6), REAL(rot), ONE(ComplexFloat, csrot), ONE(Complex, zdrot));
const double turn[] = {-1, 0.8, -0.6, 0.6, 0.8};
const Routines rotm(lengths, elements, std::tuple(m, x, x, turn), ONE(double, drotm));

constexpr auto half = [](auto& of) { return of.m * (of.m + 1.0) / 2; };
constexpr auto in_band = [](auto& of) { return of.m * (of.size(1, 1) + 1.0); };

// An identity: the main diagonal is the last row of an upper band, and the first one of a lower band.
constexpr auto beside = [](auto& of) { return of.size(1, 1); };
constexpr auto band = [](auto& of) {
    const int rows = beside(of) + 1;
    return of.matrix(rows, of.m, CblasNoTrans, of.uplo == CblasUpper ? rows - 1 : 0, rows);
};
constexpr auto wide_band = [](auto& of) { return of.matrix(2 * beside(of) + 1, of.m); };
// The same as a triangle without gaps.
constexpr auto packed = []<class T, class X>(Operands<T, X>& of) {
    const Packed<X> triangle = of.matrix(of.m, of.m, CblasNoTrans, 0, of.m * of.m);
    for (int column = 1, i = 0; column < of.m; ++column)
        triangle.elements[i += of.uplo == CblasUpper ? column + 1 : of.m - column + 1] = number_one<X>;
    return triangle;
};

const Routines gemv({"/8", "/100", "/1000", "_t/8", "_t/100", "_t/1000"}, area,
    std::tuple(columns, op, m, n, one, matrix, vector<2>, one, vector<2>), ALL(gemv));
const Routines gbmv(bands, in_band, std::tuple(columns, op, m, m, beside, beside, one, wide_band, vector<2>, one, vector<2>), ALL(gbmv));
const Routines ger(usual, area, std::tuple(columns, m, n, one, vector<2>, vector<2>, matrix), REAL(ger), COMPLEX(geru), COMPLEX(gerc));

const Routines symv(usual, half, std::tuple(columns, uplo, m, one, square, x, one, x), REAL(symv), COMPLEX(hemv));
const Routines spmv(usual, half, std::tuple(columns, uplo, m, one, packed, x, one, x), REAL(spmv), COMPLEX(hpmv));
const Routines sbmv(bands, in_band, std::tuple(columns, uplo, m, beside, one, band, vector<2>, one, vector<2>), REAL(sbmv), COMPLEX(hbmv));
const Routines syr(usual, half, std::tuple(columns, uplo, m, one, x, square), REAL(syr), COMPLEX(her));
const Routines spr(usual, half, std::tuple(columns, uplo, m, one, x, packed), REAL(spr), COMPLEX(hpr));
const Routines syr2(usual, half, std::tuple(columns, uplo, m, one, x, x, square), REAL(syr2), COMPLEX(her2));
const Routines spr2(usual, half, std::tuple(columns, uplo, m, one, x, x, packed), REAL(spr2), COMPLEX(hpr2));

const Routines trmv(usual, half, std::tuple(columns, uplo, op, diagonal, m, square, x), ALL(trmv), ALL(trsv));
const Routines tpmv(usual, half, std::tuple(columns, uplo, op, diagonal, m, packed, x), ALL(tpmv), ALL(tpsv));
const Routines tbmv(bands, in_band, std::tuple(columns, uplo, op, diagonal, m, beside, band, vector<2>), ALL(tbmv), ALL(tbsv));

}  // namespace bench
