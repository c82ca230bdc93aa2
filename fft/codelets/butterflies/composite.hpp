// The butterflies of the composite radices up to 24. Which products are fused and how sums are grouped is part of the result.
#pragma once
#include "fft/codelets/butterflies/butterfly.hpp"

namespace VFFT {
namespace {

// R = 2M: the even outputs are a transform of x[j] + x[j+M], the odd ones of x[j] - x[j+M], and both pair the legs j and -j.
// In place, for j = 1 to (M-1)/2:
//     x[j]    and x[2M-j]  what even outputs have a cosine of (a below) and a sine of (b)
//     x[M-j]  and x[M+j]   what odd outputs have a cosine of (p) and a sine of (q)
// x[0] and x[M] become sum and difference, and so do x[M/2] and x[3M/2] of an even M.
template <int M, class V, class X> INLINE void fold(X x)
{
    // The sum replaces x[i] and the difference replaces x[j], so the later calls work on the
    // results of the earlier ones and their order matters.
    const auto pair = [&](int i, int j) INLINED { add_and_sub(x[i], x[j], x[i], x[j]); };
    pair(0, M);
    // The leg M/2 would be its own partner M-j, so the loop below stops short of it: for M = 6
    // that covers j = 1 and 2, and this line takes legs 3 and 9.
    if constexpr (M % 2 == 0) pair(M / 2, M + M / 2);
    unroll<(M - 1) / 2>([&](auto i) INLINED {
        constexpr int j = i + 1;
        // Legs j and -j are joined first, the two halves only afterwards. For M = 5 and j = 1,
        // x[1] becomes x1+x9 and x[4] becomes x4+x6; pair(1, 4) then leaves (x1+x9)+(x4+x6) in
        // x[1] for even outputs and (x1+x9)-(x4+x6) in x[4] for odd ones.
        pair(j, 2 * M - j);
        pair(M - j, M + j);
        pair(j, M - j);
        // These have to be copies: both slots are overwritten below, and through references the
        // sum would be formed from the new difference instead of the old value.
        const V a = x[2 * M - j], b = x[M + j];
        x[2 * M - j] = sub(a, b), x[M + j] = add(a, b);
    });
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<6>, X x, C factors, Put put)
{
    const auto [c, s] = factors;
    fold<3, V>(x);
    // References into the folded legs, not copies, so no leg may change until the last output has
    // been formed.
    const V &e = x[0], &o = x[3], &a = x[1], &b = x[5], &p = x[2], &q = x[4];
    put(Output<0>(), add(a, e));
    // Output 3 alternates the signs of the legs. After the fold o is x0-x3 and p is
    // (x1+x5)-(x2+x4), so o - p is x0-x1+x2-x3+x4-x5.
    put(Output<3>(), sub(o, p));
    // The first output of a pair gets plus i times the second sum, the other one minus. The sines
    // of even radices are positive, which puts output 5 before 1.
    put_pair<5, 1>(put, o + p * c, q * s);
    put_pair<4, 2>(put, e - a * c, b * s);
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<10>, X x, C factors, Put put)
{
    const auto [c1, s1, c2, s2] = factors;
    fold<5, V>(x);
    const V &e = x[0], &a1 = x[1], &a2 = x[2], &b1 = x[9], &b2 = x[8];
    const V &o = x[5], &p1 = x[4], &p2 = x[3], &q1 = x[6], &q2 = x[7];
    put(Output<0>(), add(add(a1, a2), e));
    put(Output<5>(), add(sub(p2, p1), o));
    put_pair<9, 1>(put, o + p1 * c1 + p2 * c2, q1 * s1 + q2 * s2);
    // Two cosines serve all angles through their signs: output 2 turns leg 1 by 72 degrees, cosine
    // c2, and leg 2 by 144 degrees, cosine -c1.
    put_pair<8, 2>(put, e + a1 * c2 - a2 * c1, b1 * s2 + b2 * s1);
    put_pair<7, 3>(put, o - p1 * c2 - p2 * c1, q1 * s2 - q2 * s1);
    put_pair<6, 4>(put, e - a1 * c1 + a2 * c2, b1 * s1 - b2 * s2);
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<12>, X x, C factors, Put put)
{
    const auto [c, s] = factors;
    fold<6, V>(x);
    const V &a1 = x[1], &a2 = x[2], &a3 = x[3], &b1 = x[11], &b2 = x[10];
    const V &o = x[6], &p1 = x[5], &p2 = x[4], &q1 = x[7], &q2 = x[8], &q3 = x[9];
    // Legs 3 and 9 need no factor in even outputs. At output 4 leg 3 makes one whole turn and is
    // added (e0, for outputs 0, 4 and 8); at output 2 it makes half a turn and is subtracted (e2,
    // for outputs 2, 6 and 10).
    const V e0 = add(x[0], a3), e2 = sub(x[0], a3), sum = add(a1, a2), difference = sub(a1, a2);
    put(Output<0>(), add(sum, e0));
    put(Output<6>(), sub(e2, difference));
    put_pair<11, 1>(put, o + p1 * c + p2 * s, q3 + q2 * c + q1 * s);
    // Here s serves as a cosine: sin 30 = cos 60 = 0.5. Leg 1 turns by 60 degrees and leg 2 by
    // 120, so their cosines are s and -s and the difference needs a single product.
    put_pair<10, 2>(put, e2 + difference * s, add(b1, b2) * c);
    // At output 3 the legs turn by quarter turns, so every factor is 0, 1 or -1 and no product is
    // left.
    put_pair<9, 3>(put, sub(o, p2), sub(q1, q3));
    put_pair<8, 4>(put, e0 - sum * s, sub(b1, b2) * c);
    put_pair<7, 5>(put, o - p1 * c + p2 * s, q3 - q2 * c + q1 * s);
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<14>, X x, C factors, Put put)
{
    const auto [c1, s1, c2, s2, c3, s3] = factors;
    fold<7, V>(x);
    const V &e = x[0], &a1 = x[1], &a2 = x[2], &a3 = x[3], &b1 = x[13], &b2 = x[12], &b3 = x[11];
    const V &o = x[7], &p1 = x[6], &p2 = x[5], &p3 = x[4], &q1 = x[8], &q2 = x[9], &q3 = x[10];
    put(Output<0>(), add(add(a1, a3), add(a2, e)));
    put(Output<7>(), sub(add(p2, o), add(p1, p3)));
    put_pair<13, 1>(put, o + p3 * c3 + p1 * c1 + p2 * c2, q1 * s1 + q3 * s3 + q2 * s2);
    put_pair<12, 2>(put, e - a2 * c3 - a3 * c1 + a1 * c2, b2 * s3 + b1 * s2 + b3 * s1);
    put_pair<11, 3>(put, o - p3 * c2 - p2 * c1 + p1 * c3, q1 * s3 + q2 * s1 - q3 * s2);
    put_pair<10, 4>(put, e - a2 * c1 - a1 * c3 + a3 * c2, b1 * s3 - b2 * s1 - b3 * s2);
    // Output 5 comes first because this sine sum is negated: leg 1 turns by 5/14, whose sine is
    // s2, and enters as -q1 * s2. Swapping the two outputs means negating the whole sum.
    put_pair<5, 9>(put, o - p1 * c2 - p2 * c3 + p3 * c1, q2 * s3 - q3 * s1 - q1 * s2);
    put_pair<8, 6>(put, e - a3 * c3 - a1 * c1 + a2 * c2, b1 * s1 - b2 * s2 + b3 * s3);
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<18>, X x, C factors, Put put)
{
    const auto [c1, s1, c2, s2, c3, s3, c4, s4] = factors;
    fold<9, V>(x);
    const V &e = x[0], &a1 = x[1], &a2 = x[2], &a3 = x[3], &a4 = x[4], &b1 = x[17], &b2 = x[16], &b3 = x[15], &b4 = x[14];
    const V &o = x[9], &p1 = x[8], &p2 = x[7], &p3 = x[6], &p4 = x[5], &q1 = x[10], &q2 = x[11], &q3 = x[12], &q4 = x[13];
    // Leg 3 turns by sixths only, so its part is shared. Its cosine is -c3 at outputs 2 and 4
    // (e3), c3 at 1, 5 and 7 (o3), 1 at 0 and 6 (e0), and -1 at 3 and 9 (o0).
    const V e3 = e - a3 * c3, o3 = o + p3 * c3, b3s3 = b3 * s3, a124 = add(add(a1, a4), a2), e0 = add(a3, e), o0 = sub(o, p3);
    put(Output<0>(), add(a124, e0));
    put(Output<9>(), add(add(p4, p2), sub(o0, p1)));
    put_pair<17, 1>(put, add(o3, p1 * c1 + p4 * c4 + p2 * c2), q1 * s1 + q2 * s2 + q4 * s4 + q3 * s3);
    put_pair<16, 2>(put, add(a1 * c2 - a4 * c1 + a2 * c4, e3), b4 * s1 + b3 * s3 + b1 * s2 + b2 * s4);
    put_pair<15, 3>(put, o0 + sub(sub(p1, p2), p4) * c3, sub(add(q1, q2), q4) * s3);
    // b3s3 is a stored value and therefore already rounded, while the pair 16, 2 fuses b3 * s3
    // into its sum. Exchanging the two spellings can change the last bits.
    put_pair<4, 14>(put, add(a4 * c2 - a2 * c1 + a1 * c4, e3), b3s3 + b4 * s2 - b1 * s4 - b2 * s1);
    put_pair<5, 13>(put, add(o3, p4 * c2 - p2 * c1 - p1 * c4), q2 * s1 + q3 * s3 - q4 * s2 - q1 * s4);
    put_pair<12, 6>(put, e0 - a124 * c3, sub(add(b4, b1), b2) * s3);
    const V a7 = o3 - p4 * c1 - p1 * c2 + p2 * c4, b7 = q2 * s4 + q4 * s1;
    // The forms differ in one product: the fused one subtracts q3 * s3 without rounding it first,
    // the other rounds it through V. The product with s2 is fused in both.
    if constexpr (F == Form::fused) put_pair<7, 11>(put, a7, b7 - q3 * s3 - q1 * s2);
    else put_pair<7, 11>(put, a7, sub(b7, V(q3 * s3)) - q1 * s2);
    // This starts from e and not from e3, because a3 * c3 enters only after the products of a4 and
    // a1. Using e3 would give the same sum with other roundings.
    put_pair<8, 10>(put, e + a4 * c4 - a1 * c1 - a3 * c3 + a2 * c2, sub(b2 * s2 + b4 * s4 - b1 * s1, b3s3));
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<20>, X x, C factors, Put put)
{
    const auto [c1, s1, c2, s2] = factors;
    fold<10, V>(x);
    const V &a1 = x[1], &a2 = x[2], &a3 = x[3], &a4 = x[4], &a5 = x[5], &b1 = x[19], &b2 = x[18], &b3 = x[17], &b4 = x[16];
    const V &o = x[10], &p1 = x[9], &p2 = x[8], &p3 = x[7], &p4 = x[6], &q1 = x[11], &q2 = x[12], &q3 = x[13], &q4 = x[14], &q5 = x[15];

    // At multiples of 4, legs 1 and 4 have equal cosines and opposite sines: at output 4 they turn
    // by 72 and 288 degrees. So a1 and a4 are added and b1 and b4 subtracted, and likewise for
    // legs 2 and 3.
    const V e0 = add(x[0], a5), a14 = add(a1, a4), a23 = add(a2, a3), b14 = sub(b1, b4), b23 = sub(b2, b3);
    put(Output<0>(), add(add(a14, e0), a23));
    put_pair<16, 4>(put, e0 - a23 * c2 + a14 * s1, b23 * s2 + b14 * c1);
    put_pair<8, 12>(put, e0 + a23 * s1 - a14 * c2, b23 * c1 - b14 * s2);

    // At outputs 2, 6, 10, 14 and 18 it is the other way round. Output 2 turns legs 1 and 4 by 36
    // and 144 degrees, with opposite cosines and equal sines, and leg 5 by half a turn, hence the
    // minus in e2.
    const V e2 = sub(x[0], a5), a1_4 = sub(a1, a4), a2_3 = sub(a2, a3), b1_4 = add(b1, b4), b2_3 = add(b2, b3);
    put(Output<10>(), sub(add(e2, a2_3), a1_4));
    put_pair<18, 2>(put, e2 + a1_4 * c2 + a2_3 * s1, b2_3 * c1 + b1_4 * s2);
    put_pair<14, 6>(put, e2 - a2_3 * c2 - a1_4 * s1, b1_4 * c1 - b2_3 * s2);

    put_pair<15, 5>(put, sub(add(p4, o), p2), add(sub(q5, q3), q1));
    // Outputs 1 and 9 share these sums. Leg j turns by j/20 at output 1 and by j/2 - j/20 at
    // output 9, so going from one to the other flips the cosines of odd legs and the sines of even
    // ones.
    const V even1 = o + p2 * c2 + p4 * s1, odd1 = p1 * c1 + p3 * s2, even_sine1 = q2 * s2 + q4 * c1, odd_sine1 = q5 + q1 * s1 + q3 * c2;
    put_pair<19, 1>(put, add(even1, odd1), add(even_sine1, odd_sine1));
    put_pair<11, 9>(put, sub(even1, odd1), sub(odd_sine1, even_sine1));
    // odd3 has the opposite sign of what output 3 needs: there leg 1 turns by 54 degrees with
    // cosine +s2, yet enters as -p1 * s2. So output 3 subtracts odd3 and output 7 adds it.
    const V even3 = o - p4 * c2 - p2 * s1, odd3 = p3 * c1 - p1 * s2, even_sine3 = q4 * s2 - q2 * c1, odd_sine3 = q5 - q1 * c2 - q3 * s1;
    put_pair<3, 17>(put, sub(even3, odd3), add(odd_sine3, even_sine3));
    put_pair<7, 13>(put, add(even3, odd3), sub(odd_sine3, even_sine3));
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<9>, X x, C factors, Put put)
{
    const auto [c1, s1, c2, s2, c3, s3, c4, s4] = factors;
    const V a1 = add(x[1], x[8]), a2 = add(x[2], x[7]), a3 = add(x[3], x[6]), a4 = add(x[4], x[5]);
    const V b1 = sub(x[1], x[8]), b2 = sub(x[2], x[7]), b3 = sub(x[3], x[6]), b4 = sub(x[4], x[5]);
    // Leg 3 turns by thirds: e serves outputs 0 and 3, where it makes whole turns, and third the
    // others. c3 is -0.5 here, so its product is added.
    const V third = x[0] + a3 * c3, sine_third = b3 * s3, e = add(a3, x[0]), a124 = add(add(a2, a1), a4);
    put(Output<0>(), add(a124, e));
    put_pair<1, 8>(put, third + a1 * c1 + a2 * c2 + a4 * c4, sine_third + b1 * s1 + b2 * s2 + b4 * s4);
    // The first outputs of the pairs that use sine_third are 1, 7 and 4, all 1 modulo 3, so it
    // enters each with a plus. Writing 2 before 7 would need every sine term negated.
    put_pair<7, 2>(put, third + a1 * c2 + a2 * c4 + a4 * c1, sine_third - b1 * s2 - b2 * s4 + b4 * s1);
    put_pair<4, 5>(put, third + a1 * c4 + a2 * c1 + a4 * c2, sine_third + b1 * s4 - b2 * s1 - b4 * s2);
    put_pair<3, 6>(put, e + a124 * c3, add(sub(b1, b2), b4) * s3);
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<16>, X x, C factors, Put put)
{
    constexpr bool rounded = F == Form::rounded;
    // The binding needs a name for each of the four factors. The last equals h, since sine and
    // cosine of 45 degrees are the same.
    const auto [c, s, h, unused] = factors;
    unroll<8>([&](auto j) INLINED { add_and_sub(x[j], x[j + 8], x[j], x[j + 8]); });
    // The sums are halved once more: x[0] to x[3] now serve outputs 0, 4, 8 and 12, x[4] to x[7]
    // outputs 2, 6, 10 and 14, and x[8] to x[15] still hold the first differences for the odd
    // outputs.
    unroll<4>([&](auto j) INLINED { add_and_sub(x[j], x[j + 4], x[j], x[j + 4]); });
    const V odd = add(x[1], x[3]), even = add(x[0], x[2]);
    put(Output<0>(), add(odd, even));
    put(Output<8>(), sub(even, odd));
    put_pair<12, 4>(put, sub(x[0], x[2]), sub(x[1], x[3]));
    V a, b, a_, b_;
    // a is x[4] + (x[5] - x[7]) * h and a_ the same with a minus, so outputs 2 and 6 share one
    // product; b and b_ do this for the sines.
    add_and_sub<rounded>(x[4], sub(x[5], x[7]), h, a, a_);
    add_and_sub<rounded>(x[6], add(x[5], x[7]), h, b, b_);
    put_pair<14, 2>(put, a, b);
    put_pair<6, 10>(put, a_, b_);

    const V p1 = sub(x[9], x[15]), q1 = add(x[9], x[15]), p3 = sub(x[11], x[13]), q3 = add(x[11], x[13]);
    // The four variables are used again, so the pairs 14, 2 and 6, 10 must be put before this.
    add_and_sub<rounded>(x[8], sub(x[10], x[14]), h, a, a_);
    add_and_sub<rounded>(x[12], add(x[10], x[14]), h, b, b_);
    const V a1 = p1 * c + p3 * s, b1 = q3 * c + q1 * s, a3 = p1 * s - p3 * c, b3 = q3 * s - q1 * c;
    put_pair<15, 1>(put, add(a, a1), add(b, b1));
    put_pair<7, 9>(put, sub(a, a1), sub(b, b1));
    put_pair<11, 5>(put, sub(a_, a3), sub(b_, b3));
    put_pair<3, 13>(put, add(a_, a3), add(b_, b3));
}

// R = 3M, M prime to 3: the legs in M groups of three, group g of which begins with leg 3g. The first ones stay, the other two
// become their sum and their difference, so that no factor is needed between the transforms of length 3 and M.
template <int M, class V, class X> struct Threes {
    X x;

    INLINE explicit Threes(X legs) : x(legs)
    {
        // Constructing the object already changes the legs in place, so it may happen only once
        // per set of legs. The difference is leg 3g+2M minus leg 3g+M, and the signs of all sine
        // terms of d rest on that order.
        unroll<M>([&](auto g) INLINED { add_and_sub(difference(g), sum(g), sum(g), difference(g)); });
    }
    INLINE V& head(int g) const { return x[3 * g]; }
    // Indices wrap at 3M: for M = 5, group 4 has its head at 12, its sum at 17 - 15 = 2 and its
    // difference at 22 - 15 = 7. As M is prime to 3, the groups share no leg.
    INLINE V& sum(int g) const { return x[(3 * g + M) % (3 * M)]; }
    INLINE V& difference(int g) const { return x[(3 * g + 2 * M) % (3 * M)]; }

    INLINE void fold(int g, int h) const  // group g becomes the sum of both, h the difference
    {
        add_and_sub(head(g), head(h), head(g), head(h));
        add_and_sub(sum(g), sum(h), sum(g), sum(h));
        add_and_sub(difference(g), difference(h), difference(g), difference(h));
    }
};

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<15>, X x, C factors, Put put)
{
    // The last four are products with t, such as ts1 = t * s1 = 0.866 * 0.951 = 0.824, so that a
    // difference is multiplied once and not twice.
    const auto [half, t, c1, s1, c2, s2, ts1, tc2, ts2, tc1] = factors;
    const Threes<5, V, X> legs(x);
    const V &h0 = legs.head(0), &g0 = legs.sum(0), &d0 = legs.difference(0);
    const V h14 = add(legs.head(4), legs.head(1)), h23 = add(legs.head(2), legs.head(3)), h41 = sub(legs.head(4), legs.head(1));
    const V g14 = add(legs.sum(4), legs.sum(1)), g23 = add(legs.sum(2), legs.sum(3)), g41 = sub(legs.sum(4), legs.sum(1));
    const V d14 = add(legs.difference(4), legs.difference(1)), d23 = add(legs.difference(2), legs.difference(3)),
            d41 = sub(legs.difference(4), legs.difference(1));
    const V h32 = sub(legs.head(3), legs.head(2)), g32 = sub(legs.sum(3), legs.sum(2)), d32 = sub(legs.difference(3), legs.difference(2));

    // At multiples of 3 the three legs of a group turn alike, so head and sum are simply added and
    // the differences drop out. What remains is a transform of length 5 over the groups.
    const V e0 = add(g0, h0), e14 = add(g14, h14), e23 = add(g23, h23), e32 = add(g32, h32), e41 = add(g41, h41);
    put(Output<0>(), add(add(e14, e0), e23));
    // Group 1 begins with leg 3, which at output 3 turns by 9/15, or 216 degrees; its cosine is
    // -0.809, hence -c2 for e14.
    put_pair<3, 12>(put, e0 - e14 * c2 + e23 * c1, e32 * s1 - e41 * s2);
    put_pair<6, 9>(put, e0 - e23 * c2 + e14 * c1, e32 * s2 + e41 * s1);
    put_pair<10, 5>(put, add(add(h14, h0), h23) - add(add(g14, g0), g23) * half, add(add(d14, d0), d23) * t);

    // Cosine -0.5 of a third of a turn is applied to the sums once, here, for all outputs that are
    // multiples of neither 3 nor 5.
    const V a0 = h0 - g0 * half, a14 = h14 - g14 * half, a23 = h23 - g23 * half, b32 = h32 - g32 * half, b41 = h41 - g41 * half;
    const V dt = d0 * t;
    const V r2 = a0 - a14 * c2 + a23 * c1, j2 = d41 * ts2 - d32 * ts1, k2 = b41 * s2 - b32 * s1, l2 = dt + d23 * tc1 - d14 * tc2;
    // Outputs 2 and 7 are equal modulo 5 but opposite modulo 3, so only the parts from the
    // differences, j2 and l2, change sign between the pairs.
    put_pair<2, 13>(put, add(r2, j2), sub(k2, l2));
    put_pair<7, 8>(put, sub(r2, j2), add(k2, l2));

    // Outputs 1 and 14 have a sine sum each, which are added up in another order.
    const V r1 = a0 - a23 * c2 + a14 * c1, j1 = d41 * ts1 + d32 * ts2, l1 = dt - d23 * tc2 + d14 * tc1;
    V k1, other;
    // k1 + l1 and other are the same sum in exact arithmetic; only the order of the roundings
    // differs.
    if constexpr (F == Form::fused) k1 = b32 * s2 + b41 * s1, other = l1 + b41 * s1 + b32 * s2;
    else {
        const V product = b41 * s1;
        k1 = add(V(b32 * s2), product), other = add(l1, product) + b32 * s2;
    }
    put_pair<4, 11>(put, add(j1, r1), sub(l1, k1));
    const V a = sub(r1, j1), one = add(k1, l1);
    // In this branch both outputs get the one sum. Otherwise the direction decides which output
    // gets which rounding.
    if constexpr (takes_sums<Put, V>) put_pair<1, 14>(put, a, one);
    else {
        put(Output<1>(), add_i(a, factors.direction == Direction::forward ? one : other));
        put(Output<14>(), sub_i(a, factors.direction == Direction::forward ? other : one));
    }
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<21>, X x, C factors, Put put)
{
    const auto [half, t, c1, s1, c2, s2, c3, s3, ts1, tc2, ts2, tc3, ts3, tc1] = factors;
    const Threes<7, V, X> legs(x);
    // Groups 1 to 3 become sums with their partners 6 to 4, and the partners keep the differences:
    // group 6 holds 1 minus 6, group 5 holds 2 minus 5. That is why b1 and o1 below come from
    // group 6.
    unroll<3>([&](auto g) INLINED { legs.fold(g + 1, 6 - g); });
    const V &h0 = legs.head(0), &h1 = legs.head(1), &h2 = legs.head(2), &h3 = legs.head(3);
    const V &g0 = legs.sum(0), &g1 = legs.sum(1), &g2 = legs.sum(2), &g3 = legs.sum(3);
    const V &d0 = legs.difference(0), &d1 = legs.difference(1), &d2 = legs.difference(2), &d3 = legs.difference(3);
    const V &h4 = legs.head(4), &h5 = legs.head(5), &h6 = legs.head(6), &g4 = legs.sum(4), &g5 = legs.sum(5), &g6 = legs.sum(6);
    const V &d4 = legs.difference(4), &d5 = legs.difference(5), &d6 = legs.difference(6);

    {
        const V e0 = add(g0, h0), e1 = add(h1, g1), e2 = add(h2, g2), e3 = add(h3, g3);
        const V o1 = add(h6, g6), o2 = add(h5, g5), o3 = add(h4, g4);
        put(Output<0>(), add(add(e2, e3), add(e1, e0)));
        put_pair<3, 18>(put, e0 - e1 * c3 - e3 * c2 + e2 * c1, o2 * s1 - o3 * s2 - o1 * s3);
        put_pair<6, 15>(put, e0 - e2 * c2 - e3 * c3 + e1 * c1, o2 * s2 + o3 * s3 + o1 * s1);
        put_pair<9, 12>(put, e0 - e1 * c2 - e2 * c3 + e3 * c1, o2 * s3 + o3 * s1 - o1 * s2);
    }
    const V a7 = add(add(h2, h3), add(h1, h0)) - add(add(g2, g3), add(g1, g0)) * half;
    put_pair<7, 14>(put, a7, add(add(d1, d0), add(d2, d3)) * t);

    const V a0 = h0 - g0 * half, a1 = h1 - g1 * half, a2 = h2 - g2 * half, a3 = h3 - g3 * half;
    const V b1 = h6 - g6 * half, b2 = h5 - g5 * half, b3 = h4 - g4 * half, dt = d0 * t;
    const V r1 = a0 + a1 * c1 - a3 * c3 - a2 * c2, r2 = a0 - a2 * c3 + a3 * c1 - a1 * c2, r4 = a0 - a1 * c3 + a2 * c1 - a3 * c2;
    const V u1 = d5 * ts2 + d6 * ts1 + d4 * ts3, u2 = d5 * ts3 + d4 * ts1 - d6 * ts2, u4 = d4 * ts2 - d5 * ts1 + d6 * ts3;
    // d0 * t is written out in v1 because it is fused there as the third term; v2 and v4 take the
    // rounded dt.
    const V v1 = d1 * tc1 - d2 * tc2 + d0 * t - d3 * tc3, v2 = dt + d3 * tc1 - d1 * tc2 - d2 * tc3;
    // The part of d0 is positive when the first output of the pair is 1 modulo 3, as 1, 13, 19 and
    // 16 are. v4 goes with 17 and 11, which are 2 modulo 3, so dt is subtracted.
    const V v4 = sub(d3 * tc2 - d2 * tc1, dt) + d1 * tc3;
    const V w1 = b2 * s2 + b1 * s1 + b3 * s3, w2 = b1 * s2 - b2 * s3 - b3 * s1, w4 = b3 * s2 + b1 * s3 - b2 * s1;
    put_pair<1, 20>(put, add(r1, u1), sub(v1, w1));
    put_pair<13, 8>(put, sub(r1, u1), add(w1, v1));
    put_pair<19, 2>(put, add(r2, u2), add(w2, v2));
    put_pair<16, 5>(put, sub(r2, u2), sub(v2, w2));
    put_pair<17, 4>(put, sub(r4, u4), sub(v4, w4));
    put_pair<11, 10>(put, add(r4, u4), add(v4, w4));
}

// Radix 24 from groups that are folded once: the even outputs come of groups 0 to 3, the odd ones of groups 4 to 7.
template <Form F, class V, class X, class C, class Put> INLINE void put_even_24(const Threes<8, V, X>& legs, C factors, Put put)
{
    const auto [half, t, c, ct] = factors;
    {
        // These sums must be taken before the fold below, after which head(0) already contains
        // group 2.
        const V e0 = add(legs.head(0), legs.sum(0)), e1 = add(legs.head(1), legs.sum(1));
        const V e2 = add(legs.head(2), legs.sum(2)), e3 = add(legs.head(3), legs.sum(3));
        const V odd = add(e1, e3), even = add(e0, e2);
        put(Output<0>(), add(odd, even));
        put(Output<12>(), sub(even, odd));
    }
    unroll<2>([&](auto g) INLINED { legs.fold(g, g + 2); });
    const V &h0 = legs.head(0), &h1 = legs.head(1), &h2 = legs.head(2), &h3 = legs.head(3);
    const V &g0 = legs.sum(0), &g1 = legs.sum(1), &g2 = legs.sum(2), &g3 = legs.sum(3);
    const V &d0 = legs.difference(0), &d1 = legs.difference(1), &d2 = legs.difference(2), &d3 = legs.difference(3);
    put_pair<6, 18>(put, add(h2, g2), add(h3, g3));
    put_pair<16, 8>(put, add(h0, h1) - add(g0, g1) * half, add(d0, d1) * t);
    // The operands of the second difference are swapped so that its product can be added: (h0 -
    // h1) - (g0 - g1) / 2.
    put_pair<4, 20>(put, sub(h0, h1) + sub(g1, g0) * half, sub(d0, d1) * t);
    V a, b, a_, b_;
    // The difference of group 3 lands in the cosine part of group 2: a quarter turn for the group
    // and the i of its own sine multiply to a real factor.
    add_and_sub<F == Form::rounded>(h2 - g2 * half, d3, t, a, a_);
    add_and_sub<F == Form::rounded>(h3 - g3 * half, d2, t, b, b_);
    put_pair<22, 2>(put, a_, b);
    put_pair<14, 10>(put, a, b_);
}

template <Form F, class V, class X, class C, class Put> INLINE void put_odd_24(const Threes<8, V, X>& legs, C factors, Put put)
{
    constexpr bool rounded = F == Form::rounded;
    const auto [half, t, c, ct] = factors;
    const V &h0 = legs.head(4), &h1 = legs.head(5), &h2 = legs.head(6), &h3 = legs.head(7);
    const V &g0 = legs.sum(4), &g1 = legs.sum(5), &g2 = legs.sum(6), &g3 = legs.sum(7);
    const V &d0 = legs.difference(4), &d1 = legs.difference(5), &d2 = legs.difference(6), &d3 = legs.difference(7);
    // Groups 5 and 7 turn by odd eighths, so both have factors of size c. At output 3 their
    // cosines are -c and c (135 and 45 degrees), hence 7 minus 5 in hd and gd, while the sines are
    // equal.
    const V hs = add(h1, h3), gs = add(g1, g3), hd = sub(h3, h1), gd = sub(g3, g1);
    V a, b, a_, b_, p, q, p_, q_;
    add_and_sub<rounded>(add(h0, g0), add(hd, gd), c, a, a_);
    add_and_sub<rounded>(add(h2, g2), add(hs, gs), c, b, b_);
    put_pair<3, 21>(put, a, b_);
    put_pair<15, 9>(put, a_, b);

    // V makes the product with c a rounded value before the term with ct is added to it and
    // subtracted from it.
    add_and_sub<rounded>(V((hs - gs * half) * c), sub(d1, d3), ct, p, p_);
    add_and_sub<rounded>(V((hd - gd * half) * c), add(d1, d3), ct, q, q_);
    add_and_sub<rounded>(h0 - g0 * half, d2, t, a, a_);
    add_and_sub<rounded>(h2 - g2 * half, d0, t, b, b_);
    put_pair<23, 1>(put, sub(a, q_), add(b_, p_));
    put_pair<13, 11>(put, add(a, q_), sub(p_, b_));
    put_pair<19, 5>(put, add(a_, q), sub(b, p));
    put_pair<7, 17>(put, sub(a_, q), add(b, p));
}

template <Form F, class V, class X, class C, class Put> INLINE void butterfly(Radix<24>, X x, C factors, Put put)
{
    const Threes<8, V, X> legs(x);
    // Leg 3g+12 differs from leg 3g by half a turn at odd outputs and by none at even ones, so
    // sums and differences of groups g and g+4 separate the two. put_even_24 folds groups 0 to 3
    // again in place, but put_odd_24 reads only groups 4 to 7.
    unroll<4>([&](auto g) INLINED { legs.fold(g, g + 4); });
    put_even_24<F>(legs, factors, put);
    put_odd_24<F>(legs, factors, put);
}

}  // namespace
}  // namespace VFFT
