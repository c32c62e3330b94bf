#pragma once

#include "editors/canprofile/core/signalrows.h"

#include <QStringList>

namespace canedit {

// The signals of a DBC file, the common text description of the messages on a CAN bus. Multiplexed signals
// become plain ones.
SignalRows ImportDBC(const QStringList &lines);

} // namespace canedit
