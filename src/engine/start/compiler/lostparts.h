#pragma once

#include "formats/procedure/steprows.h"
#include "records/forward.h"

namespace engine::start {

// What the step's record has lost of its texts, as the end of a sentence; empty if it still says the same. A
// binary file may have a value beside a limit without a name, which means nothing.
QString lostPartOf(const records::StepParam &row, const formats::StepParamStr &texts, bool isBinary);

} // namespace engine::start
