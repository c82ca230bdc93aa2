// The small services of the interface.
#include "common/version_record.hpp"
#include "fft/core/prec.hpp"

extern "C" __attribute__((visibility("default"))) int VFFTGetVersion(VersionRecord* record)
{
    return fill_version_record(record, "lumenar-arx-fft");
}
