#pragma once

#include "datamgmt/reports/endvoltages/celldischarges.h"

namespace datamgmt {

// In a folder of the tester's name, with tabs between the columns and the locale's decimal sign.
Result<void> writeTextOutput(const CellDischarges &data);

} // namespace datamgmt
