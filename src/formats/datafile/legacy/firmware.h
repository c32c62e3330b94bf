#pragma once

#include "formats/datafile/legacy/section.h"
#include "records/forward.h"

namespace formats {

// The procedure as the board ran it: the section's compiled steps turned back into rows, behind a row 0 of
// zeros.
std::vector<records::StepParam> DecodeFWProcedure(const LegacySection &section);

} // namespace formats
