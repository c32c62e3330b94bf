/*
 * Decides whether a new layout may replace the present one, and carries the runs of the trays over
 * to it. The two checks change nothing and return the reason for a refusal. withLayout() then
 * builds the new state by place, and takeRun() fills a tray that has no run yet from what its
 * formation file tells.
 */
#include "formation/core/supervision/layouts.h"

#include "formation/core/layoutrules.h"

namespace formation {

static tl::unexpected<QString> changesTrayInUse()
{
    return failure("A tray location that is in use must keep its place, channels and layout.");
}

Result<void> checkNewLayout(const SystemState &state, const formats::TSystemLayout &layout)
{
    const quint8 changes = CheckActiveTrayPos(state, layout);
    if (changes == OutputsChanged)
        return failure("The digital outputs must keep their use while a tray location is in use.");
    if (changes != 0)
        return changesTrayInUse();
    // Channels count from 1 and index the cells directly, so the entry at 0 is no channel: 257
    // cells make 256 channels.
    const int highest = highestChannel(layout), channels = int(state.cells.size()) - 1;
    if (highest > channels)
        return failure(QString("The layout needs %1 channels, but the system only has %2 channels.")
                           .arg(highest)
                           .arg(channels));
    return {};
}

Result<void> checkChannels(const std::vector<ActiveTray> &active, const formats::TSystemLayout &layout)
{
    // A tray without a first channel or without cells gives nothing to compare, so it doesn't
    // count as moved.
    const auto isMoved = [&](const ActiveTray &tray) {
        const formats::TTrayPos &place = layout.at(tray.place.column, tray.place.row);
        return tray.firstChannel > 0 && !tray.cells.empty()
               && (place.StartChannel != tray.firstChannel || place.Channels != tray.cells.size());
    };
    return std::ranges::any_of(active, isMoved) ? changesTrayInUse() : Result<void>();
}

SystemState withLayout(SystemState before, const formats::TSystemLayout &layout)
{
    // The trays are rebuilt in a copy, because the old ones are still looked up in `before` while
    // the new list grows.
    SystemState changed = before;
    changed.layout = layout;
    changed.trays.clear();
    changed.places.clear();
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            if (!layout.at(column, row).inUse())
                continue;
            const Tray *known = before.trayAt({column, row});
            // A place and its tray are added together, since takeRun() finds the tray by the index
            // of its place.
            changed.places.push_back({column, row});
            changed.trays.push_back(known ? *known : Tray());
            // A known tray keeps its run and status but takes its channels and combining from the
            // new layout.
            changed.trays.back().place = layout.at(column, row);
        }
    }
    return changed;
}

bool takeRun(SystemState &state, const ActiveTray &active)
{
    const auto place = std::ranges::find(state.places, active.place);
    if (place == state.places.end())
        return false;
    Tray &tray = state.trays[size_t(place - state.places.begin())];
    // A run that is already known wins over the file, so reading the files again doesn't reset the
    // cells of that tray.
    if (!tray.run.TestName.isEmpty())
        return false;
    tray.run = active.run;
    tray.place.Combined = active.Combined.value_or(tray.place.Combined);
    // The stored cells have no channel number and go by position: with StartChannel 33 the third
    // one belongs to channel 35. Surplus entries beyond the tray or the system are dropped.
    for (int channel = tray.place.StartChannel; const formats::TFormCellStatus &stored : active.cells) {
        if (!tray.place.has(channel) || channel >= std::ssize(state.cells))
            break;
        Cell &cell = state.cells[size_t(channel++)];
        cell.VSafeMaxCheckState = VoltageCheck(stored.VSafeMaxCheckState);
        cell.VSafeMinCheckState = VoltageCheck(stored.VSafeMinCheckState);
        cell.CellState = stored.CellState;
        // One that was suspended for its fault, and runs by now, has been resumed since.
        cell.state = ChannelState::Available;
    }
    return true;
}

} // namespace formation
