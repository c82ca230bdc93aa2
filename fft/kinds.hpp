// Directions and kinds of transforms, for planners and codelets alike.
#pragma once
#include "fft/prec.hpp"

namespace VFFT {

enum class Direction { forward, backward };
enum class R2rKind : u32 { r2hc, hc2r, dht, redft00, redft01, redft10, redft11, rodft00, rodft01, rodft10, rodft11 };

}  // namespace VFFT
