#pragma once

#include "fralib/link/udpform.h"
#include "records/devices/fraunit.h"

namespace fralib {

// Asks the unit, notes its answer in `status`, and sees to its programs when it asks for that.
FraInquiry inquire(TUDPForm &link, int FRANum, records::TFRAStat &status);

} // namespace fralib
