#pragma once

#include "records/numbers.h"

#include <cstddef>

namespace records {

#pragma pack(push, 1)

// One frequency of an impedance sweep, at the start of a status record's aux_data.
struct TFRADataPoint {
    i32 TestTime, StepTime; // seconds; tenths of a second from the EDA board
    float TestVoltage;
    float FRAFreq;
    float g_fOCP;
    float fZreal, fZImag;
    i32 nRelayCmd, nVSenseCmd, nISenseCmd;
    float fIRangeShunt, fVSenseGain, fISenseGain;
    i32 nVSensePath, unBatchLo, nBFreq, nBHalfClk, unFreqLo, unFreqHi, unBLatchHi;
    float fVoltMag, fCurrMag;
};

#pragma pack(pop)

static_assert(sizeof(TFRADataPoint) == 88 && offsetof(TFRADataPoint, fZreal) == 20);
static_assert(offsetof(TFRADataPoint, fIRangeShunt) == 40 && offsetof(TFRADataPoint, fVoltMag) == 80);

// Flags1 of the records of a spectrum's step.
inline constexpr u8 impedanceRecord = 4;

// RF2 of the reports that the PC writes while a channel stands at an FRA step. They hold no TFRADataPoint.
inline constexpr u8 analyzerReportReason = 201;

} // namespace records
