// The real factors of the butterflies, and how a vector is multiplied by them.
//
// A factor is a lane of a register, and a product with one is not a value but a term: what adds or subtracts it decides
// that it is fused into the sum. So formulas are written as they are rounded: a + b * c1 - d * c2 is two fused operations
// from left to right, and a product that stands alone, or in V(b * c1), is rounded.
#pragma once
#include <arm_neon.h>

#include "fft/kinds.hpp"
#include "simd/registers.hpp"

namespace VFFT {
namespace {

template <class T> constexpr bool has_vector_layer = requires(const T* p) { load_factor<0>(p); };
static_assert(has_vector_layer<float>, "Before a butterfly, include simd/complex_neon.hpp, complex_sve.hpp or complex_scalar.hpp.");

// Literals, in pairs: cos and -sin of 2 pi k / R, k = 1, 2, ..., for odd R; for even ones cos and sin. The composite radices
// 14, 15, 18, 20, 21 and 24 have factors of their own, some of them a few units beside the nearest number: results depend on it.
template <int R> constexpr double factors[][2] = {{0, 0}};
template <> constexpr double factors<3>[][2] = {{-0.5, -0.8660254037844386}};
template <> constexpr double factors<5>[][2] = {{0.30901699437494745, -0.9510565162951535}, {-0.8090169943749475, -0.5877852522924731}};
template <> constexpr double factors<6>[][2] = {{0.5, 0.8660254037844386}};
template <> constexpr double factors<7>[][2] = {
    {0.6234898018587335, -0.7818314824680298}, {-0.2225209339563144, -0.9749279121818236}, {-0.9009688679024191, -0.4338837391175581}};
template <> constexpr double factors<8>[][2] = {{0.7071067811865476, 0.7071067811865476}};
template <> constexpr double factors<9>[][2] = {{0.766044443118978, -0.6427876096865394}, {0.17364817766693036, -0.984807753012208},
    {-0.5, -0.8660254037844386}, {-0.9396926207859084, -0.3420201433256687}};
template <> constexpr double factors<10>[][2] = {{0.8090169943749475, 0.5877852522924731}, {0.30901699437494745, 0.9510565162951535}};
template <> constexpr double factors<11>[][2] = {{0.8412535328311812, -0.5406408174555976}, {0.41541501300188644, -0.9096319953545183},
    {-0.14231483827328514, -0.9898214418809327}, {-0.6548607339452851, -0.7557495743542583}, {-0.9594929736144974, -0.28173255684142967}};
template <> constexpr double factors<12>[][2] = {{0.8660254037844386, 0.5}};
template <> constexpr double factors<13>[][2] = {{0.8854560256532099, -0.46472317204376856}, {0.5680647467311558, -0.8229838658936564},
    {0.12053668025532305, -0.992708874098054}, {-0.3546048870425356, -0.9350162426854148}, {-0.7485107481711011, -0.6631226582407952},
    {-0.970941817426052, -0.23931566428755777}};
template <> constexpr double factors<14>[][2] = {
    {0.9009688679024191, 0.4338837391175581}, {0.6234898018587336, 0.7818314824680298}, {0.22252093395631445, 0.9749279121818236}};
template <> constexpr double factors<15>[][2] = {{0.4999999999999998, 0.8660254037844387}, {0.3090169943749474, 0.9510565162951535},
    {0.8090169943749473, 0.5877852522924732}, {0.8236391035463316, 0.7006292692220365}, {0.5090369604551271, 0.2676165673298175}};
template <> constexpr double factors<16>[][2] = {{0.9238795325112867, 0.3826834323650898}, {0.7071067811865476, 0.7071067811865476}};
template <> constexpr double factors<17>[][2] = {{0.9324722294043558, -0.3612416661871529}, {0.7390089172206591, -0.6736956436465572},
    {0.44573835577653825, -0.8951632913550623}, {0.092268359463302, -0.9957341762950345}, {-0.2736629900720829, -0.961825643172819},
    {-0.6026346363792564, -0.7980172272802395}, {-0.8502171357296141, -0.5264321628773558}, {-0.9829730996839018, -0.18374951781657034}};
template <> constexpr double factors<18>[][2] = {{0.9396926207859084, 0.3420201433256687}, {0.766044443118978, 0.6427876096865393},
    {0.5000000000000001, 0.8660254037844386}, {0.17364817766693041, 0.984807753012208}};
template <> constexpr double factors<19>[][2] = {{0.9458172417006346, -0.3246994692046835}, {0.7891405093963936, -0.6142127126896678},
    {0.5469481581224269, -0.8371664782625285}, {0.24548548714079915, -0.9694002659393304}, {-0.08257934547233232, -0.9965844930066698},
    {-0.4016954246529695, -0.9157733266550574}, {-0.6772815716257411, -0.7357239106731316}, {-0.8794737512064891, -0.47594739303707356},
    {-0.9863613034027223, -0.1645945902807339}};
template <> constexpr double factors<20>[][2] = {{0.9510565162951535, 0.3090169943749474}, {0.8090169943749475, 0.5877852522924731}};
template <> constexpr double factors<21>[][2] = {{0.5, 0.8660254037844387}, {0.6234898018587336, 0.7818314824680297},
    {0.22252093395631437, 0.9749279121818236}, {0.9009688679024191, 0.43388373911755823}, {0.6770859252957614, 0.1927087816800075},
    {0.8443123388079833, 0.7802619276224009}, {0.37575434036478544, 0.5399580074101894}};
template <> constexpr double factors<23>[][2] = {{0.9629172873477992, -0.2697967711570243}, {0.8544194045464886, -0.5195839500354336},
    {0.6825531432186541, -0.7308359642781241}, {0.46006503773115215, -0.8878852184023752}, {0.20345601305263378, -0.9790840876823229},
    {-0.06824241336467098, -0.9976687691905392}, {-0.33487961217098616, -0.9422609221188205}, {-0.5766803221148672, -0.816969893010442},
    {-0.7757112907044198, -0.6310879443260528}, {-0.917211301505453, -0.39840108984624145}, {-0.9906859460363308, -0.1361666490962466}};
template <> constexpr double factors<24>[][2] = {{0.5000000000000004, 0.866025403784439}, {0.7071067811865476, 0.6123724356957948}};
template <> constexpr double factors<29>[][2] = {{0.9766205557100867, -0.21497044021102407}, {0.907575419670957, -0.4198891015602646},
    {0.7960930657056438, -0.6051742151937651}, {0.6473862847818277, -0.7621620551276365}, {0.46840844069979015, -0.8835120444460229},
    {0.2675283385292208, -0.9635499925192229}, {0.054138908585417526, -0.9985334138511238}, {-0.16178199655276473, -0.9868265225415261},
    {-0.37013815533991434, -0.9289767198167914}, {-0.5611870653623824, -0.8276889981568906}, {-0.7259954919231308, -0.6876994588534233},
    {-0.8568571761675893, -0.5155538571770217}, {-0.9476531711828025, -0.31930153013597995}, {-0.9941379571543596, -0.10811901842394177}};
template <> constexpr double factors<31>[][2] = {{0.9795299412524945, -0.2012985200886601}, {0.9189578116202306, -0.39435585511331855},
    {0.8207634412072763, -0.5712682150947923}, {0.6889669190756865, -0.72479278722912}, {0.5289640103269625, -0.8486442574947509},
    {0.3473052528448203, -0.9377521321470804}, {0.15142777750457667, -0.9884683243281114}, {-0.05064916883871271, -0.9987165071710528},
    {-0.25065253225872053, -0.9680771188662043}, {-0.4403941515576343, -0.8978045395707417}, {-0.6121059825476628, -0.7907757369376985},
    {-0.7587581226927909, -0.6513724827222223}, {-0.8743466161445821, -0.48530196253108104}, {-0.9541392564000488, -0.29936312297335793},
    {-0.9948693233918952, -0.10116832198743218}};
template <> constexpr double factors<32>[][2] = {{0.9807852804032304, 0.19509032201612828}, {0.9238795325112867, 0.3826834323650898},
    {0.8314696123025452, 0.5555702330196022}, {0.7071067811865476, 0.7071067811865476}};
template <> constexpr double factors<37>[][2] = {{0.9856159103477085, -0.16900082032184907}, {0.9428774454610842, -0.33313979474205757},
    {0.8730141131611882, -0.48769494381363454}, {0.7780357543184395, -0.6282199972956423}, {0.6606747233900815, -0.7506723052527243},
    {0.5243072835572317, -0.8515291377333113}, {0.3728564777803086, -0.9278890272965093}, {0.2106792699957263, -0.9775552389476861},
    {0.0424412031961483, -0.9990989662046815}, {-0.12701781974687876, -0.9919004352588768}, {-0.2928227712765504, -0.956166734739251},
    {-0.4502037448176733, -0.8929258581495685}, {-0.5946331763042866, -0.8039971303669405}, {-0.7219560939545244, -0.6919388689775462},
    {-0.8285096492438421, -0.5599747861375954}, {-0.9112284903881357, -0.41190124824399266}, {-0.9677329469334989, -0.2519780613851252},
    {-0.9963974885425265, -0.08480592447550919}};
template <> constexpr double factors<64>[][2] = {{0.9951847266721969, 0.0980171403295606}, {0.9807852804032304, 0.19509032201612828},
    {0.9569403357322088, 0.2902846772544624}, {0.9238795325112867, 0.3826834323650898}, {0.881921264348355, 0.47139673682599764},
    {0.8314696123025452, 0.5555702330196022}, {0.773010453362737, 0.6343932841636455}, {0.7071067811865476, 0.7071067811865476}};

// The nearest numbers where those above are farthest from them, for stages of real transforms: they are several times more accurate.
constexpr int nearest(int R) { return R == 15 || R == 21 || R == 24 ? -R : R; }
template <> constexpr double factors<nearest(15)>[][2] = {{0.5, 0.8660254037844386}, {0.30901699437494745, 0.9510565162951535},
    {0.8090169943749475, 0.5877852522924731}, {0.823639103546332, 0.7006292692220367}, {0.5090369604551271, 0.2676165673298174}};
template <> constexpr double factors<nearest(21)>[][2] = {{0.5, 0.8660254037844386}, {0.6234898018587335, 0.7818314824680298},
    {0.2225209339563144, 0.9749279121818236}, {0.9009688679024191, 0.4338837391175581}, {0.6770859252957617, 0.19270878168000757},
    {0.8443123388079835, 0.7802619276224011}, {0.37575434036478533, 0.5399580074101894}};
template <> constexpr double factors<nearest(24)>[][2] = {{0.5, 0.8660254037844386}, {0.7071067811865476, 0.6123724356957945}};

// A factor in a register: vectors are multiplied by its lane L, or by all of it if the vector unit has it in every lane.
template <int L, class F> struct Factor {
    const F* at;
};

template <int L, class V, class F> struct Term {
    const V* value;
    const F* factor;
    INLINE operator V() const { return mul<L>(*value, *factor); }
};

template <class V, int L, class F> INLINE Term<L, V, F> operator*(const V& a, Factor<L, F> c) { return {&a, c.at}; }
template <class V, int L, class F> INLINE V operator+(const V& s, Term<L, V, F> t) { return fma<L>(s, *t.value, *t.factor); }
template <class V, int L, class F> INLINE V operator-(const V& s, Term<L, V, F> t) { return fms<L>(s, *t.value, *t.factor); }
template <class V, int L, int M, class F> INLINE V operator+(Term<L, V, F> s, Term<M, V, F> t) { return V(s) + t; }
template <class V, int L, int M, class F> INLINE V operator-(Term<L, V, F> s, Term<M, V, F> t) { return V(s) - t; }

// The factors of one radix in registers: const auto [c1, s1, c2, s2] = factors; or, if they are apart, the cosines before the sines.
template <class F, int N, bool Apart = false> struct Factors {
    Registers<F, N> at;
    Direction direction;  // asked by radix 15 alone

    template <int I> INLINE Factor<I % 2, F> get() const { return {at.at[I]}; }
    template <int I> INLINE auto cosine() const { return get < Apart ? I - 1 : 2 * I - 2 > (); }  // of 2 pi I / R
    template <int I> INLINE auto sine() const { return get < Apart ? N / 2 + I - 1 : 2 * I - 1 > (); }
};

template <class T, int R, int Scale, bool Apart> struct Rounded {
    static constexpr int count = 2 * sizeof(factors<R>) / sizeof(factors<R>[0]);
    T at[count];

    constexpr Rounded() : at()
    {
        for (int i = 0; i < count; ++i)
            at[i] = T(Scale * (Apart ? factors<R>[i % (count / 2)][i / (count / 2)] : factors<R>[i / 2][i % 2]));
    }
};
template <class T, int R, int Scale, bool Apart> constexpr Rounded<T, R, Scale, Apart> rounded_factors;

// NEON takes single lanes as factors, so a register holds two of them; in SVE each has one of its own. Single precision also serves
// the half build.
template <class F> constexpr bool in_pairs = std::is_same_v<F, float64x2_t> || std::is_same_v<F, float32x2_t>;
template <class F> using FactorElement = std::conditional_t<std::is_same_v<F, float32x2_t>, float, Real>;

// Calls body with the factors of a radix in registers of type F. Their values are hidden from the compiler, which would otherwise
// make every use a load of its own.
template <class F, int R, int Scale = 1, bool Apart = false, class Body> INLINE void with_factors(Direction direction, Body body)
{
    using T = FactorElement<F>;
    constexpr int count = Rounded<T, R, Scale, Apart>::count;
    const T* memory = rounded_factors<T, R, Scale, Apart>.at;
    asm("" : "+r"(memory));
    registers<F, count>([&](auto at) INLINED {
        unroll<count>([&](auto i) INLINED { at[i] = load_factor<i % 2>(memory + i); });
        body(Factors<F, count, Apart>{at, direction});
    });
}

}  // namespace
}  // namespace VFFT

template <class F, int N> struct std::tuple_size<VFFT::Factors<F, N>> : std::integral_constant<std::size_t, N> {
};
template <std::size_t I, class F, int N> struct std::tuple_element<I, VFFT::Factors<F, N>> {
    using type = VFFT::Factor<I % 2, F>;
};
