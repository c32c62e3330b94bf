#pragma once

#include "editors/canprofile/core/signalrows.h"

#include <QStringList>

namespace canedit {

struct DbcSignals {
    SignalRows rows;
    QStringList leftOut;     // floating-point numbers, which the tester would take for whole ones
    QStringList multiplexed; // of the rows: each is in its place only now and then
};

// The signals of a DBC file, the common text description of the messages on a CAN bus. Multiplexed signals
// become plain ones.
DbcSignals ImportDBC(const QStringList &lines);

} // namespace canedit
