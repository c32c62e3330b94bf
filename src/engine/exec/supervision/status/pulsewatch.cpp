#include "engine/exec/supervision/status/pulsewatch.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/pulsesamples.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/pulses/stepimage.h"
#include "engine/start/waveform/counters.h"
#include "records/position.h"

namespace engine::exec {
namespace {

using link::MultiLevelPulse;
namespace StepKind = start::StepKind;

constexpr int dumpPlace = 696;

struct EMLP {
    quint64 FrontPorchDuration = 0; // in 0.1 ms
    start::FrontPorch porch;
    start::PulseTotals totals;
    bool complained = false;
};

constinit UnitOf<base::Array<EMLP>> channels;

EMLP &emlpOf(int channel)
{
    if (channels->count() != base::channelCount())
        channels->resize(base::channelCount());
    return (*channels)[channel];
}

void setPollingPause(const Pass &pass, MultiLevelPulse &pulse)
{
    constexpr quint64 unitsPerMs = 10, msBefore = 1000, msAfter = 200;
    // The program may have been started, or the channel resumed, in the middle of the step before the pulse.
    const auto passed = quint64(1000 * unitsPerMs
                                * std::max(0.0f, ChannelTicksToSeconds(pass.channel, pass.status.step_time)));
    const quint64 porch = emlpOf(pass.channel).FrontPorchDuration;
    const quint64 porchEnd = base::GetTickCount64ms() + (porch - std::min(porch, passed)) / unitsPerMs;
    pulse.StopPingTime = porchEnd - msBefore;
    pulse.ResumePingTime = porchEnd + start::emlpProfileOf(pass.channel).EMLPDuration / unitsPerMs + msAfter;
    pulse.Status = MultiLevelPulse::Waiting;
}

void shift(records::VBchInfoType &status, const start::TDeltaValues &delta)
{
    status.Rec_Number = qint32(status.Rec_Number + delta.Rec_Number);
    status.test_time += delta.Test_Time;
    status.step_time += delta.Step_Time;
    start::setCounters(status, start::countersOf(status)
                                   + start::ChargeAndEnergy{delta.Amp_Ticks, {quint64(delta.Watt_Ticks), 0}});
    const formats::T80Bit energy = formats::Add80({quint64(status.hc_watt_ticks), status.EXT_HC_WATT_TICKS},
                                                  {quint64(delta.hc_watt_ticks), 0});
    status.hc_amp_ticks += delta.hc_amp_ticks;
    status.hc_watt_ticks = qint64(energy.Lo);
    status.EXT_HC_WATT_TICKS = energy.Hi;
}

void recover(Pass &pass, MultiLevelPulse &pulse, EMLP &emlp)
{
    pulse.Status = MultiLevelPulse::Uploading;
    const Result<start::PulseTotals> totals = start::DumpChannelMemory(pass.channel, emlp.porch);
    if (!totals)
        base::reportFailure(dumpPlace, totals.error(), pass.channel);
    emlp.totals = totals.value_or(start::PulseTotals{});
    pulse.Status = MultiLevelPulse::Shifting;
    shift(pass.status, emlp.totals.DeltaValues);
}

// Whether the channel is in the pulse behind its front porch, or in one of the two steps that the pulse can
// lead to.
bool isReachedFrom(const start::FrontPorch &porch, const Pass &pass)
{
    const auto &rows = base::procRows(pass.channel).legacy;
    const int pulse = porch.FrontPorchStepNum + 1, step = pass.data.Step;
    return step == pulse || step == pulse + 1
           || (rows.has(pulse + 1) && step + 1 == start::gotoStepOf(rows[pulse + 1].Ends[0]));
}

} // namespace

Unit &pulseWatchUnit()
{
    return channels;
}

void complainOnce(const Pass &pass, const QString &text)
{
    if (!std::exchange(emlpOf(pass.channel).complained, true))
        base::ShowSafeMessage(text);
}

void armFrontPorch(Pass &pass)
{
    EMLP &emlp = emlpOf(pass.channel);
    MultiLevelPulse &pulse = link::multiLevelPulseOf(pass.channel);
    emlp.complained = false;
    if (!link::isOneOf(link::boardOf(pass.channel).brdType, 3, 4)) {
        pulse.Status = MultiLevelPulse::None;
        return;
    }
    const auto &rows = base::procRows(pass.channel).legacy;
    const int nextRow = pass.data.Step + 2;
    if (!link::isOneOf(pass.data.ActiveStep.StepType, StepKind::Charge, StepKind::Discharge)
        || !rows.has(nextRow) || !start::isEmlp(start::stepKindOf(rows[nextRow]))) {
        // A channel that was sent elsewhere would wait for its pulse for good, and take no stop meanwhile.
        if (pulse.Status < MultiLevelPulse::Uploading && !isReachedFrom(emlp.porch, pass))
            pulse.Status = MultiLevelPulse::None;
        return;
    }
    emlp.FrontPorchDuration =
        quint64(std::max(0.0, start::ParseHmsTime(pass.data.TestStepStr.Ends[0].Value)));
    emlp.porch = {.FrontPorchStepNum = pass.data.Step, .LastFrontPorchDP = pass.status, .Surpressed = true};
    pulse.Status = MultiLevelPulse::Armed;
}

void followMultiLevelPulse(Pass &pass)
{
    MultiLevelPulse &pulse = link::multiLevelPulseOf(pass.channel);
    const bool isActive = pass.position.Stat == records::ChannelState::Active;
    switch (EMLP &emlp = emlpOf(pass.channel); pulse.Status) {
    case MultiLevelPulse::Armed:
        if (isActive)
            setPollingPause(pass, pulse);
        break;
    case MultiLevelPulse::Waiting:
        if (!isActive)
            pulse.Status = MultiLevelPulse::Armed;
        break;
    case MultiLevelPulse::Pulsing:
        complainOnce(pass, "What are you doing here?");
        break;
    case MultiLevelPulse::Over:
        if (pass.status.Step != emlp.porch.FrontPorchStepNum)
            return recover(pass, pulse, emlp);
        emlp.porch.LastFrontPorchDP = pass.status;
        emlp.porch.Surpressed &= !pass.DataPoint;
        break;
    case MultiLevelPulse::Shifting:
        if (pass.status.Rec_Number >= emlp.totals.LastEMLPRecNumber)
            pulse.Status = MultiLevelPulse::None;
        else
            shift(pass.status, emlp.totals.DeltaValues);
        break;
    default:
        break;
    }
}

} // namespace engine::exec
