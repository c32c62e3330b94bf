/*
 * Loads the tables of one tester from its system folder and answers where channels sit, how they
 * are combined and whether a test may be on them. load() must come first: the settings it reads
 * size the tables, which reloadTables() then fills before mapChannels() builds the index from
 * board and position to channel. The queries use channel numbers as indices without a check, so
 * these must lie below channelCount(). While Position.dat is unreadable, mayHoldTest() and
 * mayPoll() assume that a test may be running.
 */
#include "calibration/core/tester/tester.h"

#include "boards/naming.h"
#include "formats/config/defaults.h"
#include "formats/config/fileset.h"
#include "formats/config/places.h"
#include "platform/oneof.h"
#include "records/channel.h"
#include "records/combination.h"
#include "records/devices/auxiliary.h"
#include "records/holdstest.h"
#include "records/layouts.h"

namespace calibration {
namespace {

using platform::isOneOf;
using records::ChannelState;

template<typename T>
T empty(int)
{
    return {};
}

// A channel without a controller counts only when its record still holds a test.
bool mayRun(const records::PositionData &position)
{
    using enum ChannelState;
    return isOneOf(position.Stat, Active, Starting) || (position.Stat == NoController && holdsTest(position));
}

} // namespace

Tester::Tester() = default;
Tester::~Tester() = default;

Result<QStringList> Tester::load(const Paths &where)
{
    m_paths = where;
    if (const auto finished = formats::finishReplacing(where.SystemPath); !finished)
        return failure(finished.error());
    if (platform::isMissing(where.inSystem("System.ini")))
        return failure(where.inSystem("System.ini") + " is missing. Set up the system again.");
    return readSystemSettings(where.SystemPath).map([&](const SystemSettings &found) {
        // Before the tables, which are sized by these settings. If reading fails the old settings
        // stay, though m_paths is already the new one.
        settings = found;
        return reloadTables();
    });
}

QStringList Tester::reloadTables()
{
    QStringList faults;
    // Before its first start a tester may lack any of them.
    const bool wasStarted = !platform::isMissing(m_paths.inSystem("Position.dat"));
    // Passes over a file only if it is missing on a tester that was never started. A short or
    // unreadable one is reported in either case.
    const auto load = [&](auto &table, const char *name, const char *subject, int count,
                          const auto &defaultOf) {
        const QString path = m_paths.inSystem(name);
        if (const auto loaded = table.load(path, count, defaultOf);
            !loaded && (wasStarted || !platform::isMissing(path)))
            faults << QString("Error occured reading %1 configuration.  Please check settings.\n%2")
                          .arg(subject, loaded.error());
    };
    const int type = settings.SystemType;
    load(ChParms, "ChData.cfg", "channel", settings.MaxChannels, formats::defaultChannel);
    load(ExtParams, "Ext.cfg", "channel", settings.MaxChannels,
         [&](int channel) { return formats::defaultExtension(type, channel); });
    // Follows the load because it needs the number of records the file held: with 8 stored and 16
    // channels, `known` is 8.
    ExtParams.amend([&](auto &places, int known) { formats::placeNewChannels(type, known, places); });
    load(BrdTypes, "Brd.cfg", "board", settings.ChanContBrd,
         [&](int board) { return formats::defaultBoard(type, board); });
    if (settings.AddInputBrd > 0)
        load(AiBoardParams, "AiData.cfg", "auxiliary input", settings.AddInputBrd,
             empty<records::AiBoardParam>);
    // A tester that was never started, or has no combined channels, lacks them.
    const auto loadIfThere = [&](auto &table, const char *name, int count, const auto &defaultOf) {
        const auto loaded = table.load(m_paths.inSystem(name), count, defaultOf);
        // A missing or short file leaves the table writable and goes unreported; one that couldn't
        // be read doesn't.
        if (!loaded && !table.canBeWritten())
            faults << loaded.error();
    };
    loadIfThere(PosData, "Position.dat", settings.MaxChannels, empty<records::PositionData>);
    loadIfThere(CombChans, "combCh.cfg", settings.MaxChannels, empty<records::StoredCombChan>);
    loadIfThere(AIextThermParams, "AIextTherm.cfg", settings.AddInputBrd, empty<records::AIextThermParam>);
    mapChannels();
    return faults;
}

void Tester::mapChannels()
{
    // One entry for each position, board after board: with 8 positions per board, position 2 of
    // board 1 is entry 10.
    m_channelMap.assign(std::size_t(settings.ChanContBrd * positionsPerBoard()), std::nullopt);
    for (int channel = 0; channel < channelCount(); ++channel) {
        const records::ExtParam &place = ExtParams[channel];
        // A channel without an existing board and position stays out of the map. If two share a
        // place, the later one gets it.
        if (place.BrdPos >= 0 && place.BrdPos < positionsPerBoard() && BrdTypes.has(place.BrdNr))
            m_channelMap[std::size_t(place.BrdNr * positionsPerBoard() + place.BrdPos)] = channel;
    }
}

int Tester::positionsPerBoard() const
{
    return formats::positionsPerBoard(settings.SystemType);
}

std::vector<int> Tester::channelsOf(int board) const
{
    std::vector<int> channels;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (boardOf(channel) == board)
            channels.push_back(channel);
    }
    return channels;
}

std::optional<int> Tester::channelAt(int board, int position) const
{
    // A negative board wraps to a huge index and fails the check of the size. The position needs
    // its own check, or position 8 of a board with eight would give the first channel of the next.
    const auto place = std::size_t(board * positionsPerBoard() + position);
    return position >= 0 && position < positionsPerBoard() && place < m_channelMap.size()
               ? m_channelMap[place]
               : std::nullopt;
}

const records::BrdTypeStruct &Tester::boardTypeOf(int channel) const
{
    static constexpr records::BrdTypeStruct none{};
    const int board = boardOf(channel);
    return BrdTypes.has(board) ? BrdTypes[board] : none;
}

QString Tester::shownPlace(int channel) const
{
    const records::ExtParam &place = ExtParams[channel];
    return boards::boardWithAddress(place.BrdNr) + QString(", position %1").arg(place.BrdPos + 1);
}

int Tester::boardOf(int channel) const
{
    return ExtParams[channel].BrdNr;
}

ChannelState Tester::stateOf(int channel) const
{
    return PosData[channel].Stat;
}

bool Tester::mayHoldTest(int channel) const
{
    if (!PosData.canBeWritten())
        return true; // nobody knows
    // A blocked channel is judged by the nearest one below that isn't blocked: with 3 and 4
    // blocked, channel 2 answers for 4.
    while (channel > 0 && PosData[channel].Stat == ChannelState::Blocked)
        --channel;
    return records::holdsTest(PosData[channel]);
}

bool Tester::isCombined(int channel) const
{
    for (int first = channel; first >= 0; --first) {
        // The nearest combination at or below the channel decides. One at 2 that blocks 3 reaches
        // to 5, so 5 is combined and 6 is not.
        if (const int blocked = CombChans[first].NumBlocked; blocked > 0)
            return first + blocked >= channel;
    }
    return PosData[channel].Stat == ChannelState::Blocked;
}

bool Tester::mayPoll(int board) const
{
    return PosData.canBeWritten()
           && std::ranges::none_of(channelsOf(board), [&](int channel) { return mayRun(PosData[channel]); });
}

} // namespace calibration
