#include "frontend/startup/values/conversions.h"

#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/status.h"

namespace frontend {
namespace {

constexpr QStringView scientific = u"0.00E+00";
constexpr quint8 rangeBits = 3; // of MRBstate

struct MaskUpTo {
    float limit;
    QStringView mask;
};

QStringView maskFor(float value, std::span<const MaskUpTo> masks)
{
    if (settings().ScientificAnnotation == 1)
        return scientific;
    const auto fitting =
        std::ranges::find_if(masks, [&](const MaskUpTo &each) { return value <= each.limit; });
    return fitting == masks.end() ? u"0" : fitting->mask;
}

} // namespace

quint16 ShiftWordRight(qint32 value)
{
    const auto half = quint32(std::nearbyint(std::abs(double(value)) / 2));
    return quint16((half & 0x7FFF) | (value < 0 ? 0x8000 : 0));
}

float RawToValue(quint16 raw, float scale)
{
    return RawToValueOffset(raw, scale, 0);
}

float RawToValueOffset(quint16 raw, float scale, float offset)
{
    return float(raw / rawFullScale * scale + offset);
}

float RawToCapacity(double charge, float fullScale, float tickFactor, float divisor)
{
    return float(charge * fullScale / rawFullScale / 0.036 * tickFactor / divisor);
}

double rangeDivisor(const records::CdParm &charge, quint8 MRBstate)
{
    const double ratios[] = {charge.Ratio4, charge.Ratio3, charge.Ratio2, charge.Ratio1};
    const double ratio = ratios[MRBstate & rangeBits];
    return ratio == 0 ? 1 : ratio;
}

double rangeRatio(const records::CdParm &charge, quint8 MRBstate)
{
    switch (MRBstate & rangeBits) {
    case 0:
        return charge.Ratio1;
    case rangeBits:
        return charge.Ratio4;
    default:
        return charge.Ratio1 / rangeDivisor(charge, MRBstate);
    }
}

bool hasOneRange(quint8 brdType)
{
    return brdType == 0 || brdType == 4;
}

float GetRangeFullScale(int channel)
{
    return float(rangeDivisor(state().chParms[channel].chg, state().status[channel].MRBstate));
}

float GetRangeRatio(int channel)
{
    if (settings().SystemType == 1 || hasOneRange(boardOf(channel).brdType))
        return 1;
    return float(rangeRatio(state().chParms[channel].chg, state().status[channel].MRBstate));
}

float channelVoltage(int channel)
{
    const records::TVBChParm &parm = state().chParms[channel];
    return RawToValueOffset(state().status[channel].voltage, parm.maxV - parm.minV, parm.minV);
}

float tickFactor(int systemType, int minorTic, int activeChan)
{
    if (systemType >= 1 && systemType <= 3)
        return float(std::nearbyint(minorTic / 10000.0 * (systemType == 3 ? 32 : 256)));
    return float(minorTic * (activeChan + 1) / 8.0 / 1250);
}

QStringView adaptiveMask(float value)
{
    static constexpr MaskUpTo masks[] = {
        {0.0001f, scientific}, {0.001f, u"0.#######0"}, {0.01f, u"0.######0"},
        {0.1f, u"0.#####0"},   {1, u"0.####0"},         {10, u"0.###0"},
        {100, u"0.##0"},       {1000, u"0.#0"},         {10000, u"0.0"},
    };
    return maskFor(value, masks);
}

QStringView voltageMask(float value)
{
    static constexpr MaskUpTo masks[] = {
        {0.1f, u"0.00000"}, {1, u"0.0000"}, {10, u"0.000"}, {100, u"0.00"}, {1000, u"0.0"}};
    return maskFor(value, masks);
}

QString FormatAdaptiveDigits(float value)
{
    return platform::formatMask(adaptiveMask(value), value);
}

QString FormatVoltageDigits(float value)
{
    return platform::formatMask(voltageMask(value), value);
}

QString FormatEnergyDigits(float value)
{
    return FormatVoltageDigits(value);
}

} // namespace frontend
