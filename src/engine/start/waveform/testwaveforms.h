#pragma once

#include "engine/start/procedures/calltree.h"

#include <map>

// A test plays its waveforms as they were when it was started, whatever happens to their files. Its copies
// lie beside that of its procedure until the channel is reset, so they serve all lines of a regime.
namespace engine::start {

using Waveforms = std::map<QString, QByteArray>; // by name

// Those that the procedure can reach, as they are in the installation now. One that can't be read is left
// out: the check before the start will miss it.
Waveforms presentWaveforms(const ProcedureFile &procedure);
Waveforms presentWaveforms(const QByteArray &procedure);

// Reads those for which the channel has neither a copy nor what its start was asked for with: a subroutine
// may have got a new one meanwhile.
void completeWaveforms(int channel, const ProcedureFile &procedure);

Result<void> keepWaveforms(int channel, const Waveforms &waveforms);
void dropWaveforms(int channel);

// Empty when the channel has no copy.
QString keptWaveformPath(int channel, const QString &name);
// The copy or, for a test that an older program has started, the file in the installation.
QString playedWaveformPath(int channel, const QString &name);

} // namespace engine::start
