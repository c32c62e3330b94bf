/*
 * Loads the binary configuration records of channels, auxiliary boards and controller boards into
 * state(), and writes the channel records back. The loaders pass through readEach, which hands
 * over one record at a time and says whether the file held all of it, so that each loader can
 * choose its own default. LoadExtChannelParams has to run before LoadBoardTypes, which derives
 * each board's first channel from extParams. It also sets lacksExtParams, by which storeSpecs
 * later refuses to overwrite an Ext.cfg that could not be read.
 */
#include "frontend/startup/config/channelfiles.h"

#include "formats/config/places.h"
#include "formats/config/recordfile.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/combination.h"
#include "records/devices/auxiliary.h"
#include "records/layouts.h"
#include "records/sharedtable.h"

namespace frontend {
namespace {

Q_LOGGING_CATEGORY(lcFiles, "trevik.frontend.config")

using namespace records;

constexpr QStringView channelFile = u"chData.cfg";
constexpr QStringView auxFile = u"aiData.cfg";
constexpr QStringView extensionFile = u"Ext.cfg";
constexpr QStringView boardFile = u"brd.cfg";
constexpr QStringView combinedFile = u"combCh.cfg";

constexpr u8 timingDataFlag = 2; // of a board's SWFlags

// A new tester lacks them all.
bool hasRunBefore()
{
    return !platform::isMissing(systemFile(boardFile)) || !platform::isMissing(systemFile(u"Position.dat"));
}

// Has to run before readEach, which creates the missing file and so removes the evidence. On a new
// tester it also has to run before LoadBoardTypes: once that has created brd.cfg, the tester
// counts as one that has run before.
void tellIfMissing(QStringView name, const QString &effect)
{
    if (hasRunBefore() && platform::isMissing(systemFile(name)))
        postAlert(QString("The settings file %1 is missing. %2 Shut the program down, put back a copy of the "
                          "file, and start it again.")
                      .arg(name, effect));
}

// Calls `take(index, record, isWhole)` `count` times: what the file lacks reads as zeros.
template<typename T>
Result<void> readEach(QStringView name, int count, const auto &take)
{
    constexpr qsizetype size = sizeof(T);
    const QString path = systemFile(name);
    // A missing file becomes an empty one, so the read below succeeds and reports no record as
    // whole.
    if (platform::isMissing(path)) {
        if (const auto created = platform::replaceFileUnsynced(path, {}); !created)
            return created;
    }
    // With records of 100 bytes, a file of 250 holds two whole ones. The third is handed over with
    // isWhole false, though its first half has data. If the read fails, `take` is not called at
    // all.
    return formats::readRecordBytes(path, size, count).map([&](const QByteArray &bytes) {
        for (int index = 0; index < count; ++index)
            take(index, platform::valueAt<T>(bytes, index * size), bytes.size() >= (index + 1) * size);
    });
}

// Whole or not at all.
Result<void> createIfMissing(QStringView name, int count, const auto &recordOf)
{
    if (!platform::isMissing(systemFile(name)))
        return {};
    QByteArray content;
    // The whole content is built first and then written in one go, so an interruption can't leave
    // a file with just some of the defaults. A count of 0 creates an empty file.
    for (int index = 0; index < count; ++index)
        content.append(platform::bytesOf(recordOf(settings().SystemType, index)));
    return platform::replaceFile(systemFile(name), content);
}

// With the records before it that a short file lacks: they would be zeros from now on, and no longer
// defaults.
template<typename Stored, typename Held>
Result<void> store(QStringView name, const Array<Held> &list, formats::RecordRange channels,
                   void (*convert)(const Held &, Stored &))
{
    const QString path = systemFile(name);
    // If the file holds 4 records and channel 6 is to be stored, `first` is 4 and the range {4, 3}
    // writes 4, 5 and 6. The division drops a record that is cut off at the end, so that one is
    // rewritten too. A missing file counts as size 0.
    const int first =
        int(std::min<qint64>(channels.first, platform::fileSize(path).value_or(0) / qint64(sizeof(Stored))));
    return formats::updateRecords<Stored>(path, {first, channels.first + channels.count - first},
                                          [&](int index, Stored &stored) { convert(list[index], stored); });
}

Result<void> storeSpecs(formats::RecordRange channels)
{
    // chData.cfg goes first and is stored even when Ext.cfg is refused. After a failed read,
    // extParams holds the usual places instead of the tester's own, and storing them would destroy
    // the file's real contents.
    return store(channelFile, state().chParms, channels, ChParmFromVB).and_then([&]() -> Result<void> {
        if (state().lacksExtParams)
            return failure("Ext.CFG could not be read when the program started, so it was left as it is. "
                           "Shut the program down, and start it again when the file can be read.");
        return store(extensionFile, state().extParams, channels, ExtParamFromVB);
    });
}

// Only for records that were read: by a missing date the engine knows that the file must not be written.
void fillDates(TVBExtParam &read)
{
    for (Text16<18> *stamp : {&read.Idt, &read.Vdt, &read.extdt}) {
        if (*stamp == Text16<18>{})
            platform::setField(*stamp, u"01/01/? 24:00");
    }
}

// Builds the table from a place to its channel. With 8 positions per board, board 2 and position 3
// give entry 19. It stops at the first channel outside the table, and the channels before it stay
// entered.
Result<void> mapBoardPositions()
{
    const int perBoard = formats::positionsPerBoard(settings().SystemType);
    for (int channel = 0; TVBExtParam & each : state().extParams) {
        const int entry = each.BrdNr * perBoard + each.BrdPos;
        if (!state().BoardPositionTable.has(entry))
            return failure(QString("Channel %1 lies on no board.").arg(shownNumber(channel)));
        state().BoardPositionTable[entry] = u16(channel++);
    }
    return {};
}

bool hasUserTimes()
{
    return settings().SystemType == 0 || settings().SystemType == 6 || settings().SystemType == 7;
}

void takeBoard(int index, BrdTypeStruct stored, bool isWhole)
{
    // A record that is cut off is replaced as a whole, since its missing fields would read as
    // zeros next to real values.
    if (!isWhole)
        stored = formats::defaultBoard(settings().SystemType, index);
    if (settings().SystemType == 1)
        stored.brdType = 0;
    else
        stored.ACimpInProgress = 0;
    // The four times count as unset only if they are all 0. A single one that differs keeps the
    // others at 0, as stored.
    if (hasUserTimes() && !stored.PWR_OFF_USER && !stored.CHG_CD_USER && !stored.ISO_CONN_USER
        && !stored.DL_lost_heartbeat)
        formats::setDefaultUserTimes(stored);
    BrdTypeToVB(stored, state().boards[index]);
    // The operator is told, but the board is loaded as it is and the start goes on.
    if (stored.activeChan == 2)
        platform::notify({"3 channels per controller board is no longer allowed. Please reconfigure NOW!"});
}

// Relies on extParams for the places and on boards being filled. It looks at position 0 alone, so
// a board without a channel there keeps the FirstChanOnBrd it was loaded with.
Result<void> noteFirstChannels()
{
    for (int channel = 0; channel < channelCount(); ++channel) {
        const TVBExtParam &place = state().extParams[channel];
        if (place.BrdPos != 0)
            continue;
        if (!state().boards.has(place.BrdNr))
            return failure(
                QString("Channel %1 lies on a board that the tester lacks.").arg(shownNumber(channel)));
        state().boards[place.BrdNr].FirstChanOnBrd = u16(channel);
    }
    return {};
}

// The calibration program writes 1 when it gives a board timing data; 2 says that the tester has seen them.
void acknowledgeTimingData()
{
    const auto usesTimingData = [](const TVBBrdTypeStruct &board) { return board.SWFlags & timingDataFlag; };
    // Without a board that uses timing data, System.ini is not touched.
    if (!hasUserTimes() || std::ranges::none_of(state().boards, usesTimingData))
        return;
    (void)changeSystemIni([](platform::IniFile &ini) {
        // Only 1 becomes 2. A missing key reads as 0 and is not created.
        if (ini.readInt(u"Misc_Options", u"UseBoardTimingData", 0) == 1)
            ini.writeInt(u"Misc_Options", u"UseBoardTimingData", 2);
    });
}

// Returns whether it was loaded, or else tells why not. The start goes on, since nobody may be there after a
// power failure.
bool orTell(const Result<void> &loaded, const QString &file, const QString &advice = {})
{
    if (loaded)
        return true;
    // The log gets the exact cause, the operator just the file and the advice.
    qCWarning(lcFiles).noquote() << loaded.error();
    postAlert("There is an error in " + file + " if this error occurs again reset board defaults" + advice);
    return false;
}

float unlessZero(float slope)
{
    return slope == 0 ? 1 : slope;
}

// Works on a copy, so the caller has to assign the result.
CdParm withSlopes(CdParm side)
{
    side.Islope = unlessZero(side.Islope);
    side.Islope1 = unlessZero(side.Islope1);
    side.Islope2 = unlessZero(side.Islope2);
    side.Islope3 = unlessZero(side.Islope3);
    return side;
}

} // namespace

Result<void> LoadChannelData()
{
    tellIfMissing(channelFile,
                  "All channels have default limits and scales, by which no test can be relied on.");
    return readEach<ChParm>(channelFile, channelCount(), [](int channel, ChParm stored, bool isWhole) {
        // Cut-off and lacking records alike get the channel's default; nothing is written back to
        // the file.
        if (!isWhole)
            stored = formats::defaultChannel(channel);
        for (CdParm *side : {&stored.chg, &stored.dis}) {
            // A percentage has to lie within 1 to 100: 0 and 150 both become 100, while 80 stays.
            if (side->R1UsefulPct == 0 || side->R1UsefulPct > 100)
                side->R1UsefulPct = 100;
        }
        ChParmToVB(stored, state().chParms[channel]);
    });
}

Result<void> LoadAuxInputBoards()
{
    // A tester without auxiliary boards doesn't need the file, so nobody is told. The read below
    // still runs, for 0 records, and creates the file if it is missing.
    if (settings().Auxiliary_Input_Boards > 0) {
        const QString effect =
            "The channels lack their auxiliary inputs, such as temperatures: no limit goes "
            "by them, and a test whose step may end by one is stopped.";
        tellIfMissing(auxFile, effect);
        if (platform::isMissing(systemFile(u"chPos.dat"))) // of older programs, which is converted
            tellIfMissing(u"AuxAssignment.dat", effect);
    }
    return readEach<AiBoardParam>(
        auxFile, settings().Auxiliary_Input_Boards, [](int board, AiBoardParam stored, bool) {
            for (AiPanelParam &panel : std::span(stored.Panel).first(auxPanelsPerBoard)) {
                for (AiParam &input : panel.Input) {
                    // The cast makes a stored 0xFFFF count as -1, so an input without a positive
                    // channel number loses its priority.
                    if (i16(input.Chan.Channel) <= 0)
                        input.Priority = 0;
                }
            }
            AiBoardToVB(stored, state().auxBoards[board]);
        });
}

Result<void> LoadCombinedChannels()
{
    // Checked before the file is read or created, so a tester with too many channels leaves both
    // file and memory alone.
    if (channelCount() > channelMapSize)
        return failure(QString("A tester can have at most %1 channels.").arg(channelMapSize));
    // Whether a record is whole doesn't matter here: a channel that the file lacks is loaded with
    // zeros.
    return readEach<StoredCombChan>(
        combinedFile, channelCount(), [](int channel, StoredCombChan stored, bool) {
            state().combinedChannels[channel] = {stored.NumBlocked, stored.chgImax, stored.disImax};
        });
}

bool LoadExtChannelParams()
{
    // Counts the whole records. They stand at the start of the file, so this is also the first
    // channel that placeNewChannels has to find a place for.
    int known = 0;
    const auto take = [&](int channel, const ExtParam &stored, bool isWhole) {
        ExtParamToVB(stored, state().extParams[channel]);
        fillDates(state().extParams[channel]);
        known += isWhole;
    };
    // Cleared first, so places without a channel read as noChannel and nothing is left from an
    // earlier load.
    state().BoardPositionTable.assign(channelMapSize, noChannel);
    const Result<void> read =
        createIfMissing(extensionFile, channelCount(), formats::defaultExtension).and_then([&] {
            return readEach<ExtParam>(extensionFile, channelCount(), take);
        });
    state().lacksExtParams = !read;
    // After a failed read `known` is still 0, so the channels get their usual places and the
    // program can go on with those.
    formats::placeNewChannels(settings().SystemType, known, state().extParams);
    // Runs even after a failed read, so that the table matches the places just given. If both
    // fail, the read error is the one reported.
    const Result<void> mapped = mapBoardPositions();
    QString advice = ". If the channels have other places than the usual ones, start no test before you have "
                     "put back an older copy of the file and restarted the program.";
    if (!read)
        advice += " Until then, each test that a power failure has stopped waits for its resume.";
    return orTell(read.and_then([&] { return mapped; }), "Ext.CFG", advice);
}

bool LoadBoardTypes()
{
    const int count = std::max<int>(settings().Channel_Controller_Boards, 0);
    // Sized before the file is opened, so that the boards exist with empty records even if the
    // steps below fail.
    state().boards.assign(std::size_t(count), {});
    // Each step runs only if the one before succeeded. If a channel has no valid board, the boards
    // stay loaded but the timing data are not acknowledged.
    return orTell(createIfMissing(boardFile, count, formats::defaultBoard)
                      .and_then([&] { return readEach<BrdTypeStruct>(boardFile, count, takeBoard); })
                      .and_then(noteFirstChannels)
                      .map(acknowledgeTimingData),
                  "BRD.CFG");
}

// Corrects the slopes in state() as well as in the files, so memory and disk agree. `channel`
// counts from 0.
Result<void> SaveChannelSpecRecords(int channel)
{
    TVBChParm &parm = state().chParms[channel];
    parm.chg = withSlopes(parm.chg);
    parm.dis = withSlopes(parm.dis);
    TVBExtParam &extension = state().extParams[channel];
    extension.eccslope = unlessZero(extension.eccslope);
    extension.ELCslope = unlessZero(extension.ELCslope);
    return storeSpecs({channel, 1});
}

Result<void> storeAllChannels()
{
    const formats::RecordRange all{0, channelCount()};
    // `store` takes a function pointer and deduces its types from it, which a lambda does not
    // allow. The plus sign below turns `pack` into that pointer, so it must not capture anything.
    const auto pack = [](const TCombChan &from, StoredCombChan &to) {
        to = {from.NumBlocked, from.chgImax, from.disImax};
    };
    // combCh.cfg is written last, and not at all if either file before it fails or Ext.cfg is
    // refused.
    return storeSpecs(all).and_then(
        [&] { return store(combinedFile, state().combinedChannels, all, +pack); });
}

} // namespace frontend
