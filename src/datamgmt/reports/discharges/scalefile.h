#pragma once

#include "datamgmt/reports/discharges/cellheader.h"
#include "platform/result.h"

namespace datamgmt {

// A procedure whose description holds "[SCALE=Name]" has the axes of its charts in the file "Name.Scale",
// which takes the place of the header's. A failure leaves the header alone.
Result<void> takeScaleFile(CellHeader &header);

} // namespace datamgmt
