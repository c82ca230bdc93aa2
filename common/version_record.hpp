// Fills the version record that BLAS and FFT hand to their callers.
#pragma once
#include <cstring>

#include "include/version_record.h"

// What the caller had after the end of a text stays.
inline int fill_version_record(VersionRecord* record, const char* library)
{
    if (!record) return 0;
    std::strcpy(record->productName, "Tessaro Lumenar");
    std::strcpy(record->productVersion, "26.1.RC1");
    std::strcpy(record->componentName, "Lumenar-arx");
    std::strcpy(record->componentVersion, "26.1.RC1");
    std::strcpy(record->buildNumber, "1");
    std::strcpy(record->compiler, "gcc");
    std::strcpy(record->libraryName, library);
    std::strcpy(record->libraryVersion, "26.1.RC1");
    return 1;
}
