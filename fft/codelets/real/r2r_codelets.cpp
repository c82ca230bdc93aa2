#include "fft/codelets/real/r2r_codelets.hpp"

namespace VFFT {
namespace {

template <R2rKind kind> R2rCodelets find(i64 n)
{
    R2rCodelets codelets = find_r2r_rows<kind>(n);
    codelets.neighbours = find_r2r_neighbours<kind>(n);
    return codelets;
}

}  // namespace

R2rCodelets find_r2r_codelets(R2rKind kind, i64 n)
{
    using enum R2rKind;
    switch (r2r_origin(kind)) {
        case r2hc:
            return find<r2hc>(n);
        case hc2r:
            return find<hc2r>(n);
        case redft00:
            return find<redft00>(n);
        case redft01:
            return find<redft01>(n);
        case redft10:
            return find<redft10>(n);
        case redft11:
            return find<redft11>(n);
        case rodft00:
            return find<rodft00>(n);
        default:
            return {};
    }
}

}  // namespace VFFT
