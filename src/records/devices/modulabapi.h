#pragma once

// What the library "ModuLabAPI.so" in the root folder exports, so that ModuLab analyzers can be driven.
// This header is also C. Build it with cc -shared -fPIC -o ModuLabAPI.so FILE
// The tester runs a copy of it until it ends, so a new version counts from its next start.
//
// Every function returns null, or the UTF-8 text of an error, which stays valid until the next call. The
// calls come one at a time, but from changing threads, and each must return even when its instrument is gone.
// A flag is 0 or 1; texts are zero-terminated UTF-16, and paths are this machine's own.
//
// The first sweep calls ModuLab_SetMode and CreateInstrument. Each one asks IsConnected, calls Connect if it
// is not, then Start, and asks GetState until that is no longer ModuLabRunning. Stop, Disconnect and Release
// end it early.

#include <stdint.h>
#include <uchar.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct ModuLabInstrument ModuLabInstrument;

// As the instrument measures it, without the factors of an external booster.
typedef struct ModuLabResult {
    double time;
    double potential, voltageGain, current;
    double frequency; // not a number for a result that is no point of a spectrum
    double rangeIndex;
    double impedance[2], acVoltage[2], acCurrent[2]; // the real part first
} ModuLabResult;

enum { ModuLabFinished = 1, ModuLabRunning = 2 }; // any other state is a failure

// On any thread, also from within a call, but never after ModuLab_Release has returned.
typedef void ModuLabNewResults(void *context, const ModuLabResult *results, int32_t count);

// Before an instrument is created. A virtual one is simulated by the library.
const char *ModuLab_SetMode(int32_t programMode, int32_t isVirtual);
const char *ModuLab_CreateInstrument(const char16_t *address, const char16_t *fraAddress,
                                     ModuLabNewResults *onNewResults, void *context,
                                     ModuLabInstrument **instrument);
const char *ModuLab_Release(ModuLabInstrument *instrument);

const char *ModuLab_Connect(ModuLabInstrument *instrument);
const char *ModuLab_Disconnect(ModuLabInstrument *instrument);
const char *ModuLab_IsConnected(ModuLabInstrument *instrument, int32_t *connected);

const char *ModuLab_Start(ModuLabInstrument *instrument, const char16_t *experimentFile,
                          const char16_t *resultPath);
const char *ModuLab_Stop(ModuLabInstrument *instrument);
const char *ModuLab_GetState(ModuLabInstrument *instrument, int32_t *state);

#ifdef __cplusplus
}
#endif
