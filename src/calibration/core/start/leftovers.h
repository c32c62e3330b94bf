#pragma once

#include "calibration/core/session.h"

namespace calibration {

// Switches off whatever this program had switched on when it was killed, beside all other work. `tell` gets
// the sentences for the operator once every device has answered or been given up; nothing when there is
// nothing.
void switchOffLeftovers(Session &session, std::function<void(const QString &)> tell);

// The same as the program ends by exit(), when no events come any more. What can't be reached is left to the
// next start.
void switchOffAtExit(Session &session);

} // namespace calibration
