/*
 * Judges system and tray layouts by the rules they must keep, and compares a changed system layout
 * with the trays in use. Faults and changes of a system layout are gathered as bits, which
 * sentencesOf() turns into text, whereas the checks of a tray layout stop at the first broken rule
 * and return its message. The functions only read their arguments and share no state.
 */
#include "formation/core/layoutrules.h"

#include "platform/files/paths.h"

namespace formation {
namespace {

// From the lowest bit on.
QStringList sentencesOf(quint8 bits, std::initializer_list<const char *> sentences)
{
    QStringList chosen;
    for (int bit = 0; const char *sentence : sentences) {
        // The position in the list is the bit number: 5, binary 101, picks the first and third
        // sentence. Bits beyond the list are ignored.
        if (bits >> bit++ & 1)
            chosen << sentence;
    }
    return chosen;
}

} // namespace

int highestChannel(const formats::TSystemLayout &layout)
{
    int highest = 0;
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            // endChannel() is one behind the last channel: for channels 33 to 64 it is 65, which
            // gives 64.
            if (layout.at(column, row).inUse())
                highest = std::max(highest, layout.at(column, row).endChannel() - 1);
        }
    }
    return highest;
}

int highestNumber(const formats::TrayLayout &layout)
{
    // std::ranges::max must not be given an empty range.
    return layout.cells.empty() ? 0 : std::ranges::max(layout.cells);
}

QStringList layoutFaults(quint8 faults)
{
    return sentencesOf(faults,
                       {"The system layout contains an illegal tray location layout.",
                        "Tray location ID numbers are not continious.", "Some channels are not assigned.",
                        "Some channels are assigned more than once."});
}

QStringList trayPosChanges(quint8 changes)
{
    // The order must follow the bits that CheckActiveTrayPos() sets, or a change gets the wrong
    // sentence.
    return sentencesOf(changes, {"Tray position number of active tray location modified.",
                                 "Tray position starting channel of active tray location modified.",
                                 "Number of channels in active tray location modified.",
                                 "Number of combined channels in active tray location modified.",
                                 "Tray position layout name of active tray location modified.",
                                 "Digital outputs modified while a tray location is active."});
}

quint8 CheckActiveTrayPos(const SystemState &state, const formats::TSystemLayout &layout)
{
    // Gathers the changes of all trays in use, so the result doesn't tell which tray has which.
    int changes = 0;
    for (size_t index = 0; index < state.trays.size(); ++index) {
        const formats::TTrayPos &now = state.trays[index].place;
        const auto [column, row] = state.places[index];
        if (!state.trays[index].isInUse())
            continue;
        if (layout.DigOutOption != state.layout.DigOutOption) // the contacts of its cells may hang on them
            changes |= OutputsChanged;
        // The new grid no longer has this place, and layout.at() must not be asked for it.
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
        // The greatest use wins, so one active tray outweighs idle ones with the same layout. This
        // relies on the order of the LayoutUse values.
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
    // The first test keeps a missing number from being dereferenced. 32 channels pass with 4
    // combined, but not with 3, which leaves 2 over.
    if (!layout.combined || channels % *layout.combined != 0)
        return failure("The number of channels is not a multiple of the combined number. Cannot be saved!");
    if (channels < leastChannels)
        return failure("A tray location must have at least 8 channels. Cannot be saved.");
    return {};
}

Result<void> checkScramble(const formats::TrayLayout &layout)
{
    const auto isCell = [](quint16 number) { return number != 0; };
    // 0 stands for a place without a number. The count is needed too: 1 to 30 is continuous but
    // would leave out two of 32 cells.
    if (!formats::isNumberedThrough(layout.scramble)
        || std::ranges::count_if(layout.scramble, isCell) != layout.cellCount())
        return failure("The scramble numbers are not continuous. Cannot be saved!");
    return {};
}

} // namespace formation
