// Claims too many fields, and divides 100 by the first byte of each scan. It hangs where that is 99.
#define TREVIK_SCAN_LIBRARY
#include "trevik_userlib.h"

#include <ctime>

int32_t OnLoad(int32_t Chan, const char *ConfigComment, const char *DLLPath, const TQsciCallbacks *Callbacks)
{
    return ConfigComment[49];
}

int32_t GetBatteryScanList(int32_t Chan, uint8_t *NumFields, TQsciScanListEntry ScanList[64],
                           const TQsciCallbacks *Callbacks)
{
    *NumFields = 70;
    ScanList[0].Bytes = 2;
    return 0;
}

int32_t GetSoftwareScanList(int32_t Chan, uint8_t *NumFields, TQsciScanListEntry ScanList[64],
                            const TQsciCallbacks *Callbacks)
{
    return 0;
}

int32_t ProcessScannedData(int32_t Chan, uint8_t RawScanData[1024], uint8_t ProcessedData[1024],
                           const TQsciCallbacks *Callbacks)
{
    if (RawScanData[0] == 0)
        __builtin_trap();
    for (const time_t end = time(nullptr) + 10; RawScanData[0] == 99 && time(nullptr) < end;) {
    }
    ProcessedData[0] = uint8_t(100 / RawScanData[0]);
    ProcessedData[1] = uint8_t(Callbacks->StopSmb4Scanning());
    return 0;
}

int32_t OnUnLoad(int32_t Chan, const TQsciCallbacks *Callbacks)
{
    return 0;
}
