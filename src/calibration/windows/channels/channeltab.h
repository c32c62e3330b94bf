/*
 * Declares the factory that makes the channel tab for a session.
 */
#pragma once

#include "calibration/windows/tab.h"

namespace calibration {

Tab *makeChannelTab(Session &session);

} // namespace calibration
