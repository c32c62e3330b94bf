#pragma once

#include "platform/files/file.h"
#include "records/forward.h"
#include "records/vocabulary.h"

namespace formats {

// The mode of the last charge or discharge among the records of these sections of a test data file, up to the
// offset `end`; Idle without one. See records::countedMode.
records::Mode lastFlowBefore(const platform::File &file, std::span<const records::HeaderType> sections,
                             qint64 end);

} // namespace formats
