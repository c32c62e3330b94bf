#include "engine/start/board/reload.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/highspeed.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/calibration.h"
#include "engine/start/board/resumepoint.h"
#include "engine/start/board/verification.h"
#include "engine/start/channel/forcestep.h"
#include "engine/start/compiler/compiler.h"
#include "engine/start/files/readback.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/request/startflags.h"
#include "engine/start/waveform/resume.h"
#include "engine/start/waveform/waveformdata.h"
#include "records/layouts.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

Result<void> refreshEngineState(int channel, const StoredProcedure &procedure)
{
    base::arrays().safety[channel] = {};
    shared().positions[channel].PendingEScode = 0;
    if (base::arrays().singleSteps.has(channel))
        base::arrays().singleSteps[channel] = {};
    storeCompiledProcedure(channel, procedure);

    return RestoreInitialTareData(channel)
        .and_then([&] { return base::LoadProcFromActiveFile(channel); })
        .and_then([&] { return LoadEmlpProfile(channel); })
        .map([&] {
            neighbours::devices().LoadCANProfile(-1, channel, {});
            if (link::isHighPowerSystem())
                neighbours::dialogs().ShowT4Details(channel);
        });
}

// A board that has only been stopped behind a return from a subroutine keeps its status. One that has lost
// the test may have been idle since its reset.
bool needsStatus(int channel, const chInfoType &present, BoardMemory memory)
{
    const VBPositionData &position = shared().positions[channel];
    return subroutineMoveOf(position) < SubroutineMove::Return || memory == BoardMemory::Lost
           || link::Mode(present.RF1 & modeCodeMask) == link::Mode::Idle
           || position.Stat == ChannelState::Starting;
}

// Only a start command sets a channel going. One that ran with its status would run unasked, and would be set
// back when the status has to be sent again.
// A high-power channel goes on telling of that status while it connects. With its old problem it would look
// like one that drives nothing, which nobody stops.
void makeStand(chInfoType &point, BoardMemory memory)
{
    const auto mode = link::Mode(point.RF1 & modeCodeMask);
    const bool waitsForPc = link::isOneOf(mode, link::Mode::WaitingForChamber, link::Mode::NeedsPc);
    const bool goesOnBehindProblem =
        mode == link::Mode::Problem && link::isHighPowerSystem() && memory == BoardMemory::Kept;
    if ((link::runs(mode) && !(waitsForPc && memory == BoardMemory::Lost)) || goesOnBehindProblem)
        point.RF1 = u8((point.RF1 & ~modeCodeMask) | u8(link::Mode::Suspended));
}

link::BoardWork downloadWholeProcedure(int channel, StoredProcedure procedure, chInfoType present,
                                       BoardMemory memory)
{
    // The last record is read before the first pause, in which the board may add others.
    const Result<PlacedRecord> last = DataFile::ofChannel(channel).and_then(&DataFile::lastRecord);
    if (!last)
        co_return failure(last.error());
    Result<void> loaded;
    if (runsWaveform(channel))
        loaded = reloadWaveform(channel);
    else
        loaded = co_await downloadTables(channel, procedure);
    if (!loaded || !needsStatus(channel, present, memory))
        co_return loaded;
    Result<chInfoType> point = resumePoint(channel, *last, present);
    if (!point)
        co_return failure(point.error());
    makeStand(*point, memory);
    link::concludePendingStop(channel);
    loaded = co_await downloadStatusPoint(channel, *point);
    if (loaded) {
        link::clearParallelRSums(channel);
        // With the number of an older record, the channel would seem to have begun when the next status
        // comes.
        shared().status[channel].Rec_Number = point->Rec_Number;
    }
    co_return loaded;
}

// A late reply may have set the status back behind the last record. And a board forgets in its reset that it
// asked for the next step; the record of the step's end still tells.
void completeFromRecord(int channel, chInfoType &point)
{
    const Result<chInfoType> last = ReadLastDataRecord(channel);
    if (!last)
        return;
    const bool isOfSameRound =
        last->Rec_Number == point.Rec_Number && last->Step == point.Step
        && std::memcmp(&last->loopcount, &point.loopcount, sizeof point.loopcount) == 0;
    if (last->Rec_Number > point.Rec_Number)
        point = *last;
    else if (point.GOTO_byte1 == 0 && isOfSameRound)
        point.GOTO_byte1 = last->GOTO_byte1;
}

Result<void> downloadPresentStep(int channel, const chInfoType &present, BoardMemory memory)
{
    if (!needsStatus(channel, present, memory)) {
        noteEndsOnBoard(channel);
        return {};
    }
    // At a start the status counts with which the new section begins, whatever the board said last.
    const bool isStarting = shared().positions[channel].Stat == ChannelState::Starting;
    const bool knowsStatus = (present.RF1 & modeAndPowerFailBits) != 0 && !isStarting;
    Result<chInfoType> point = knowsStatus ? present : ReadLastDataRecord(channel);
    if (!point)
        return failure(point.error());
    if (knowsStatus)
        completeFromRecord(channel, *point);
    link::enterStatus(channel, *point);
    // A channel that was stopped between two steps still asks for the next.
    const int asked = point->GOTO_byte1 - 1;
    const bool stepIsOver = !isStarting && asked >= 0 && asked < stepSlots && asked != point->Step;
    const int step = stepIsOver ? asked : point->Step;
    if (!ForceChannelToStep(channel, step,
                            stepIsOver ? ForceMode::NextStepAfterReload : ForceMode::AfterReload))
        return failure(QString("Step %1 of channel %2 did not reach its board.")
                           .arg(step + 1)
                           .arg(base::shownNumber(channel)));
    return {};
}

void finishReload(int channel)
{
    constexpr quint8 ignoreCapacitorTimeOut = 3;
    if (link::isHighPowerSystem() && base::ReadDebugIniBool(u"General", u"IgnoreCapChargeTimeout", false))
        link::SendRelayCommand(channel, ignoreCapacitorTimeOut);
    link::ClearChannelTableEntry(channel);
    waveFormData(channel).JustRecovered = true;
    neighbours::exec().noteChannelReloaded(channel);
    neighbours::remote().noteChannelReloaded(channel);
}

} // namespace

link::BoardWork ReloadChannelProcedure(int channel, BoardMemory memory)
{
    // The polls in the pauses overwrite it with what the half-loaded board reports.
    chInfoType present{};
    records::PackStatusRecord(shared().status[channel], present);

    const Result<StoredProcedure> procedure = readStoredProcedure(channel);
    Result<void> loaded = procedure.and_then(
        [&](const StoredProcedure &stored) { return refreshEngineState(channel, stored); });
    if (loaded && boardsHoldOneStep())
        loaded = downloadPresentStep(channel, present, memory);
    else if (loaded)
        loaded = co_await downloadWholeProcedure(channel, *procedure, present, memory);
    if (loaded)
        loaded = sendSafetyValues(channel);
    if (loaded)
        finishReload(channel);
    co_return loaded;
}

} // namespace engine::start
