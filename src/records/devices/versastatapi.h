#pragma once

// What the library "VersaSTATwrapper.so" in the root folder exports, so that ParSTAT and VersaSTAT
// potentiostats can be driven. This header is also C. cc -shared -fPIC -o VersaSTATwrapper.so FILE builds it.
// The tester runs a copy of it until it ends, so a new version counts from its next start.
//
// Every function returns null, or the UTF-8 text of an error, which stays valid until the next call. The
// calls come one at a time, but from changing threads, and each must return even when its instrument is gone.
// A slot is the number of an FRA unit; a flag is 0 or 1; texts are zero-terminated UTF-16.
//
// A sweep calls Instrument_Connect, Experiment_Clear, UpdateStatus, Clear again, isPS4K, AddCommon,
// GetBoosterEnabled, one of the two AddEIS, and Start. Then it calls IsSequenceRunning, UpdateStatus,
// GetNumPointsAvailable and asks for the values of the new points, again and again, and once more when the
// sequence has ended. Stop and Clear end it early. The next sweep connects again, mostly without a Close in
// between. A tester with one unit looks for its instrument before that, by Instrument_FindNext.

#include <stdint.h>
#include <uchar.h>

#ifdef __cplusplus
extern "C" {
#endif

// The id of the instrument that was found at `index`, 0 to 31; not positive for none. `kind` is 0.
const char *Instrument_FindNext(int32_t kind, int32_t index, int32_t *id);
const char *Instrument_Connect(int32_t slot, int32_t id, int32_t *connected);
const char *Instrument_Close(int32_t slot);
const char *Instrument_isPS4K(int32_t slot, int32_t *isParStat4000);
const char *Instrument_Immediate_UpdateStatus(int32_t slot);
const char *Instrument_Immediate_GetBoosterEnabled(int32_t slot, int32_t *enabled);

const char *Instrument_Experiment_Clear(int32_t slot);
// "0,CURRENT,>,1.5,EXTERNAL" has the sweep end above 1.5 A, "0,NONE,<,0" sets no limit.
const char *Instrument_Experiment_AddCommon(int32_t slot, const char16_t *text);
// "1000.00,1.00000,0.01000000,LOGARITHMIC,3,1,2,-0.250000,VS REF,20MA,DIFFERENTIAL,NO,EXTERNAL,AUTO,AUTO":
// first and last frequency, amplitude (V or A, RMS), spacing, points in each decade, data quality, delay in
// s, DC level (V or A) with its sign turned, what that refers to (VS REF or VS OC) and the current range,
// which only a potentiostatic sweep has; then three fixed words, the bandwidth, and another AUTO.
const char *Instrument_Experiment_AddEISPotentiostatic(int32_t slot, const char16_t *text, int32_t *accepted);
const char *Instrument_Experiment_AddEISGalvanostatic(int32_t slot, const char16_t *text, int32_t *accepted);
const char *Instrument_Experiment_Start(int32_t slot, int32_t *started);
const char *Instrument_Experiment_Stop(int32_t slot);
const char *Instrument_Experiment_IsSequenceRunning(int32_t slot, int32_t *running);

// Points count from 0. Their values are in s, V, A, Hz, ohm and degrees.
const char *Instrument_Experiment_GetNumPointsAvailable(int32_t slot, int32_t *count);
const char *Instrument_Experiment_GetDataElapsedTime(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataPotential(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataCurrent(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataCurrentRange(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataFrequency(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataImpedanceMagnitude(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataImpedancePhase(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataEGain(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataIGain(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataVACMagnitude(int32_t slot, int32_t point, double *value);
const char *Instrument_Experiment_GetDataIACMagnitude(int32_t slot, int32_t point, double *value);

#ifdef __cplusplus
}
#endif
