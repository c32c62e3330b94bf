#pragma once

#include "formats/config/chambermaster.h"

namespace chamber {

// Writes ChamberMaster.ini from the lists of chambers in the tester's settings, and the number of chambers
// into the file of each type. Nothing is written when an entry makes no sense.
Result<void> GenerateMaster(const formats::ChamberKeys &settings, const QString &systemFolder);

} // namespace chamber
