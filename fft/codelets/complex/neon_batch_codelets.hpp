// The NEON codelets of one radix for whole batches: two transforms in each vector.
#pragma once
#include "fft/codelets/complex/batches.hpp"
#include "fft/codelets/complex/neon_columns.hpp"

#include "fft/codelets/butterflies/two_rounds.hpp"

namespace VFFT {
namespace {

// Transforms whose elements lie in rows. They are stored by twos, as they are loaded. An odd last transform is its own partner.
template <int R, Direction D> __attribute__((noinline)) void run_rows(Batch batch, const Cpx* in, Cpx* out)
{
    auto [howmany, in_apart, out_apart] = batch;
    with_factors<Pair, R>(D, [&](auto factors) INLINED {
        for (; howmany > 0; howmany -= 2) {
            if (howmany == 1) in_apart = out_apart = 0;
            const Cpx* const in2 = in + in_apart;
            Cpx* const out2 = out + out_apart;
            PairedLegs<R, TwoNumbers> legs;
            registers<TwoNumbers, R>([&](auto y) INLINED {
                transform<R, Form::fused, TwoNumbers>([&](auto k) INLINED { return legs(k, in + k, in2 + k); }, factors,
                    [&](auto k, TwoNumbers result) INLINED { y[D == Direction::forward ? k : (R - k) % R] = result; });
                unroll<R / 2>([&](auto i) INLINED {
                    store(out + 2 * i, first_ones(y[2 * i], y[2 * i + 1]));
                    store(out2 + 2 * i, second_ones(y[2 * i], y[2 * i + 1]));
                });
                if constexpr (R % 2) store_apart(out + R - 1, out2 + R - 1, y[R - 1]);
            });
            in += 2 * in_apart, out += 2 * out_apart;
        }
    });
}

}  // namespace

template <int R, Direction D> void NeonBatchCodelets<R, D>::all(const Batch& batch, const Cpx* in, Cpx* out, i64 is, i64 os)
{
    if (is == 1 && os == 1) run_rows<R, D>(batch, in, out);
    else run_columns<R, Access::apart, Twiddles::none>(D, {1, batch.howmany, {is, batch.in_distance}, {os, batch.out_distance}}, in, out);
}

}  // namespace VFFT

#define COMPILE_CODELETS(radix)                                               \
    template struct VFFT::NeonBatchCodelets<radix, VFFT::Direction::forward>; \
    template struct VFFT::NeonBatchCodelets<radix, VFFT::Direction::backward>;
