#include "calibration/core/boards/assignment.h"

#include "formats/config/defaults.h"
#include "platform/oneof.h"
#include "records/system.h"

namespace calibration {
namespace {

template<typename T>
platform::Array<T> arranged(const RecordTable<T> &table, const std::vector<std::optional<int>> &sources,
                            const std::function<T(int)> &defaultOf)
{
    platform::Array<T> records;
    for (int channel = 0; const auto &source : sources) {
        records.push_back(source ? table[*source] : defaultOf(channel));
        ++channel;
    }
    return records;
}

// The channel whose records each channel gets.
std::vector<std::optional<int>> sourcesOf(const Tester &tester, const Assignment &assignment,
                                          Constants constants)
{
    const Assignment before = storedAssignment(tester);
    std::vector<std::optional<int>> sources;
    for (int channel = 0; const ChannelPlace &place : assignment) {
        std::optional<int> source;
        const auto found = std::ranges::find(before, place);
        if (constants == Constants::MoveWithPlace && found != before.end())
            source = int(found - before.begin());
        else if (constants == Constants::StayWithChannel && channel < tester.channelCount())
            source = channel;
        sources.push_back(source);
        ++channel;
    }
    return sources;
}

} // namespace

Assignment storedAssignment(const Tester &tester)
{
    Assignment assignment;
    for (const records::ExtParam &ext : tester.ExtParams.all())
        assignment.push_back({ext.BrdNr, ext.BrdPos});
    return assignment;
}

int lastPosition(const Tester &tester, int board)
{
    return platform::isOneOf(tester.settings.SystemType, 1, 2, 3)
               ? tester.positionsPerBoard() - 1
               : std::min<int>(tester.BrdTypes[board].activeChan, tester.positionsPerBoard() - 1);
}

Assignment defaultAssignment(const Tester &tester)
{
    Assignment assignment;
    for (int board = 0; board < tester.settings.ChanContBrd; ++board) {
        for (int position = 0; position <= lastPosition(tester, board); ++position) {
            if (int(assignment.size()) < tester.channelCount())
                assignment.push_back({board, position});
        }
    }
    // More channels than places: the rest stays where it is.
    const Assignment stored = storedAssignment(tester);
    assignment.insert(assignment.end(), stored.begin() + std::ptrdiff_t(assignment.size()), stored.end());
    return assignment;
}

Result<Assignment> AdjustChanAssn(const Tester &tester, int board, int last)
{
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        if (tester.holdsTest(channel))
            return failure(
                QString("Channel %1 holds a test. End it in the tester program before the number of "
                        "channels changes.")
                    .arg(channel + 1));
        if (tester.isCombined(channel))
            return failure(
                QString("Channel %1 is combined. Uncombine it before the number of channels changes.")
                    .arg(channel + 1));
    }
    if (last < 0 || last >= tester.positionsPerBoard())
        return failure(QString("A board of this system has no position %1.").arg(last));

    Assignment assignment;
    std::vector<bool> isTaken(std::size_t(last + 1), false);
    std::size_t afterBoard = 0;
    for (const ChannelPlace &place : storedAssignment(tester)) {
        if (place.board == board && place.position > last)
            continue;
        assignment.push_back(place);
        if (place.board <= board)
            afterBoard = assignment.size();
        if (place.board == board && place.position >= 0)
            isTaken[std::size_t(place.position)] = true;
    }
    for (int position = 0; position <= last; ++position) {
        if (!isTaken[std::size_t(position)]) {
            const auto at = assignment.begin() + std::ptrdiff_t(afterBoard++);
            assignment.insert(at, {board, position});
        }
    }
    if (assignment.empty() || assignment.size() > records::channelMapSize)
        return failure(QString("A tester can't have %1 channels.").arg(assignment.size()));
    return assignment;
}

Result<void> checkAssignment(const Tester &tester, const Assignment &assignment)
{
    std::map<std::pair<int, int>, int> channels;
    for (int channel = 1; const auto &[board, position] : assignment) {
        if (board < 0 || board >= tester.settings.ChanContBrd || position < 0
            || position >= tester.positionsPerBoard())
            return failure(QString("Channel %1: the tester has no board %2 with a position %3.")
                               .arg(channel)
                               .arg(board)
                               .arg(position));
        const auto [other, isNew] = channels.try_emplace({board, position}, channel);
        if (!isNew)
            return failure(QString("Channels %1 and %2 have the same place, and their tests would drive one "
                                   "cell. Give each a place of its own.")
                               .arg(other->second)
                               .arg(channel));
        ++channel;
    }
    return {};
}

Result<void> saveAssignment(Tester &tester, const Assignment &assignment, Constants constants)
{
    if (const auto checked = checkAssignment(tester, assignment); !checked)
        return checked;
    const int type = tester.settings.SystemType;
    const auto sources = sourcesOf(tester, assignment, constants);
    const auto parms = arranged<records::ChParm>(tester.ChParms, sources, formats::defaultChannel);
    auto exts = arranged<records::ExtParam>(
        tester.ExtParams, sources, [&](int channel) { return formats::defaultExtension(type, channel); });
    const auto positions =
        arranged<records::PositionData>(tester.PosData, sources, [](int) { return records::PositionData{}; });
    for (int channel = 0; const ChannelPlace &place : assignment) {
        exts[channel].BrdNr = records::i16(place.board);
        exts[channel].BrdPos = records::i16(place.position);
        ++channel;
    }

    const auto oldParms = tester.ChParms.all();
    const auto oldExts = tester.ExtParams.all();
    const auto oldPositions = tester.PosData.all();
    const bool onlyPlaces = constants == Constants::StayWithChannel && exts.count() == oldExts.count();
    const auto saved = tester.ExtParams.replaceAll(exts).and_then([&]() -> Result<void> {
        if (onlyPlaces)
            return {};
        return tester.ChParms.replaceAll(parms)
            .and_then([&] { return tester.PosData.replaceAll(positions); })
            .and_then([&] { return saveMaxChannels(tester.paths().SystemPath, exts.count()); });
    });
    if (!saved) {
        std::ignore = tester.ExtParams.replaceAll(oldExts);
        if (!onlyPlaces) {
            std::ignore = tester.ChParms.replaceAll(oldParms);
            std::ignore = tester.PosData.replaceAll(oldPositions);
        }
        return saved;
    }
    if (exts.count() != tester.settings.MaxChannels) {
        tester.settings.MaxChannels = exts.count();
        tester.reloadTables();
    }
    tester.mapChannels();
    return {};
}

} // namespace calibration
