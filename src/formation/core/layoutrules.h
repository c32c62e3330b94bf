#pragma once

#include "formation/core/model.h"
#include "formats/formation/traylayout.h"
#include "platform/result.h"

// What a layout must be like before the system takes it.
namespace formation {

int highestChannel(const formats::TSystemLayout &layout);

enum TrayPosChange : quint8 {
    NumberChanged = 1,
    StartChannelChanged = 2,
    ChannelsChanged = 4,
    CombinedChanged = 8,
    LayoutNameChanged = 16,
    OutputsChanged = 32,
};
// What the layout would change at the locations that are in use. One that it leaves out loses its number.
quint8 CheckActiveTrayPos(const SystemState &state, const formats::TSystemLayout &layout);

enum class LayoutUse { None, Present, Active };
// Whether the system's layout has trays of this kind, and whether one of them is in use.
LayoutUse GetLayoutUse(const SystemState &state, const QString &trayLayoutPath);

// One sentence for each bit: of formats::SystemLayoutFault, and of TrayPosChange.
QStringList layoutFaults(quint8 faults);
QStringList trayPosChanges(quint8 changes);

int highestNumber(const formats::TrayLayout &layout); // of its channels
// Before a tray layout is saved.
Result<void> checkTrayLayout(const formats::TrayLayout &layout);
Result<void> checkScramble(const formats::TrayLayout &layout);

} // namespace formation
