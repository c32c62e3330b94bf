#include "formation/core/model.h"

namespace formation {

void Cell::changeChecks(VoltageCheck from, VoltageCheck to)
{
    for (VoltageCheck *check : {&VSafeMaxCheckState, &VSafeMinCheckState}) {
        if (*check == from)
            *check = to;
    }
}

void Cell::watchAgain()
{
    changeChecks(VoltageCheck::Handled, VoltageCheck::Armed);
    CellState = 0;
    StateCleared = false;
}

const Tray *SystemState::trayAt(TrayPlace place) const
{
    const auto found = std::ranges::find(places, place);
    return found == places.end() ? nullptr : &trays[size_t(found - places.begin())];
}

const Tray *SystemState::trayOf(int channel) const
{
    const auto found = std::ranges::find_if(trays, [&](const Tray &tray) { return tray.place.has(channel); });
    return found == trays.end() ? nullptr : &*found;
}

std::optional<TrayPlace> SystemState::GetTrayPos(int ChanNum) const
{
    const Tray *tray = trayOf(ChanNum);
    return tray ? std::optional(places[size_t(tray - trays.data())]) : std::nullopt;
}

} // namespace formation
