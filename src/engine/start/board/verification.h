#pragma once

#include "engine/link/commands/boardwork.h"
#include "engine/start/files/storedprocedure.h"
#include "records/forward.h"

// Sending to a board and reading it back. The boards of system types 1 to 4 are taken at their word.
namespace engine::start {

// Both try four times, and log the repeats.
link::BoardWork downloadTables(int channel, StoredProcedure procedure);
link::BoardWork downloadStatusPoint(int channel, records::chInfoType point);
// After a waveform: step 128, on which the channel waits, stays as it is.
link::BoardWork downloadTablesUnderMarker(int channel, StoredProcedure procedure);

// `sentAtMs` by base::PerfCounterMs: the board's clock has gone on since.
bool VerifyStatusPoint(int channel, const records::chInfoType &point, qint64 sentAtMs);

// Equal but for the notes that a board keeps in them.
bool isHeldAs(records::dlAlgParam sent, records::dlAlgParam held);
bool isHeldAs(const records::dlERParam &sent, const records::dlERParam &held);

// System type 5 needs a moment between a download and the next request.
void letBoardSettle(int channel);

} // namespace engine::start
