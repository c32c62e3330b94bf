#pragma once

#include "formation/core/model.h"
#include "formation/core/settings.h"
#include "formats/formation/traylayout.h"

namespace formation {

// One place in a tray with the three numbers of the cell that sits there.
struct TrayCell {
    int Channel = 0; // from 1, within the tray; 0 where no cell sits
    int AbsChannel = 0;
    int ScrambleChannel = 0; // as printed on the tray
};

struct TrayData {
    formats::TTrayPos place;
    int CellColumns = 0, CellRows = 0;
    int Combined = 1;
    std::vector<TrayCell> cells; // row by row
    qint64 firstNumber = 1;      // of its first channel, as the tester's windows have it

    // The others by a channel's number within the tray.
    qint64 shownNumber(int channel) const { return firstNumber + channel - 1; }
    int printedNumber(int channel) const;
};

Result<TrayData> LoadTrayData(const TShellSettings &settings, const formats::TTrayPos &place);

// The location with the next higher or lower number; behind the last one comes the first.
TrayPlace neighbourOf(const SystemState &state, TrayPlace place, int direction);

} // namespace formation
