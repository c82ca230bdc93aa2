// The version record that BLAS and FFT fill for their callers: eight text fields of 100 characters.
#pragma once
#include <cstring>

struct VersionRecord {
    char field[8][100];
};

// What lies behind the end of a text stays as the caller had it.
inline int fill_version_record(VersionRecord* record, const char* library)
{
    if (!record) return 0;
    const char* const texts[8] = {"Tessaro Lumenar", "26.1.RC1", "Lumenar-arx", "26.1.RC1", "1", "gcc", library, "26.1.RC1"};
    for (int i = 0; i < 8; ++i) std::strcpy(record->field[i], texts[i]);
    return 1;
}
