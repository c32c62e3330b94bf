/*
 * Carries out remote requests that select, suspend, resume, reset and archive channels, set their
 * variables and limits, or fetch event texts. commandHandlers() returns the table that ties each
 * request to its handler and access flags; a handler reads the request from the Exchange and
 * enters length, verdict or answer there. Selecting changes the channel states and also records in
 * choice.h which client chose what: beginChoice() comes first, then choose() for each channel that
 * ended up selected. The setters check the channel's state or the values before they change shared
 * data, and store what they have changed.
 */
#include "records/remote/commands.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/positions.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/exec/supervision/limits/canlimits.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/remote/direct/directmode.h"
#include "engine/remote/events.h"
#include "engine/remote/requests/commands/choice.h"
#include "engine/remote/requests/handlers.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/waveform/livelimits.h"
#include "platform/texts/text.h"
#include "records/positionext.h"
#include "records/remote/payload.h"
#include "records/remote/status.h"
#include "records/suspending.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using base::shared;
using base::stateOf;
using enum records::ChannelState;

bool isSelectable(int channel)
{
    return stateOf(channel) == Available || stateOf(channel) == Selected;
}

// The lowest bit of a byte is its first channel: a 4 in byte 1 means channel 8 + 2 = 10. Bits
// beyond the existing channels are kept in the set.
std::set<int> channelsIn(const TUDPData &bitmap)
{
    std::set<int> channels;
    for (int channel = 0; channel < selectionBits; ++channel) {
        if (bitmap.get<u8>(channel / 8) >> channel % 8 & 1)
            channels.insert(channel);
    }
    return channels;
}

void selectByBitmap(const Exchange &exchange)
{
    const std::set<int> wanted = channelsIn(exchange.request);
    // Has to come before the loop: it enters newly named channels as lost, and choose() then lifts
    // those that could be selected. A busy one stays lost, so a later start doesn't take it.
    beginChoice(exchange.client, wanted);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!exchange.mayChange(channel))
            continue;
        TouchDirectMode(channel);
        // The map is the complete selection, not an addition: a selected channel whose bit is 0 is
        // released. Channels in other states are left alone.
        if (isSelectable(channel))
            base::publishState(channel, wanted.contains(channel) ? Selected : Available);
        // Asks for the state again, so that only what is selected now is entered as this client's
        // choice.
        if (stateOf(channel) == Selected)
            choose(channel, exchange.client);
    }
    if (wanted.empty())
        endChoice(exchange.client);
}

void select(Exchange &exchange)
{
    const int channel = exchange.channel();
    if (channel == allChannels)
        return selectByBitmap(exchange);
    // Comes before the check, so that naming a busy channel counts too. The client then has a
    // choice of its own, and its next start doesn't fall back on what others have selected.
    beginChoice(exchange.client, {channel});
    if (!shared().positions.has(channel) || !isSelectable(channel))
        return;
    // A single channel is toggled, so the same request sent twice releases it again.
    base::publishState(channel, stateOf(channel) == Available ? Selected : Available);
    if (stateOf(channel) == Selected)
        choose(channel, exchange.client);
}

// Whichever of its joined channels the client names.
void onCell(Exchange &exchange, void (*command)(int channel))
{
    const int channel = records::drivingChannel(shared().positions, exchange.channel());
    // The right is checked for the driving channel, which may be another one than the request
    // names.
    if (!exchange.mayChange(channel)) {
        exchange.reply.verdict = Verdict::ReadOnly;
        return;
    }
    exchange.setLength(0);
    command(channel);
}

void suspend(int channel)
{
    link::suspendTest(channel, link::Until::OperatorResumes);
    link::noteSuspendedAlone(channel);
    reportStop(channel);
}

void resume(int channel)
{
    ResumePosDLL(channel, 0);
    TouchDirectMode(channel); // its client could not be heard meanwhile
}

void reset(Exchange &exchange)
{
    exchange.setLength(0);
    if (base::isUnderMaintenance(exchange.channel()))
        exchange.reply.verdict = Verdict::NotDone;
    else
        ResetChan(exchange.channel());
}

// Only a completed channel is reset. In other states nothing happens, and the reply is the same.
void archive(Exchange &exchange)
{
    exchange.setLength(0);
    if (stateOf(exchange.channel()) == Completed)
        ResetChan(exchange.channel());
}

void setVariable(Exchange &exchange)
{
    const auto variable = exchange.request.get<TAsSetVAR>();
    exchange.reply.length = headerSize;
    // Variables count from 1: number 3 is kept in VarF[2]. Infinite values and those that are not
    // a number are refused as well, before anything is changed.
    if (variable.VarNum < 1 || variable.VarNum > variableCount || !takesLiveValues()
        || !areFinite({variable.VARiable})) {
        exchange.reply.verdict = Verdict::NotDone;
        return;
    }
    shared().positionExts[exchange.channel()].VarF[variable.VarNum - 1] = variable.VARiable;
    shared().positions[exchange.channel()].Flags |= records::variablesChangedFlag;
    StorePosXX(exchange.channel());
}

// The comparisons are written so that what is not a number fails.
bool fitsChannel(const TSafetySpec &limits, const records::TVBChParm &channel)
{
    // Power is bounded by the channel's highest voltage times the side's largest current: 5 V and
    // 10 A allow 0 to 50 W. A current of 0 is refused, a power of 0 is not.
    const auto fitsSide = [&](float current, float power, float largestCurrent) {
        return current > 0 && current <= largestCurrent && power >= 0
               && power <= channel.maxV * largestCurrent;
    };
    return limits.VSafeMax <= channel.maxV && limits.VSafeMin >= channel.minV
           && limits.VSafeMax > limits.VSafeMin
           && fitsSide(limits.ISafeChg, limits.PBatSafeChg, channel.chg.Imax)
           && fitsSide(limits.ISafeDis, limits.PBatSafeDis, channel.dis.Imax);
}

// Returns the limits that hold afterwards.
TSafetySpec changeSafetyLimits(int channel, const TSafetySpec &limits)
{
    records::TVBChParm &parameters = shared().chParms[channel];
    if (stateOf(channel) == Available && !base::isUnderMaintenance(channel)
        && fitsChannel(limits, parameters)) {
        const records::TVBChParm before = parameters;
        parameters.chg.Vsafe = limits.VSafeMax;
        parameters.dis.Vsafe = limits.VSafeMin;
        parameters.chg.Ilim = limits.ISafeChg;
        parameters.dis.Ilim = limits.ISafeDis;
        parameters.chg.Plim = limits.PBatSafeChg;
        parameters.dis.Plim = limits.PBatSafeDis;
        // If storing fails, the earlier parameters come back, so that the limits in memory don't
        // differ from the stored ones.
        if (!base::guarded(Place::Request, [&] { return base::StoreChDataCfg(channel); }))
            parameters = before;
    }
    // Read back from the parameters, so a client learns of a refusal by finding the former limits
    // in the answer.
    return {parameters.chg.Vsafe, parameters.dis.Vsafe, parameters.chg.Ilim,
            parameters.dis.Ilim,  parameters.chg.Plim,  parameters.dis.Plim};
}

void setSafetyLimits(Exchange &exchange)
{
    // One loop serves a single channel and all of them; a number that is neither matches nothing,
    // and nothing is changed.
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!link::isOneOf(exchange.channel(), channel, allChannels) || !exchange.mayChange(channel))
            continue;
        TouchDirectMode(channel);
        exchange.answer(changeSafetyLimits(channel, exchange.request.get<TSafetySpec>()));
        // Between two channels, so that a request for all of them doesn't hold up the polling
        // until its end.
        link::pollDueBoards();
    }
}

void nextEventText(Exchange &exchange)
{
    constexpr int longest = 510;
    const QByteArray bytes = platform::toAnsi(base::NextRecentSysEventText(), longest);
    // The closing zero is written but not counted: a text of 20 bytes puts 21 into the message and
    // reports 20.
    putBytes(exchange.reply.message, 0, bytes + '\0');
    exchange.setLength(bytes.size());
}

// Refuses a discharge voltage above the channel's lowest one where the board can't keep it.
// Without a positive threshold that limit isn't going to change, so it can't stand in the way.
// What is not a number passes here and is turned down by `replace` later.
bool canKeep(int channel, const TAsWFLimit &wanted)
{
    return start::keepsDischargeVoltage(link::boardOf(channel)) || !(wanted.VThrVal > 0)
           || !(wanted.VDisVal > shared().chParms[channel].minV);
}

WaveformLimitResult changeWaveformLimits(int channel, const TAsWFLimit &wanted)
{
    if (stateOf(channel) != Active || !(shared().positions[channel].Flags & records::waveformRunsFlag)
        || exec::procData(channel).ActiveStep.StepType != start::StepKind::Waveform)
        return WaveformLimitResult::NoWaveformStep;
    // Checked before the first limit is touched, so a refusal leaves the currents and powers
    // unchanged too.
    if (!canKeep(channel, wanted))
        return WaveformLimitResult::CannotBeKept;
    start::TCANandTvkNetWFLimit &limits = start::waveFormData(channel).CANandTvkNetWFLimit;
    bool changed = false;
    // The threshold is the smallest move that counts: with a limit of 2.0 and a threshold of 0.1,
    // 2.05 is ignored and 2.2 is taken. For currents and powers, a value for which opensOrCloses()
    // holds counts however small the move. A threshold of 0 or less leaves the limit alone, and so
    // does a negative or infinite value.
    const auto replace = [&](float &limit, qint32 &word, float value, float threshold,
                             bool isVoltage = false) {
        const bool hasMoved =
            threshold < std::abs(value - limit) || (!isVoltage && exec::opensOrCloses(limit, value));
        if (!(threshold > 0 && value >= 0 && std::isfinite(value) && hasMoved))
            return;
        limit = value;
        if (!limits.CANInUse)
            word = 0; // makes the limit count
        changed = true;
    };
    replace(limits.IChgVal, limits.IChg, wanted.IChgVal, wanted.IThrVal);
    replace(limits.IDisVal, limits.IDis, wanted.IDisVal, wanted.IThrVal);
    replace(limits.VChgVal, limits.VChg, wanted.VChgVal, wanted.VThrVal, true);
    replace(limits.VDisVal, limits.VDis, wanted.VDisVal, wanted.VThrVal, true);
    replace(limits.PChgVal, limits.PChg, wanted.PChgVal, wanted.PThrVal);
    replace(limits.PDisVal, limits.PDis, wanted.PDisVal, wanted.PThrVal);
    // Only ever adds the mark, so a request that changes nothing doesn't wipe out one that is
    // still pending.
    limits.NewTvkNetData |= changed;
    // A client may repeat the same limits often; without a change nothing is stored.
    if (changed) {
        exec::keepWaveformLimits(channel);
        base::storeRunningStep(channel);
    }
    return changed ? WaveformLimitResult::Changed : WaveformLimitResult::Unchanged;
}

void setWaveformLimits(Exchange &exchange)
{
    if (shared().positions.has(exchange.channel()))
        exchange.answer(changeWaveformLimits(exchange.channel(), exchange.request.get<TAsWFLimit>()));
    else
        exchange.setLength(sizeof(WaveformLimitResult));
}

// Select and SetSafetyLimits also accept allChannels, and their loops ask mayChange() for each
// channel. Suspend and resume take a bare channel number, so onCell() finds the driving channel
// and checks the right for them.
constexpr Handler handlers[] = {
    {Request::Select, select, FullAccess | FeedsWatchdog},
    {Request::Suspend, [](Exchange &exchange) { onCell(exchange, suspend); }, changesChannel},
    {Request::Resume, [](Exchange &exchange) { onCell(exchange, resume); }, changesChannel},
    {Request::Reset, reset, changesChannel},
    {Request::Archive, archive, changesChannel},
    {Request::SetVariable, setVariable, OneChannel | FullAccess},
    {Request::SetSafetyLimits, setSafetyLimits, FullAccess},
    {Request::NextEventText, nextEventText},
    {Request::SetWaveformLimits, setWaveformLimits, FullAccess},
};

} // namespace

Handlers commandHandlers()
{
    return handlers;
}

} // namespace engine::remote
