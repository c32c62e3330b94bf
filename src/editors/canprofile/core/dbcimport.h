#pragma once

#include "editors/canprofile/core/signalrows.h"

#include <QStringList>

namespace canedit {

struct DbcSignals {
    SignalRows rows;
    QStringList multiplexed; // of the rows: each is in its place only now and then
    // What is left out:
    QStringList floatingPoint; // the tester would take them for whole numbers
    QStringList unheard;       // they aren't in the eight bytes of the frames that it hears
    QStringList unclear;       // their lines can't be read
    bool lacksNodes = false;   // the line "BU_:" is missing, and with it all that should stand below
};

// The signals of a DBC file, the common text description of the messages on a CAN bus. Multiplexed signals
// become plain ones.
DbcSignals ImportDBC(const QStringList &lines);

} // namespace canedit
