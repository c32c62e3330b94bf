#include "engine/exec/supervision/status/currentcorrection.h"

#include "engine/base/state/shared.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/step/codes.h"
#include "engine/start/events.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"

namespace engine::exec {
namespace {

using namespace records;
namespace StepKind = start::StepKind;

struct Settings {
    bool InUse = false;
    float Kp = 0.05f;
    float Ki = 0.7f;
    qint32 IntgrTime = 50; // ticks over which the error is averaged
    qint32 TicksDelay = 5; // at the start of a step
    qint32 MaxIntgr = 65535;
    qint32 MinAdjust = 5; // smaller changes of the correction are not sent
    qint32 ForceError = 0;
};

constinit UnitOf<Settings> settings;

bool isType5()
{
    return base::settings().SystemType == 5;
}

void readAndComplete(platform::IniFile &ini, Settings &to)
{
    constexpr QStringView section = u"General";
    const auto take = [&](QStringView key, auto &value) { platform::settle(ini, section, key, value); };
    take(u"InUse", to.InUse);
    take(u"Kp", to.Kp);
    take(u"Ki", to.Ki);
    take(u"IntgrTime", to.IntgrTime);
    take(u"TicksDelay", to.TicksDelay);
    take(u"MaxIntgr", to.MaxIntgr);
    take(u"MinAdjust", to.MinAdjust);
    to.ForceError = ini.readInt(section, u"ForceError", to.ForceError);
}

template<typename T>
T saturated(double value)
{
    using Limits = std::numeric_limits<T>;
    return std::isnan(value) ? 0 : T(std::clamp<double>(std::nearbyint(value), Limits::min(), Limits::max()));
}

struct Calibration {
    double slope, offset;
};

Calibration calibrationOf(int channel, const THandleProcData &data)
{
    const TVBChParm &parameters = base::shared().chParms[channel];
    const CdParm side = data.ActiveStep.StepType == StepKind::Charge ? parameters.chg : parameters.dis;
    switch (data.Range) {
    case 1:
        return {side.Islope, side.Ioffset};
    case 2:
        return {side.Islope1, side.Ioffset1};
    case 3:
        return {side.Islope2, side.Ioffset2};
    default:
        return {side.Islope3, side.Ioffset3};
    }
}

// Near a limit the board holds the current down on purpose. The limit is in the board's own unit, what it
// tells is calibrated.
bool isNearLimit(const Pass &pass)
{
    constexpr int margin = 10;
    const dlAlgParam &limits = pass.data.dlAlg;
    const bool charges = pass.data.ActiveStep.StepType == StepKind::Charge;
    const CdParm side = charges ? pass.parameters.chg : pass.parameters.dis;
    const double limit = limits.VLim * double(side.Vslope) + side.Voffset;
    const int voltage = pass.status.voltage;
    const bool atVoltage = charges ? voltage >= limit - margin : voltage <= limit + margin;
    return atVoltage || u32(voltage) * pass.status.current >= limits.PLim - margin;
}

void sendStep(const Pass &pass, const dlAlgParam &step)
{
    const Result<void> sent =
        link::SendChannelDataSegments(pass.channel, platform::bytesOf(step),
                                      u16(start::firstStepAddress + pass.data.Step * sizeof step), 0.02f);
    if (!sent)
        qCWarning(start::lcStart).noquote() << sent.error();
}

void evaluateInterval(const Pass &pass, TT5CurrentAdjust &state)
{
    const double error = std::nearbyint(double(state.ErrorSum) / double(state.N)) + settings->ForceError;
    const double bound = std::abs(double(settings->MaxIntgr));
    state.ErrorIntgr = saturated<qint32>(std::clamp(state.ErrorIntgr + error, -bound, bound));
    const auto correction = saturated<qint32>(error * settings->Kp + state.ErrorIntgr * double(settings->Ki));
    if (std::abs(qint64(state.LastIadjust) - correction) < settings->MinAdjust)
        return;

    state.LastIadjust = correction;
    dlAlgParam step = pass.data.dlAlg;
    const u16 highest = std::max<u16>(step.ILim, start::largestCode16 - 1); // beyond it there is no limit
    step.ILim = std::min(saturated<u16>(double(step.ILim) + correction), highest);
    sendStep(pass, step);
}

} // namespace

Unit &currentCorrectionUnit()
{
    return settings;
}

Result<void> LoadCurrentAdjustSettings()
{
    if (!isType5())
        return {};
    const QString path = base::systemFile(u"T5CurrentAdjust.ini");
    if (platform::isMissing(path)) {
        settings->InUse = false;
        return {};
    }
    return platform::changeIni(path, [](platform::IniFile &ini) {
        *settings = {};
        readAndComplete(ini, *settings);
    });
}

void SetAdjustTargetCurrent(int channel)
{
    constexpr int highestRange = 4;
    if (!isType5())
        return;
    THandleProcData &data = procData(channel);
    data.T5CurrentAdjust.ILim = data.dlAlg.ILim;
    if (!link::isOneOf(data.ActiveStep.StepType, StepKind::Charge, StepKind::Discharge)
        || data.Range > highestRange)
        return;

    Calibration calibration = calibrationOf(channel, data);
    if (base::shared().combinedChannels[channel].NumBlocked > 0) {
        const Calibration next = calibrationOf(channel + 1, data);
        calibration = {(calibration.slope + next.slope) / 2, calibration.offset + next.offset};
    }
    data.T5CurrentAdjust.ILim = saturated<u16>(data.dlAlg.ILim * calibration.slope + calibration.offset);
}

void undoCorrection(const Pass &pass)
{
    if (isType5() && pass.data.Step != noStepLoaded
        && std::exchange(pass.data.T5CurrentAdjust.LastIadjust, 0) != 0)
        sendStep(pass, pass.data.dlAlg);
}

void correctCurrent(const Pass &pass)
{
    if (!isType5() || !settings->InUse)
        return;
    TT5CurrentAdjust &state = pass.data.T5CurrentAdjust;
    const qint64 now = pass.status.test_time;
    if (now - state.StartTime >= settings->TicksDelay && !isNearLimit(pass)
        && !link::isOfThePast(pass.channel)) {
        state.ErrorSum += state.ILim - pass.status.current;
        ++state.N;
        if (now - state.LastSetTime < settings->IntgrTime)
            return;
        evaluateInterval(pass, state);
    }
    state.LastSetTime = now;
    state.ErrorSum = 0;
    state.N = 0;
}

} // namespace engine::exec
