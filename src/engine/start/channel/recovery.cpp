#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/shellstatus.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/polling.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/reload.h"
#include "engine/start/channel/latetests.h"
#include "engine/start/channel/lostplace.h"
#include "engine/start/channel/resume.h"
#include "engine/start/channel/resumes.h"
#include "engine/start/channel/underway.h"
#include "engine/start/compiler/compiler.h"
#include "engine/start/events.h"
#include "engine/start/files/storedprocedure.h"
#include "engine/start/loading/startmessage.h"
#include "engine/start/waveform/waveformdata.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/suspending.h"
#include "records/vocabulary.h"

// A test whose board has lost its memory.
namespace engine::start {
namespace {

using namespace records;
using base::shared;
using link::isOneOf;
using link::Mode;
using neighbours::ReloadOutcome;

// Older programs stored "no limit" in forms that the present firmware takes for limits.
Result<void> repairStepTable(DataFile &file, const HeaderType &header)
{
    constexpr u32 noLimit = 0xFFFFFFFF, oldNoPowerLimit = 0x80000000;
    constexpr u16 emptyType = emptySlotByte * 0x0101;
    for (int index = stepTablePrefix; index < header.testAlgRec; ++index) {
        const qint64 offset = header.testAlgPtr - 1 + index * qint64(sizeof(dlAlgParam));
        Result<dlAlgParam> step = file.file().recordAt<dlAlgParam>(offset);
        if (!step)
            return failure(step.error());
        if (step->PLim == oldNoPowerLimit || step->RLim == 0) {
            if (step->PLim == oldNoPowerLimit)
                step->PLim = noLimit;
            if (step->RLim == 0)
                step->RLim = noLimit;
            if (Result<void> written = file.file().writeAt(offset, platform::bytesOf(*step)); !written)
                return written;
        }
        if (step->SType == emptyType)
            break;
    }
    return {};
}

// The stored position may be older than the file.
Result<PlacedRecord> takeUpLastSection(DataFile &file, int channel)
{
    return file.currentSection()
        .and_then([&](const FileSection &current) { return repairStepTable(file, current.header); })
        .and_then([&] { return file.lastSection(); })
        .and_then([&](const FileSection &last) {
            VBPositionData &position = shared().positions[channel];
            position.HdrPtr = last.place;
            if (position.Stat
                != ChannelState::Start) // or else it is the level of the procedure that comes next
                position.SubLvl = last.header.SubLvl;
            return file.lastRecord();
        });
}

Mode lastMode(int channel, const chInfoType &recorded)
{
    const u8 published = boardsHoldOneStep() ? link::sharedChannelStatus(channel).RF1 : 0;
    return Mode(((published & modeAndPowerFailBits) ? published : recorded.RF1) & modeCodeMask);
}

u8 withMode(u8 RF1, Mode mode)
{
    return u8((RF1 & ~modeCodeMask) | u8(mode));
}

// The board gets the channel as one with a problem, so that it waits.
Result<void> reloadInterrupted(int channel, DataFile &file, PlacedRecord last, Mode mode)
{
    chInfoType &recorded = last.record.chInfo;
    recorded.RF1 = withMode(recorded.RF1, Mode::Problem);
    recorded.RF2 = StopReason::BoardResetRecorded;
    if (Result<void> marked = file.writeStatus(last); !marked)
        return marked;

    chInfoType published = link::sharedChannelStatus(channel);
    published.RF1 = u8(Mode::Problem);
    published.RF2 = shared().status[channel].RF2 = StopReason::BoardReset;
    if (boardsHoldOneStep()) // which get what the program knows, not the record
        shared().status[channel].RF1 = withMode(shared().status[channel].RF1, Mode::Problem);
    link::publishChannelStatus(channel, published);
    const Result<void> loaded = ReloadChannelProcedure(channel, BoardMemory::Lost).finish();

    recorded.RF1 = withMode(recorded.RF1, mode);
    const Result<void> restored = file.writeStatus(last);
    return loaded ? restored : loaded;
}

bool isStopped(int channel)
{
    return isOneOf(shared().positions[channel].Stat, ChannelState::Suspended, ChannelState::ShutDown,
                   ChannelState::PowerFail);
}

// Whether the test has got a start command, and by its last record would run as soon as it is loaded. That
// record may be from before a stop, as after a power cut, or from before the start.
bool wasCutShort(int channel, Mode recorded)
{
    const ChannelState state = shared().positions[channel].Stat;
    if (state == ChannelState::Starting) // after a resume the last record is that of the stop
        return !isStartDue(channel) && recorded != Mode::EndOfProcedure;
    // In a step without reports the record of a stop may be the last for hours after the resume.
    const bool hasGoneOn = isOneOf(state, ChannelState::Active, ChannelState::NoController)
                           && link::runs(modeOf(shared().status[channel]));
    if (recorded == Mode::EndOfProcedure || (recorded >= Mode::Problem && !hasGoneOn))
        return false;
    if (isStopped(channel)) {
        const bool wasStoppedBeforeItsStart = recorded == Mode::Idle && state != ChannelState::PowerFail
                                              && link::mustStand(channel)
                                              && !movesCharge(modeOf(shared().status[channel]));
        return !wasStoppedBeforeItsStart;
    }
    return isOneOf(state, ChannelState::Active, ChannelState::Waiting, ChannelState::NoController,
                   ChannelState::Problem, ChannelState::Available);
}

// All interrupted tests come back with the same problem, also one that stood for another reason.
void keepStanding(int channel)
{
    using enum ChannelState;
    const ChannelState state = shared().positions[channel].Stat;
    const bool hasOwnProblem = state == Problem && !isBoardReset(shared().status[channel].RF2);
    if ((isOneOf(state, Suspended, ShutDown) || hasOwnProblem) && !isResumeDue(channel))
        link::keepStanding(channel);
}

Result<ReloadOutcome> recover(int channel, DataFile &file, const PlacedRecord &last)
{
    // The polls during the load overwrite it with what the board reports then.
    chInfoType heard{};
    PackStatusRecord(shared().status[channel], heard);
    const Mode mode = lastMode(channel, last.record.chInfo);
    const bool isInterrupted = wasCutShort(channel, mode);
    if (isInterrupted)
        keepStanding(channel);
    const Result<void> loaded = isInterrupted ? reloadInterrupted(channel, file, last, mode)
                                              : ReloadChannelProcedure(channel, BoardMemory::Lost).finish();
    if (!loaded)
        base::guarded(Place::ResumeAfterReload, [&] { return recordLostPlace(channel, heard); });
    return loaded.map([&] { return isInterrupted ? ReloadOutcome::WasInterrupted : ReloadOutcome::Done; });
}

// A stop that the board missed during its reset still holds.
bool restartsByItself(int channel)
{
    return areTestsRestarted() && !runsWaveform(channel) && !isStopped(channel) && !link::mustStand(channel)
           && base::arePlacesKnown() && !neighbours::watchdogs().awaitsPower();
}

} // namespace

ReloadOutcome reloadAfterReset(int channel)
{
    const UnderWay underWay;
    return base::guarded(Place::ResumeAfterReload, ReloadOutcome::Failed, [&]() -> Result<ReloadOutcome> {
        if (!base::ownsDataFile(channel) || base::ActiveDataFileMask(channel).isEmpty()) {
            noteLostByBoard(channel);
            base::storePosition(channel);
            return ReloadOutcome::Failed;
        }
        Result<DataFile> file = base::writeHeldPoints(channel).and_then(
            [&] { return DataFile::ofChannel(channel, DataFile::Mode::Update); });
        if (!file)
            return failure(file.error());
        return takeUpLastSection(*file, channel).and_then([&](const PlacedRecord &last) {
            return recover(channel, *file, last);
        });
    });
}

bool areTestsRestarted()
{
    const TSystemRecord &settings = base::settings();
    return !isOneOf(settings.SystemType, 1, 2, 7) && settings.AutoRestartAfterBrdReset;
}

void restartAfterReset(int channel)
{
    const UnderWay underWay;
    if (!restartsByItself(channel))
        return;
    if (link::awaitOtherBoards(channel)) // which may get their firmware only behind this one
        return restartWithOtherBoards(channel);
    constexpr double contactorSeconds = 0.1;
    if (link::renewDigitalOutputs(channel))
        link::restBoard(link::boardNumberOf(channel), contactorSeconds);
    const bool canResume = CanResumeChannel(channel, true);
    const VBchInfoType standing = shared().status[channel];
    const bool isAnswered = link::startChannel(channel);
    if (!canResume) {
        link::stopForSafety(channel, link::ProblemBit::InMultiLevelPulse);
    } else if (isAnswered) {
        base::publishState(channel, ChannelState::Starting, base::Stored::Later);
        followStart(channel, standing);
    }
    link::restBoard(link::boardNumberOf(channel), 0.05);
}

bool isRestartDue(int channel)
{
    const bool hasTest = isBoardReset(shared().status[channel].RF2) || link::mayRunOutOfReach(channel);
    return hasTest && link::willTakeTests(link::boardNumberOf(channel)) && restartsByItself(channel);
}

bool ResumeAfterReload(int channel)
{
    const ReloadOutcome outcome = reloadAfterReset(channel);
    if (outcome == ReloadOutcome::WasInterrupted)
        restartAfterReset(channel);
    return outcome != ReloadOutcome::Failed;
}

} // namespace engine::start
