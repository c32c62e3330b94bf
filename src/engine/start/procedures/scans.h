#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/waveform/levelcheck.h"

// Questions about a procedure and all that it calls. HasCRateSteps and HasInfiniteSubLoop are exports.
namespace engine::start {

// Whether every waveform may run on the channel; the first that may not is logged. Both only raise `rates`.
Result<bool> ScanProcedureWaveforms(const ProcedureFile &procedure, int channel, WaveformRates &rates);
Result<void> ScanProcedureReportRate(const ProcedureFile &procedure, WaveformRates &rates);

} // namespace engine::start
