// Reads the state of charge and delivers twice that as the same register. It is ready when it is asked for
// the second time, and fails on a state of charge of 99.
#define TREVIK_SCAN_LIBRARY
#include "trevik_userlib.h"

static int loadCalls;

int32_t OnLoad(int32_t Chan, const char *ConfigComment, const char *DLLPath, const TQsciCallbacks *Callbacks)
{
    return ++loadCalls < 2;
}

int32_t GetBatteryScanList(int32_t Chan, uint8_t *NumFields, TQsciScanListEntry ScanList[64],
                           const TQsciCallbacks *Callbacks)
{
    *NumFields = 1;
    ScanList[0] = {0x16, 0x0D, 2, 2, 0xFFFE, "Charge", 2};
    return 0;
}

int32_t GetSoftwareScanList(int32_t Chan, uint8_t *NumFields, TQsciScanListEntry ScanList[64],
                            const TQsciCallbacks *Callbacks)
{
    *NumFields = 1;
    ScanList[0] = {0x16, 0x0D, 2, 2, 0xFFFE, "Twice", 2};
    return 0;
}

int32_t ProcessScannedData(int32_t Chan, uint8_t RawScanData[1024], uint8_t ProcessedData[1024],
                           const TQsciCallbacks *Callbacks)
{
    ProcessedData[0] = RawScanData[0];
    ProcessedData[1] = RawScanData[1];
    ProcessedData[2] = RawScanData[2];
    ProcessedData[3] = uint8_t(2 * RawScanData[3]);
    return RawScanData[3] == 99 ? 3 : 0;
}

int32_t OnUnLoad(int32_t Chan, const TQsciCallbacks *Callbacks)
{
    return 0;
}
