#include "engine/exec/supervision/limits/canlimits.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/supervision/status/waveformrefill.h"
#include "engine/start/waveform/livelimits.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::exec {
namespace {

using Limits = start::TCANandTvkNetWFLimit;
using start::ExtractTagValue;

struct Signal {
    QStringView tag;
    qint32 Limits::*request;
    float Limits::*value;
    QStringView thresholdTag;
    float Limits::*threshold;
};

constexpr Signal limitSignals[] = {
    {u"PChg:", &Limits::PChg, &Limits::PChgVal, u"PThr:", &Limits::PThrVal},
    {u"IChg:", &Limits::IChg, &Limits::IChgVal, u"IThr:", &Limits::IThrVal},
    {u"VChg:", &Limits::VChg, &Limits::VChgVal, u"VThr:", &Limits::VThrVal},
    {u"PDis:", &Limits::PDis, &Limits::PDisVal, u"PThr:", &Limits::PThrVal},
    {u"IDis:", &Limits::IDis, &Limits::IDisVal, u"IThr:", &Limits::IThrVal},
    {u"VDis:", &Limits::VDis, &Limits::VDisVal, u"VThr:", &Limits::VThrVal},
};

bool isVoltage(const Signal &signal)
{
    return signal.tag[0] == u'V';
}

Limits &limitsOf(int channel)
{
    return start::waveFormData(channel).CANandTvkNetWFLimit;
}

// A signal's lowest value, as its record keeps it: from -0.001 to some millions below 0.
constexpr double codesPerOctave = 8, firstCode = 80;

quint8 codeOfLowest(float value)
{
    const double code = value < 0 ? std::ceil(codesPerOctave * std::log2(-value) + firstCode) : 0;
    return quint8(std::clamp(code, 0.0, 255.0));
}

// How far above 0 a battery may be when it is empty, if it otherwise tells its limit with a minus.
double flutterOf(quint8 codeOfLowest)
{
    constexpr double share = 0.05;
    return codeOfLowest == 0 ? 0 : share * std::exp2((codeOfLowest - firstCode) / codesPerOctave);
}

// Whether the signal, which now tells `value`, has told 0 and less in this test, but not 0 first.
bool noteWhetherMinus(int channel, int request, float value)
{
    const auto number = quint16(request + 1);
    auto &known = base::runningStep(channel).limitSignals;
    auto signal = std::ranges::find_if(
        known, [&](const records::LimitSignal &each) { return each.number == number || each.number == 0; });
    if (signal == known.end())
        --signal;
    if (signal->number != number)
        *signal = {.number = number, .hasMinus = value < 0};
    signal->lowest = std::max(signal->lowest, codeOfLowest(value));
    signal->hasMinus &= value <= flutterOf(signal->lowest);
    return signal->hasMinus;
}

// When a battery's limit of a current or power sinks below 0, none is allowed. A signal that has never been
// above 0 is no such limit, since some batteries tell one direction with a minus, and 0 when they are empty.
// `told` is `value` without its flutter.
float allowedBy(int channel, const Signal &signal, float value, float told)
{
    return isVoltage(signal)
                   || noteWhetherMinus(channel, limitsOf(channel).*signal.request, std::min(value, told))
               ? told
               : std::max(told, 0.0f);
}

// A full or empty battery's signal may flutter around 0, and each change is a transfer to the board.
float withoutFlutter(const Signal &signal, const Limits &limits, float told)
{
    constexpr float partOfThreshold = 0.1f;
    const bool isNone = !isVoltage(signal) && std::abs(told) <= partOfThreshold * limits.*signal.threshold;
    return isNone ? 0 : told;
}

bool hasMoved(const Signal &signal, const Limits &limits, float told)
{
    const float kept = limits.*signal.value;
    return std::abs(told - kept) > limits.*signal.threshold
           || (!isVoltage(signal) && opensOrCloses(kept, told));
}

bool takeMovedSignals(int channel, Limits &limits)
{
    bool moved = false;
    for (const Signal &signal : limitSignals) {
        if (limits.*signal.request < 0)
            continue;
        const std::optional<float> value =
            neighbours::devices().GetCANDataReqValue(canPositionOf(channel), limits.*signal.request);
        const float told = withoutFlutter(signal, limits, value.value_or(0));
        if (!value || !hasMoved(signal, limits, told))
            continue;
        const float allowed = allowedBy(channel, signal, *value, told);
        moved |= std::exchange(limits.*signal.value, allowed) != allowed;
    }
    return moved;
}

} // namespace

bool opensOrCloses(float kept, float told)
{
    return (told == 0 && kept != 0) || (told > 0 && kept <= 0) || (told < 0 && kept > 0);
}

void LoadCanWaveformLimits(int channel)
{
    const formats::LimitParamStr &limit = procData(channel).TestStepStr.Limit[0];
    Limits &limits = limitsOf(channel);
    limits.CANInUse = false;
    if (platform::trim(limit.Mode) != start::canLimitMode)
        return;
    for (const Signal &signal : limitSignals) {
        limits.*signal.request = neighbours::devices().FindCANDataReq(
            canPositionOf(channel), ExtractTagValue(signal.tag, limit.Value));
        limits.*signal.value = Limits::noValue;
        limits.*signal.threshold =
            float(platform::parseFloat(ExtractTagValue(signal.thresholdTag, limit.Value)).value_or(0));
        limits.CANInUse |= limits.*signal.request >= 0;
    }
    // A waveform that is yet to begin is sent with the limits that are known by now. A resumed waveform gets
    // them anew, since its board may hold others.
    if (!start::runsWaveform(channel))
        RefreshCanWaveformLimits(channel);
}

void RefreshCanWaveformLimits(int channel)
{
    if (!limitsOf(channel).CANInUse)
        return;
    takeMovedSignals(channel, limitsOf(channel));
    keepWaveformLimits(channel);
}

void ClearCanWaveformLimits(int channel)
{
    Limits &limits = limitsOf(channel);
    for (const Signal &signal : limitSignals) {
        limits.*signal.value = Limits::noValue;
        limits.*signal.threshold = 0;
    }
    limits.NewTvkNetData = limits.TvkNetInUse = limits.isSendDue = false;
}

void keepWaveformLimits(int channel)
{
    const Limits &limits = limitsOf(channel);
    records::WaveformLimits kept{.areSent = !limits.isSendDue && !limits.NewTvkNetData};
    for (std::size_t i = 0; i < std::size(limitSignals); ++i) {
        const float value = limits.*limitSignals[i].value;
        if (limits.*limitSignals[i].request < 0 || value == Limits::noValue)
            continue;
        kept.values[i] = value;
        kept.given |= quint8(1 << i);
    }
    base::runningStep(channel).visit.limits = kept;
}

void takeUpWaveformLimits(int channel)
{
    const records::WaveformLimits kept = base::runningStep(channel).visit.limits;
    if (kept.given == 0)
        return;
    Limits &limits = limitsOf(channel);
    for (std::size_t i = 0; i < std::size(limitSignals); ++i) {
        if (!(kept.given & 1 << i))
            continue;
        limits.*limitSignals[i].value = kept.values[i];
        if (!limits.CANInUse)
            limits.*limitSignals[i].request = 0; // makes the limit count
    }
    limits.TvkNetInUse = !limits.CANInUse;
    limits.isSendDue = !kept.areSent;
}

void followWaveformLimits(Pass &pass)
{
    Limits &limits = limitsOf(pass.channel);
    if (limits.CANInUse) {
        limits.isSendDue |= takeMovedSignals(pass.channel, limits);
    } else if (std::exchange(limits.NewTvkNetData, false)) {
        limits.TvkNetInUse = limits.isSendDue = true;
    }
    if (!limits.isSendDue)
        return;
    pass.EndFired = true;
    // Without their levels, which only the last run of the program knew, the limits would empty the ring.
    if (start::waveFormData(pass.channel).BlockNum == 0 && start::hasPlayed(pass.channel))
        return stopOrphan(pass.channel);
    limits.isSendDue = !start::SendStepSafetyLimits(pass.channel);
    keepWaveformLimits(pass.channel);
}

} // namespace engine::exec
