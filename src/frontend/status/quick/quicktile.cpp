#include "frontend/status/quick/quicktile.h"

#include "frontend/startup/values/conversions.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/values/peek.h"
#include "platform/texts/numbers.h"

namespace frontend {
namespace {

constexpr int traceLeft = 180;
constexpr int traceStep = 144;
constexpr int traceBottom = 1200;
constexpr int traceHeight = 500;
constexpr qint64 farOutside = 100'000;

bool blinks(ChannelState stat)
{
    return stat == ChannelState::Problem || stat == ChannelState::PowerFail
           || stat == ChannelState::NoController
           || (stat >= ChannelState::NotUsed && stat <= ChannelState::SMBRefresh);
}

records::Color bandColor(int channel, records::Color shown)
{
    const QuickViewSettings &quick = state().quickView;
    if (blinks(stateOf(channel)))
        return shown == records::Color(quick.VColorHi) ? quick.VColorLo : quick.VColorHi;
    if (const auto lock = state().QuickTraces[channel].LockState; lock != QuickViewTrace::InBand)
        return lock == QuickViewTrace::AboveBand ? quick.VColorHi : quick.VColorLo;
    const float voltage = channelVoltage(channel);
    return voltage > quick.VBandHi   ? quick.VColorHi
           : voltage < quick.VBandLo ? quick.VColorLo
                                     : quick.VColorOK;
}

QString valueText(int channel)
{
    const int mode = state().quickView.ValueMode;
    const float voltage = channelVoltage(channel);
    if (mode != QuickCurrent && mode != QuickCapacity && mode != QuickPower)
        return platform::formatFixed(voltage, 5);
    const PeekValues values = peek_values(channel).value_or(PeekValues());
    if (mode == QuickCapacity)
        return platform::formatFixed(values.peekMAmpHr.value_or(0) / 1000.0, 5);
    const float current = stateOf(channel) == ChannelState::Active ? values.peekI.value_or(0) : 0;
    return mode == QuickCurrent ? platform::formatFixed(current, 5)
                                : platform::formatFixed(current * voltage, 3);
}

QPolygon traceOf(const QuickViewTrace &trace)
{
    qint64 min = std::ranges::min(trace.Samples);
    qint64 max = std::ranges::max(trace.Samples);
    if (state().quickView.YRangeMode == FixedScale) {
        max = min + trace.ScaleRaw;
    } else if (state().quickView.YRangeMode == FixedRange) {
        min = trace.MinRaw;
        max = trace.MaxRaw;
    }
    QPolygon points;
    const int count = int(trace.Samples.size());
    for (int age = 0; age < count; ++age) {
        const qint64 sample = trace.Samples[(trace.NextSlot + age) % count];
        const qint64 height = max == min ? 0 : traceHeight * (sample - min) / (max - min);
        points << QPoint(traceLeft + traceStep * age,
                         traceBottom - int(std::clamp(height, -farOutside, farOutside)));
    }
    return points;
}

} // namespace

QuickTile nextQuickTile(const ChannelModel &channels, int channel, const QuickTile &shown)
{
    const StateLook look = channels.lookOf(channel);
    QuickTile tile{.header = QString::number(shownNumber(channel)) + ' ' + look.name,
                   .value = valueText(channel),
                   .backColor = records::Color(state().quickView.FixedColor),
                   .trace = traceOf(state().QuickTraces[channel])};
    if (state().quickView.BackColorMode == StatusGround) {
        tile.textColor = look.textColor;
        tile.backColor = look.backColor;
    } else if (state().quickView.BackColorMode == VoltageBandGround) {
        tile.backColor = bandColor(channel, shown.backColor);
    }
    return tile;
}

QString quickTabCaption()
{
    switch (state().quickView.ValueMode) {
    case QuickCurrent:
        return "Quick CURRENT [A]";
    case QuickCapacity:
        return "Quick CAPACITY [Ah]";
    case QuickPower:
        return "Quick POWER [W]";
    default:
        return "Quick VOLTAGE [V]";
    }
}

QString quickTabHint()
{
    return state().quickView.ValueMode == QuickCapacity ? byMassHint : QString();
}

QString quickColorNote()
{
    switch (state().quickView.BackColorMode) {
    case StatusGround:
        return {};
    case VoltageBandGround:
        return "These colors tell voltages.\nA right click on a tile offers others.";
    default:
        return "All tiles have one color.\nA right click on a tile offers others.";
    }
}

} // namespace frontend
