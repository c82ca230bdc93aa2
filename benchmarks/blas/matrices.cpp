// Products, updates and triangles of matrices, and operations element by element. Sizes: rows and columns of the result, or its order; for
// products and updates, the steps.
#include "benchmarks/blas/operands.hpp"

namespace bench {

const std::vector<std::string> copies = {"/100", "_t/100"};
constexpr auto volume = [](auto& of) { return double(of.m) * of.n * of.k; };

constexpr auto a = [](auto& of) { return of.matrix(of.m, of.k, of.op[0], 0, (of.op[0] == CblasNoTrans ? of.m : of.k) + 1); };
constexpr auto b = [](auto& of) { return of.matrix(of.k, of.n, of.op[1]); };
constexpr auto c = []<class T, class X>(Operands<T, X>& of) { return of.template matrix<T>(of.m, of.n); };

// Panels have no gaps: any matrix can pass for a packed one.
const Routines gemm({"/8", "/100", "/1000", "_tn/100", "/480x4", "/480x12"}, volume,
    std::tuple(columns, op, op, m, n, k, one, a, b, one, c), ALL(gemm), COMPLEX(gemm3m), ALL(gemm_compute), ONE(__fp16, hgemm),
    TYPED(float, __fp16, shgemm), ONE(ComplexHalf, chgemm), TYPED(ComplexFloat, ComplexHalf, cshgemm), ONE(__bf16, bgemm),
    TYPED(float, __bf16, sbgemm), ONE(ComplexBf16, cbgemm), TYPED(ComplexFloat, ComplexBf16, csbgemm),
    TYPED(float, __bf16, sbgemm_compute));
const int32_t offset = 0;
const Routines bytes({"/8", "/100", "/1000", "/480x1", "_t/480x1"}, volume,
    std::tuple(columns, op, op, CblasOffsetFixed, m, n, k, 1, a, 0, b, 0, 1, c, &offset), TYPED(int32_t, int8_t, gemm_s8s8s32),
    TYPED(int32_t, int8_t, gemm_s8u8s32), TYPED(int32_t, int8_t, gemm_u8s8s32), TYPED(int32_t, int8_t, gemm_u8u8s32));

constexpr auto by_square = [](auto& of) { return area(of) * of.order(); };
constexpr auto by_triangle = [](auto& of) { return area(of) * of.order() / 2; };
const Routines symm(usual, by_square, std::tuple(columns, side, uplo, m, n, one, square, matrix, one, matrix), ALL(symm), COMPLEX(hemm));
const Routines trmm({"/8", "/100", "/1000", "_r/100"}, by_triangle,
    std::tuple(columns, side, uplo, op, diagonal, m, n, one, square, matrix), ALL(trmm), ALL(trsm));
const Routines syrk(usual, by_triangle, std::tuple(columns, uplo, op, m, n, one, transposed<0>, one, square), ALL(syrk), COMPLEX(herk));
const Routines syr2k(
    usual, by_square, std::tuple(columns, uplo, op, m, n, one, transposed<0>, transposed<0>, one, square), ALL(syr2k), COMPLEX(her2k));

constexpr auto new_ld = [](auto& of) { return of.op[0] == CblasNoTrans ? of.m : of.n; };
const Routines omatcopy(copies, area, std::tuple(columns, op, m, n, one, matrix, transposed<0>), ALL(omatcopy));
const Routines imatcopy(copies, area, std::tuple(columns, op, m, n, one, matrix, new_ld), ALL(imatcopy));
const Routines omatadd(
    copies, area, std::tuple(columns, op, op, m, n, one, transposed<0>, one, transposed<1>, matrix), ALL(omatadd), ALL(omatsub));
const Routines omatmul(copies, area, std::tuple(columns, op, op, m, n, one, transposed<0>, transposed<1>, matrix), ALL(omatmul),
    ALL(omatdiv), ONE(ComplexHalf, chomatmul));
const Routines imatadd(
    copies, area, std::tuple(columns, op, m, n, one, transposed<0>, matrix), ALL(imatadd), ALL(imatsub), ALL(imatmul), ALL(imatdiv));

}  // namespace bench
