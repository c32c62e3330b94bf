#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/waveform/levelcheck.h"

// Questions about a procedure and all that it calls. HasCRateSteps and HasInfiniteSubLoop are exports.
namespace engine::start {

// Refuses a waveform that may not run on the channel. Both only raise `rates`.
Refusable<void> ScanProcedureWaveforms(const ProcedureFile &procedure, int channel, WaveformRates &rates);
Result<void> ScanProcedureReportRate(const ProcedureFile &procedure, WaveformRates &rates);

} // namespace engine::start
