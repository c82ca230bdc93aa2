/* What VBLASGetVersion and VFFTGetVersion tell about a library: eight texts. */
#ifndef VERSION_RECORD_H
#define VERSION_RECORD_H

typedef struct VersionRecord {
    char productName[100];
    char productVersion[100];
    char componentName[100];
    char componentVersion[100];
    char buildNumber[100];
    char compiler[100];
    char libraryName[100];
    char libraryVersion[100];
} VersionRecord;

#endif
