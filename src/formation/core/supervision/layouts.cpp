#include "formation/core/supervision/layouts.h"

namespace formation {

Result<void> checkNewLayout(const SystemState &state, const formats::TSystemLayout &layout)
{
    for (size_t index = 0; index < state.trays.size(); ++index) {
        const Tray &tray = state.trays[index];
        const TrayPlace place = state.places[index];
        if (!tray.isInUse())
            continue;
        const bool isInside = place.column <= layout.TrayColumns && place.row <= layout.TrayRows;
        const formats::TTrayPos changed = isInside ? layout.at(place.column, place.row) : formats::TTrayPos();
        if (changed.TrayPosNo != tray.place.TrayPosNo || changed.StartChannel != tray.place.StartChannel
            || changed.Channels != tray.place.Channels || changed.Combined != tray.place.Combined
            || changed.TrayLayoutName != tray.place.TrayLayoutName)
            return failure(
                QString("Tray location %1 is in use. Its place, channels and layout must stay as they are.")
                    .arg(tray.place.TrayPosNo));
    }
    return {};
}

SystemState withLayout(SystemState before, const formats::TSystemLayout &layout)
{
    SystemState changed = before;
    changed.layout = layout;
    changed.trays.clear();
    changed.places.clear();
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            if (!layout.at(column, row).inUse())
                continue;
            const Tray *known = before.trayAt({column, row});
            changed.places.push_back({column, row});
            changed.trays.push_back(known ? *known : Tray());
            changed.trays.back().place = layout.at(column, row);
        }
    }
    return changed;
}

} // namespace formation
