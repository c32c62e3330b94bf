#include "engine/link/supervision/handover/type1steps.h"

#include "engine/api/link.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/sections.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/wire/boardtable.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/procedures/compiled.h"

#include <map>

namespace engine::link {
namespace {

using base::shared;
using neighbours::ForceMode;
using records::ChannelState;
using records::VBchInfoType;

enum Reason : quint8 { AsksForStep = 17, PulseMeasured = 0x81, Stopped = 192, Finished = 193 }; // in RF2

constexpr int pulseResistanceStep = 28;
constexpr int resistanceEnd = 41;
constexpr int atLeast = 2, atMost = 3;
constexpr quint8 faultEndBit = 0x80; // of GOTO_byte1
constexpr quint32 longestJumpMs = 300'000;

constexpr double fullScaleCount = 65535;
constexpr int sampleCount = 20; // in words 20 down to 1
constexpr int pulseCurrentWord = 21;
constexpr int firstSettledSample = 8, firstSettledOnSlowChannels = 14;

constinit UnitOf<std::map<int, VBchInfoType>> doubtfulStatuses; // by channel

bool asksForStep(const VBchInfoType &record)
{
    return modeOf(record) == Mode::Analyzer && record.RF2 == AsksForStep && record.GOTO_byte1 > 0;
}

bool isOlder(const VBchInfoType &record, const VBchInfoType &other)
{
    return record.test_time < other.test_time || record.Rec_Number < other.Rec_Number;
}

// A channel that is driven by hand has no test. It tells its raw readings in place of the test time.
bool isDrivenByHand(int channel)
{
    return base::isUnderMaintenance(channel) || base::stateOf(channel) == ChannelState::RemoteMaintenance;
}

// A late reply can pass for the answer to a new poll, and the channel would get its last step again. So a
// status that sets the channel back, or asks for a step that it was given, is held back until the board says
// it once more. Returns whether this one is.
bool holdBackIfDoubtful(int channel, const VBchInfoType &record)
{
    const VBchInfoType &known = shared().status[channel];
    const auto doubted = doubtfulStatuses->extract(channel);
    const bool isBehind = !isDrivenByHand(channel) && isOlder(record, known);
    const bool isSaidAgain =
        doubted && modeOf(doubted.mapped()) == modeOf(record) && !isOlder(record, doubted.mapped());
    if (isSaidAgain || !(isBehind || (asksForStep(record) && asksForStep(known))))
        return false;
    doubtfulStatuses->emplace(channel, record);
    return true;
}

// The last run of the program may have given the channel its next step, and ended before the board told of
// it. Behind a reset the board stands with that step.
void takeUpStep(int channel, const VBchInfoType &record)
{
    const VBchInfoType &known = shared().status[channel];
    const int next = known.GOTO_byte1 - 1;
    const bool wasAtEnd = next >= 0 && next != known.Step && !(known.GOTO_byte1 & faultEndBit);
    const bool hasStep = !isOneOf(modeOf(record), Mode::Idle, Mode::EndOfProcedure);
    if (wasAtEnd && hasStep && record.GOTO_byte1 != known.GOTO_byte1 && !isOlder(record, known))
        neighbours::start().takeUpNextStep(channel, next);
}

// The board knows only its one step; the number is the PC's.
void storeKeepingStep(int channel, const VBchInfoType &record)
{
    VBchInfoType &status = shared().status[channel];
    status.Step = std::exchange(status, record).Step;
}

bool takeRecordedJump(int channel)
{
    const bool hasJumped = std::exchange(shared().positions[channel].PendingEScode, 0) > 0;
    if (hasJumped)
        base::storePosition(channel);
    return hasJumped;
}

void writePoint(int channel)
{
    records::VBPositionData &position = shared().positions[channel];
    const VBchInfoType &status = shared().status[channel];
    // At the stop for a jump nothing is recorded: the record that ends the step was written when the jump was
    // asked for.
    const bool hasJumped = takeRecordedJump(channel);
    if (status.RF2 != Stopped || !hasJumped)
        recordWithSections(channel, status);
    position.LastGoodVoltage = status.voltage;
}

bool resistanceMeetsEnd(int channel, int step, float ohms)
{
    records::dlERParam end{};
    if (base::GetCompiledEndCond(channel, step, 0, end) != 0 || end.SType != resistanceEnd)
        return false;
    const auto threshold = float(end.WorkArea[2] + end.WorkArea[3] / 10000.0);
    return (end.Oper == atLeast && ohms >= threshold) || (end.Oper == atMost && ohms <= threshold);
}

void giveNextStep(int channel, VBchInfoType record, bool isPoint)
{
    const VBchInfoType &status = shared().status[channel];
    const int step = status.Step;
    const bool wasPulse = neighbours::start().ReadStoredStep(channel, step) == pulseResistanceStep;
    if (wasPulse && !(modeOf(status) == Mode::Impedance && status.RF2 == PulseMeasured)) {
        record.RF1 = quint8((record.RF1 & ~records::modeCodeMask) | quint8(Mode::Impedance));
        record.RF2 = PulseMeasured;
        record.current = record.aux_data.AsWords[pulseCurrentWord];
        isPoint = true;
    }
    storeKeepingStep(channel, record);
    if (isPoint)
        writePoint(channel);
    UpdateChannelState(int(modeOf(record)), record.RF2, channel);

    if ((record.GOTO_byte1 & faultEndBit) || isStopPending(channel)
        || !isOneOf(shared().positions[channel].Stat, ChannelState::Active, ChannelState::Suspended))
        return;
    const bool jumps = !wasPulse || resistanceMeetsEnd(channel, step, PulseResistance(record, channel));
    base::arrays().singleSteps[channel] = {};
    // There is no start without the step, or it would repeat the last one. The board goes on asking for it.
    if (neighbours::start().ForceChannelToStep(channel, jumps ? record.GOTO_byte1 - 1 : step + 1,
                                               ForceMode::StepChange))
        ChStartDLL(channel);
}

// Nothing is stored until the channel has stopped for its jump.
void followJump(int channel, const VBchInfoType &record, bool isPoint)
{
    base::TSetSingleStepBuffer &jump = base::arrays().singleSteps[channel];
    if (modeOf(record) == Mode::Suspended && record.RF2 == Stopped) {
        terminateTest(channel, Afterwards::Unchanged, Outputs::Stay);
        pauseBoard(boardNumberOf(channel), 0.01);
        // The jump is forgotten before the start, whose first data point may come in its answer's company.
        const int step = std::exchange(jump, {}).ToStep;
        if (isPoint) // else the stop's own data point is still to come
            takeRecordedJump(channel);
        const bool waitsForPower = standsForPowerFailure(channel);
        if (waitsForPower) // nobody could resume it by the jump's reason
            shared().status[channel].RF2 = Stopped;
        const ForceMode mode = waitsForPower ? ForceMode::NextStepAfterReload : ForceMode::StepChange;
        if (neighbours::start().ForceChannelToStep(channel, step, mode) && !waitsForPower)
            ChStartDLL(channel);
        else
            switchOutputsOff(channel);
    } else if (GetTickDiff(jump.SetTime, platform::tick32()) > longestJumpMs) {
        jump = {};
    }
}

// The last run of the program may have ended in the middle of a jump, or the board have fallen silent there.
// By its state the test would run for ever.
void suspendIfHalted(int channel)
{
    if (modeOf(shared().status[channel]) != Mode::Idle || wasOrderedToRun(channel)
        || !isOneOf(base::stateOf(channel), ChannelState::Active, ChannelState::Waiting)
        || !base::hasActiveDataFile(channel) || *shared().downloadBoard == boardNumberOf(channel))
        return;
    keepStanding(channel);
    switchOutputsOff(channel); // a jump leaves them on
    base::publishState(channel, ChannelState::Suspended);
    base::ShowSafeMessage(
        QString("Channel %1 was interrupted on its way to another step. Its test stands: resume the channel.")
            .arg(base::shownNumber(channel)));
}

void store(int channel, const VBchInfoType &record, bool isPoint)
{
    records::VBPositionData &position = shared().positions[channel];
    takeUpStep(channel, record);
    storeKeepingStep(channel, record);
    suspendIfHalted(channel);
    if (isPoint && record.RF2 == Finished)
        shared().status[channel].voltage = position.LastGoodVoltage;
    if (isPoint)
        writePoint(channel);
    if (position.Flags & records::powerFailurePendingFlag) {
        const bool hadToStand = mustStand(channel);
        base::publishState(channel, ChannelState::PowerFail, base::Stored::Later);
        stopChannel(channel, Until::Resumed);
        if (!hadToStand)
            letRun(channel);
        position.Flags &= quint8(~records::powerFailurePendingFlag);
        StorePosXX(channel);
    }
}

} // namespace

Unit &type1StepsUnit()
{
    return doubtfulStatuses;
}

void StoreType1Status(int channel, VBchInfoType record, Outcome kind)
{
    if (boardOf(channel).ACimpInProgress != 0
        || (kind == Outcome::Status && holdBackIfDoubtful(channel, record)))
        return;
    if (asksForStep(record) && isDrivenByHand(channel)) // a late reply, of a test that has ended
        return;
    const bool isPoint = kind == Outcome::DataPoint && record.Step == 0;
    if (asksForStep(record))
        giveNextStep(channel, record, isPoint);
    else if (isAboutToJump(channel))
        followJump(channel, record, isPoint);
    else
        store(channel, record, isPoint);
}

bool isAboutToJump(int channel)
{
    const auto &jumps = base::arrays().singleSteps;
    return jumps.has(channel) && jumps[channel].ToStep >= 0;
}

// Sample 0 is taken under load. The line through the settled ones, drawn back to that moment, gives the
// voltage without it.
float PulseResistance(const VBchInfoType &record, int channel)
{
    const records::TVBChParm &parameters = shared().chParms[channel];
    const auto volts = [&](int sample) {
        return record.aux_data.AsWords[sampleCount - sample] / fullScaleCount
               * (parameters.maxV - parameters.minV);
    };
    const int first =
        shared().extParams[channel].SlowChannel ? firstSettledOnSlowChannels : firstSettledSample;
    double Sx = 0, Sy = 0, Sxx = 0, Sxy = 0;
    for (int sample = first; sample < sampleCount; ++sample) {
        Sx += sample;
        Sy += volts(sample);
        Sxx += sample * sample;
        Sxy += sample * volts(sample);
    }
    const double unloaded = (Sy * Sxx - Sx * Sxy) / ((sampleCount - first) * Sxx - Sx * Sx);
    const double amperes = record.aux_data.AsWords[pulseCurrentWord] / fullScaleCount * parameters.dis.Imax;
    return amperes == 0 ? 0 : float(std::abs((unloaded - volts(0)) / amperes));
}

} // namespace engine::link
