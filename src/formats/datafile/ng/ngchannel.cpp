/*
 * Turns a channel's stored settings into scales for its raw numbers. readChanSettings brings the
 * stored forms of the settings to TChanSettings, and the Channel built from that keeps one side
 * per direction, with the full-scale current and the calibration of its ranges. Later conversions
 * change nothing in it, so they may come in any order. Auxiliary inputs bypass Channel: auxValue
 * needs only the panel's own settings.
 */
#include "formats/datafile/ng/ngchannel.h"

#include "formats/datafile/thermistors.h"
#include "formats/sensortables.h"

namespace formats::ng {

namespace {

constexpr double fullScale = 65535;
constexpr double microsecondsPerHour = 3.6e9;
constexpr quint16 rangeBits = 0x03, chargingBit = 0x04; // of brick_state

enum PanelType { Thermocouple = 2, Thermistor = 3, AnySensorTable = 4 };
enum ThermistorModel { FixedCurve = 0, LastParallel = 3, FourTerms = 5 };
enum Linearization { BetaEquation, SteinhartHart };

TChanSettings fromPreRelease(const TChanSettingsPreRelease &old)
{
    // Not zero, so that Channel does not take the brick for a single-range one and reads the range
    // from each point.
    constexpr quint16 unknownBrick = 65535;
    TChanSettings settings{};
    settings.Spec.Vhigh = settings.Spec.VhighUser = old.Vhigh;
    settings.Spec.Vlow = settings.Spec.VlowUser = old.Vlow;
    settings.Spec.Chg = platform::valueAt<TRangeAndCal>(platform::bytesOf(old.Chg));
    settings.Spec.Dis = platform::valueAt<TRangeAndCal>(platform::bytesOf(old.Dis));
    settings.BrdNum = old.BrdNum;
    settings.BrdPos = old.BrdPos;
    settings.BrickType = unknownBrick;
    return settings;
}

Channel::Direction directionOf(const TDataPoint &point)
{
    return point.brick_state & chargingBit ? Channel::Charge : Channel::Discharge;
}

// Corrects in raw counts and clamps to the 16-bit scale: 65000 with slope 1.01 and offset 0 gives
// 65650, which becomes 65535.
double calibrated(quint16 sample, Calibration calibration)
{
    const double value = std::rint(sample * double(calibration.Slope) + calibration.Offset);
    return value > 0 ? std::min(value, fullScale) : 0;
}

// Here the input's slope and offset are the constants of the curve, which gives hundredths of a kelvin.
double fixedCurveTemperature(const TAuxPosSetting &input, quint16 raw)
{
    // Zero would divide by zero. For every other 16-bit value the logarithm is defined, as 1.3107
    // / 65535 is 0.00002 and still above 0.000005.
    if (raw == 0)
        return 0;
    const double divisor = input.Offset + 100 * std::log(1 / (1.3107 / raw - 5e-06));
    return divisor == 0 ? raw : input.Slope / divisor / 100 - zeroCelsius;
}

std::optional<float> thermistorTemperature(const TAuxPanel &panel, quint16 raw, double ohms)
{
    const TNTCParameters ntc = panel.NTCParameters;
    if (ntc.NTCPanelModel == FixedCurve)
        return float(fixedCurveTemperature(panel.PosSettings, raw));
    if (ntc.NTCPanelModel == FourTerms)
        return float(SHThermistorTemp(ohms, ntc.a, ntc.b, ntc.c, ntc.d));
    if (ntc.NTCPanelModel > LastParallel)
        return std::nullopt;

    // Takes the fixed resistor out of the measured pair: 5000 ohms with 10000 in parallel leaves 1
    // / (0.0002 - 0.0001) = 10000 for the thermistor.
    const double alone = ntc.ParallelR > 0 ? 1 / (1 / ohms - 1.0 / ntc.ParallelR) : ohms;
    if (ntc.LinarizationType == SteinhartHart)
        return float(SHThermistorTemp(alone, ntc.a, ntc.b, ntc.c, 0));
    if (ntc.LinarizationType != BetaEquation)
        return std::nullopt;
    // The beta equation takes a logarithm of the resistance, so zero or less is answered with
    // absolute zero.
    return float(ohms > 0 ? BetaThermistorTemp(alone, ntc.Beta, ntc.T0, ntc.R0) : -zeroCelsius);
}

} // namespace

TChanSettings readChanSettings(DataInput &input, const TFileHeader &header)
{
    constexpr qint64 lengthWithUserLimits = 494;
    // Subtracted as unsigned, since damaged pointers could overflow a signed difference. A
    // negative result counts as short and gets the defaults below.
    const auto length = qint64(quint64(header.ChanDataPtr) - quint64(header.ChanSettingsPtr));
    if (length == sizeof(TChanSettingsPreRelease))
        return fromPreRelease(input.record<TChanSettingsPreRelease>(header.ChanSettingsPtr));

    auto settings = input.record<TChanSettings>(header.ChanSettingsPtr);
    if (length < lengthWithUserLimits) {
        settings.Spec.VhighUser = settings.Spec.Vhigh;
        settings.Spec.VlowUser = settings.Spec.Vlow;
    }
    if (length < qint64(sizeof(TChanSettings))) {
        settings.BrickBT.fill(' ');
        settings.BrickDesc.fill(' ');
    }
    return settings;
}

Channel::Channel(const TChanSettings &settings)
    : Vmin(settings.Spec.Vlow),
      Vspan(settings.Spec.Vhigh - settings.Spec.Vlow),
      IsSingleRange(settings.BrickType == 0)
{
    constexpr size_t smallest = rangeCount - 1;
    const TChanSpec &spec = settings.Spec;
    // One missing ratio, in either direction, makes the smallest range of both directions fall
    // back to ratio 1.
    m_rangeRatioRepaired = spec.Chg.RangeRatio[smallest] == 0 || spec.Dis.RangeRatio[smallest] == 0;
    for (const Direction direction : {Discharge, Charge}) {
        const TRangeAndCal &stored = direction == Charge ? spec.Chg : spec.Dis;
        Side &side = m_sides[direction];
        side.voltageCalibration = {stored.Vslope, stored.Voffset};
        for (size_t r = 0; r < rangeCount; ++r) {
            const bool noRatio = stored.RangeRatio[r] == 0 || (r == smallest && m_rangeRatioRepaired);
            // An IMax of 5 A with ratio 10 gives this range 0.5 A; a ratio of 0 leaves it at IMax.
            side.MaxRangeI[r] = stored.IMax / (noRatio ? 1 : +stored.RangeRatio[r]);
            side.currentCalibration[r] = stored.IInput[r];
        }
    }
}

int Channel::rangeOf(const TDataPoint &point)
{
    return rangeCount - (point.brick_state & rangeBits);
}

double Channel::amps(double raw, Direction direction, int range) const
{
    return raw / fullScale * float(m_sides[direction].MaxRangeI[size_t(range - 1)]);
}

double Channel::setAmps(double raw, Direction direction, int range) const
{
    return raw * m_sides[direction].MaxRangeI[size_t(range - 1)] / fullScale;
}

double Channel::voltSpan(double raw) const
{
    return raw / fullScale * Vspan;
}

void Channel::convert(const TDataPoint &point, TTimeData &data) const
{
    const Direction direction = directionOf(point);
    // One tick is one raw count lasting a microsecond, on the scale of range 1 whatever range the
    // point was in. With a full scale of 65.535 A a tick is 1 mA for 1 µs, and 3.6e9 ticks make 1
    // mAh.
    const double ampHoursPerTick = amps(1, direction, 1) / microsecondsPerHour;
    const double wattHoursPerTick = voltSpan(ampHoursPerTick);
    data.Range = quint8(IsSingleRange ? rangeCount : rangeOf(point));
    data.Voltage = volts(point.voltage);
    data.Current = amps(point.current, direction, data.Range);
    data.Capacity = Int80ToDouble(point.amp_ticks) * ampHoursPerTick;
    data.Energy = Int96ToDouble(point.watt_ticks) * wattHoursPerTick;
    data.HCCapacity = float(Int80ToDouble(point.hc_amp_ticks) * ampHoursPerTick);
    data.HCEnergy = float(Int96ToDouble(point.hc_watt_ticks) * wattHoursPerTick);
}

void Channel::convertSamples(const TDataPoint &point, int range, TScopeTrace &trace) const
{
    const Direction direction = directionOf(point);
    const Side &side = m_sides[direction];
    const Calibration currentCalibration = side.currentCalibration[size_t(range - 1)];
    const double voltsPerBit = voltSpan(1), ampsPerBit = amps(1, direction, range);
    // The samples form a ring, and the one after the latest is the oldest. An index outside the
    // ring starts the copy at 0.
    const size_t oldest = point.flags.latest_index < traceSamples ? point.flags.latest_index + 1 : 0;
    for (size_t i = 0; i < traceSamples; ++i) {
        const size_t sample = (oldest + i) % traceSamples;
        trace.Reading[i] = {
            float(calibrated(point.Vsamples_50us[sample], side.voltageCalibration) * voltsPerBit + Vmin),
            float(calibrated(point.Isamples_50us[sample], currentCalibration) * ampsPerBit)};
    }
}

std::optional<float> auxValue(const TAuxPanel &panel, quint16 raw)
{
    constexpr quint8 pt100 = 4, lastThermocouple = 5;
    const double linear = raw * double(panel.PosSettings.Slope) + panel.PosSettings.Offset;
    const bool isThermocouple =
        panel.TCType != 0 && panel.TCType != pt100 && panel.TCType <= lastThermocouple;
    // For a thermistor the linear value is its resistance; the fixed curve alone works from the
    // raw reading.
    if (panel.PanelType == Thermistor)
        return thermistorTemperature(panel, raw, linear);
    // A thermocouple panel with TCType 0, 4 or above 5 falls through to the linear value, while
    // AnySensorTable hands on whatever type it has.
    if (panel.PanelType == AnySensorTable || (panel.PanelType == Thermocouple && isThermocouple))
        return ThermoVoltToTemp(float(linear), panel.TCType);
    return float(linear);
}

} // namespace formats::ng
