#pragma once

#include "engine/start/files/datafile.h"

namespace engine::start {

// The status from which a reloaded board goes on: that of the data file's `last` record, or `present`, the
// last that the board reported, if that is later.
Result<records::chInfoType> resumePoint(int channel, PlacedRecord last, const records::chInfoType &present);

} // namespace engine::start
