#include "engine/start/waveform/waveformstep.h"

#include "engine/api/link.h"
#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/recording/procedurename.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/board/verification.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/markers.h"
#include "engine/start/waveform/transfer.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/bytes.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

enum ProfileSlot { StartSlot = 57, FirstBlockSlot = 58, EndSlot = 59 };
enum EndCode : int { WaveformOver = 1, Forced = 199 };

constexpr int fatalEndEvent = 184;

// The board went on with its clock and its records while the transfer kept it from being polled.
void catchUpWithBoard(int channel, chInfoType &point)
{
    if (!boardsAreVerified())
        return;
    const Result<QByteArray> bytes = readBoardMemory(channel, boardStatusAddress, sizeof point);
    if (!bytes)
        return;
    const auto present = platform::valueAt<chInfoType>(*bytes);
    if (present.test_time <= point.test_time || present.Rec_Number < point.Rec_Number)
        return;
    point.step_time += present.test_time - point.test_time;
    point.test_time = present.test_time;
    point.Rec_Number = present.Rec_Number;
}

// The channel's status on the last marker step, with `counters` in place of its own.
chInfoType markerStatusPoint(int channel, ChargeAndEnergy counters)
{
    chInfoType point{};
    records::PackStatusRecord(shared().status[channel], point);
    catchUpWithBoard(channel, point);
    point.Step = MarkerStep::Finished - 1;
    setCounters(point, counters);
    showSums(point, {}, {});
    return point;
}

// Sends the channel to the last marker step, from where the board counts on. What a parallel resistor has
// taken so far is in the counters.
Result<void> sendToMarker(int channel, ChargeAndEnergy counters)
{
    const chInfoType point = markerStatusPoint(channel, counters);
    if (link::hasParallelResistor(channel))
        link::beginParallelRSums(channel);
    return downloadStatusPoint(channel, point).finish();
}

// Should the program end while the channel is sent to the marker, the next run finds here what is to follow.
void noteWaveformStep(int channel, int step)
{
    VBPositionData &position = shared().positions[channel];
    position.WFReturnStep = u8(step);
    position.Flags &= u8(~waveformHasPlayedFlag);
    base::runningStep(channel).forcedTo = 0;
    base::storeRunningStep(channel);
    base::storePosition(channel);
}

void enterWaveform(int channel, const QString &name, qint64 dataFileSize)
{
    VBchInfoType &status = shared().status[channel];
    WaveFormData &waveform = waveFormData(channel);
    waveform = {.JustRecovered = waveform.JustRecovered,
                .Last = countersOf(status),
                .CANandTvkNetWFLimit = waveform.CANandTvkNetWFLimit};
    showSums(status, {}, {});

    VBPositionData &position = shared().positions[channel];
    position.WFStartPtr = qint32(std::min<qint64>(dataFileSize, std::numeric_limits<qint32>::max()));
    setNewestBlock(channel, 0);
    position.Flags |= waveformRunsFlag;
    // A name with a dot gets the extension, or else what follows the dot would be taken for one.
    SetChannelProcName(channel, platform::extensionOf(name).isEmpty() ? name : name + waveformExtension);
    base::storePosition(channel);
}

bool loadFirstBlock(int channel, const WaveformBlock &first)
{
    const base::ProfileBracket bracket(FirstBlockSlot);
    if (!sendBlock(channel, first))
        return false;
    setNewestBlock(channel, first.number);
    base::storePosition(channel);
    link::SendChannelCommand120(channel, 0);
    return true;
}

Result<QString> procedureNameOf(int channel)
{
    return DataFile::ofChannel(channel).and_then([](const DataFile &file) {
        return file.currentSection().and_then(
            [&](const FileSection &section) { return base::procedureNameIn(file.file(), section.header); });
    });
}

bool restoreProcedure(int channel, const StoredProcedure &procedure)
{
    const bool tablesHeld = downloadTablesUnderMarker(channel, procedure).finish().has_value();
    if (endAreaAddress + procedure.endArea.size() > powerSafetyAddress)
        SendFWPowerSafetyDLL(channel);
    link::SendChannelCommand120(channel, 0);
    const ChargeAndEnergy counters = withoutZeroPoint(countersOf(shared().status[channel]));
    return sendToMarker(channel, counters) && tablesHeld;
}

} // namespace

void DownloadWaveformFromFile(int channel)
{
    const base::ProfileBracket bracket(StartSlot);
    if (runsWaveform(channel) || base::findActiveDataFile(channel).isEmpty())
        return;
    const Result<qint64> size =
        DataFile::ofChannel(channel).and_then([](const DataFile &file) { return file.file().size(); });
    if (!size)
        return suspendWaveform(channel, {.sentence = size.error()});

    const int step = shared().status[channel].Step;
    const QString name = StepDisplayName(base::procRows(channel).legacy[step + 1]);
    const WaveformBlock first = compileChannelBlock(channel, name, step);
    if (first.refused)
        return suspendWaveform(channel, *first.refused);
    if (!PrepareWaveformMarkers(channel))
        return suspendWaveform(channel,
                               {.sentence = "The board did not take the marker steps of the waveform."});

    noteWaveformStep(channel, step);
    link::goToStep(channel, {.from = step + 1, .to = MarkerStep::Finished, .reason = Forced});
    enterWaveform(channel, name, *size);
    // The board may still hold the procedure in its place.
    if (!loadFirstBlock(channel, first))
        return suspendWaveform(channel, {.sentence = "The waveform did not reach its board."});
    beginFirstLevel(channel);
}

void beginFirstLevel(int channel)
{
    // Where the board's memory can't be read, only its last data point has the number and time to go on from.
    if (!boardsAreVerified())
        link::fetchDuringSteps(channel);
    VBchInfoType &status = shared().status[channel];
    setCounters(status, withZeroPoint(countersOf(status)));
    if (const Result<void> sent = sendToMarker(channel, countersOf(status)); !sent)
        qCWarning(lcStart).noquote() << sent.error();
    if (link::isHighPowerSystem())
        link::waitForBoardOf(channel, 0.2);
    link::goToStep(channel, {.from = MarkerStep::Finished, .to = 1, .reason = Forced});
}

void DownloadWaveformStep(int channel)
{
    const base::ProfileBracket bracket(EndSlot);
    VBPositionData &position = shared().positions[channel];
    if (!runsWaveform(channel) || platform::trimmedText(position.DataFileName).isEmpty())
        return;
    const Result<QString> name = procedureNameOf(channel);
    const Result<StoredProcedure> procedure =
        name.and_then([&](const QString &) { return readStoredProcedure(channel); });
    if (!procedure) {
        link::stopChannel(channel, link::Until::NextStart);
        link::keepStanding(channel);
        return base::reportFailure(Place::DownloadWaveformStep, procedure.error(), channel);
    }

    // Without its procedure the channel isn't through with the waveform: the board may still hold levels, and
    // its reset may be lost like the transfer. The next status from behind the last level brings the channel
    // here again.
    if (!restoreProcedure(channel, *procedure)) {
        reportChannelEvent(channel, fatalEndEvent);
        StorePosXX(channel);
        ResetBoard(link::boardNumberOf(channel));
        return;
    }
    // The end of the waveform is stored before the channel goes on, which it may do only once, in whatever
    // run of the program.
    SetChannelProcName(channel, *name);
    position.Flags &= u8(~waveformRunsFlag);
    waveFormData(channel).BlockNum = 0;
    base::storePosition(channel);
    goOnBehindWaveform(channel);
}

void goOnBehindWaveform(int channel)
{
    link::goToStep(channel,
                   {.from = MarkerStep::Finished, .to = stepBehindMarker(channel), .reason = WaveformOver});
}

} // namespace engine::start
