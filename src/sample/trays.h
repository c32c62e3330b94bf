#pragma once

#include "platform/result.h"

namespace sample {

// What the formation shell and the programs around it need beside the tester: sixteen locations for trays of
// sixteen cells, grades, a regime, and a server folder for barcodes and results. Replaces no file.
Result<void> layOutTrays();

} // namespace sample
