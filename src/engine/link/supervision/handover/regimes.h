#pragma once

#include "platform/result.h"

// A regime is a list of procedures that run one after the other, each into a data file of its own. RegimePos
// is the line that runs, from 1.
namespace engine::link {

// After the end of a line's procedure: prepares the start of the next, ends the regime, or puts the channel
// into the state Problem. False when the old data file could not be archived; it then stays where it is.
bool HandleRegimeStep(int channel);
// Whether the regime's list has a next line, or can't be read, so that the regime would wait for it.
bool hasNextRegimeLine(int channel);

// A regime that goes back to an earlier line needs that line's name in the archive again.
Result<void> ArchiveRegimeName(const QString &name, int channel);

} // namespace engine::link
