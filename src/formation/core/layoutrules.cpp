#include "formation/core/layoutrules.h"

#include "platform/paths.h"

namespace formation {

int highestChannel(const formats::TSystemLayout &layout)
{
    int highest = 0;
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            if (layout.at(column, row).inUse())
                highest = std::max(highest, layout.at(column, row).endChannel() - 1);
        }
    }
    return highest;
}

quint8 CheckActiveTrayPos(const SystemState &state, const formats::TSystemLayout &layout)
{
    int changes = 0;
    for (size_t index = 0; index < state.trays.size(); ++index) {
        const formats::TTrayPos &now = state.trays[index].place;
        const auto [column, row] = state.places[index];
        if (!state.trays[index].isInUse())
            continue;
        if (column > layout.TrayColumns || row > layout.TrayRows) {
            changes |= NumberChanged;
            continue;
        }
        const formats::TTrayPos &changed = layout.at(column, row);
        changes |= (changed.TrayPosNo != now.TrayPosNo ? NumberChanged : 0)
                   | (changed.StartChannel != now.StartChannel ? StartChannelChanged : 0)
                   | (changed.Channels != now.Channels ? ChannelsChanged : 0)
                   | (changed.Combined != now.Combined ? CombinedChanged : 0)
                   | (changed.TrayLayoutName != now.TrayLayoutName ? LayoutNameChanged : 0);
    }
    return quint8(changes);
}

LayoutUse GetLayoutUse(const SystemState &state, const QString &trayLayoutPath)
{
    const QString file = platform::fileNameOf(trayLayoutPath);
    LayoutUse use = LayoutUse::None;
    for (const Tray &tray : state.trays) {
        if (file.compare(tray.place.TrayLayoutName + ".qtd", Qt::CaseInsensitive) == 0)
            use = std::max(use, tray.isInUse() ? LayoutUse::Active : LayoutUse::Present);
    }
    return use;
}

Result<void> checkTrayLayout(const formats::TrayLayout &layout)
{
    constexpr int leastChannels = 8;
    if (!formats::isNumberedThrough(layout.cells))
        return failure("The channel numbers are not continuous. Cannot be saved!");
    const int channels = layout.cellCount();
    if (!layout.combined || channels % *layout.combined != 0)
        return failure("The number of channels is not a multiple of the combined number. Cannot be saved!");
    if (channels < leastChannels)
        return failure("A tray location must have at least 8 channels. Cannot be saved.");
    return {};
}

Result<void> checkScramble(const formats::TrayLayout &layout)
{
    if (!formats::isNumberedThrough(layout.scramble))
        return failure("The scramble numbers are not continuous. Cannot be saved!");
    return {};
}

} // namespace formation
