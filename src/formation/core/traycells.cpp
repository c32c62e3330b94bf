/*
 * Joins a tray location with its tray layout file into a list of cells and their channel numbers,
 * and steps from one location to the next by number. LoadTrayData() gives an error text instead
 * when the file is absent, unreadable or incomplete.
 */
#include "formation/core/traycells.h"

#include "platform/files/files.h"

namespace formation {

Result<TrayData> LoadTrayData(const TShellSettings &settings, const formats::TTrayPos &place)
{
    const QString path = formats::trayLayoutPath(settings.SystemPath, place.TrayLayoutName);
    if (!platform::fileExists(path))
        return failure("Cannot find tray layout file " + path);
    const Result<formats::TrayLayout> layout = formats::readTrayLayout(path);
    if (!layout)
        return failure(QString("%1: %2").arg(path, layout.error()));
    if (!layout->combined)
        return failure(QString("The tray layout file %1 is incomplete.").arg(path));
    TrayData data{.place = place,
                  .CellColumns = layout->columns,
                  .CellRows = layout->rows,
                  .Combined = *layout->combined,
                  .firstNumber = settings.shownNumber(place.StartChannel)};
    for (int row = 1; row <= layout->rows; ++row) {
        for (int column = 1; column <= layout->columns; ++column) {
            // A number beyond the location's channels would be a cell of the next tray.
            const int cell = layout->cellAt(column, row);
            // Empty places are stored too, so the list keeps columns times rows entries. With a
            // start channel of 9, cell 3 becomes absolute channel 11.
            data.cells.push_back(
                cell == 0 || cell > place.Channels
                    ? TrayCell()
                    : TrayCell{cell, place.StartChannel + cell - 1, layout->scrambleAt(column, row)});
        }
    }
    return data;
}

int TrayData::printedNumber(int channel) const
{
    // A channel without a cell or without a printed number goes by its own number.
    const auto found = std::ranges::find(cells, channel, &TrayCell::Channel);
    return found == cells.end() || found->ScrambleChannel == 0 ? channel : found->ScrambleChannel;
}

TrayPlace neighbourOf(const SystemState &state, TrayPlace place, int direction)
{
    // Sorted by location number, as the state's order may differ; the second value leads back to
    // the index that trays and places share.
    std::vector<std::pair<int, size_t>> byNumber;
    for (size_t tray = 0; tray < state.trays.size(); ++tray)
        byNumber.emplace_back(state.trays[tray].place.TrayPosNo, tray);
    std::ranges::sort(byNumber);
    const auto found =
        std::ranges::find(byNumber, place, [&](const auto &entry) { return state.places[entry.second]; });
    if (found == byNumber.end())
        return place;
    const auto count = std::ssize(byNumber);
    // Adding the count keeps a step back from going negative: with 4 trays, -1 from index 0 gives
    // 3.
    const auto next = (found - byNumber.begin() + direction + count) % count;
    return state.places[byNumber[size_t(next)].second];
}

} // namespace formation
