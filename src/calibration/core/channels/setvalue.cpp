/*
 * Turns the value that an operator types for a channel into the word that its board takes, and
 * turns words and currents back into something to show. outputFor is the way in: valueFor picks
 * the conversion by control type, and the word leaves with a direction and a range, or a failure
 * leaves with a text for the operator. Current, voltage and external controls become a 16-bit
 * share of a full scale, while power and resistance fill a 32-bit value. The tester's records are
 * only read here.
 */
#include "calibration/core/channels/setvalue.h"

#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace calibration {
namespace {

constexpr double fullWord = 65535;

// For a hyper-switch board all is a charge: in range 1 it charges the cell, and in range 4 it discharges it.
bool isDirectedByRange(const Tester &tester, const ManualSetting &setting)
{
    // Counts on the order of the enumeration: the control types before ECC are directed by range,
    // and ECC and those after it are not.
    return setting.control < ControlType::ECC
           && tester.boardTypeOf(setting.channel).SpecialRange == HyperSwitch;
}

double fullScaleOf(const Tester &tester, const ManualSetting &setting)
{
    // Its two ranges reach equally far.
    return rangeMaximum(tester.ChParms[setting.channel], setting.charges,
                        isDirectedByRange(tester, setting) ? fullRange : setting.range);
}

// What lies outside the scale, with safeties ignored, ends at its border.
quint32 wordOf(double part, double whole)
{
    // Half of the scale, 2.5 of 5, gives 32767.5 and is rounded to 32768. A scale of 0 makes this
    // infinite or NaN, which can't be converted to an integer, so it ends as 0.
    const double word = std::nearbyint(part / whole * fullWord);
    return std::isfinite(word) ? quint32(std::clamp(word, 0.0, fullWord)) : 0;
}

quint32 fixedPoint(double code)
{
    // The upper 16 bits hold the whole part, the lower ones the fraction in 65535ths: 2.5 becomes
    // 2 and 32767. From 65536 on both halves stay full. A negative or infinite code must not get
    // here; wideValue refuses both first.
    const double whole = std::min(std::trunc(code), fullWord);
    return quint32(whole) << 16 | quint32(std::min(code - whole, 1.0) * fullWord);
}

Result<quint32> voltageWord(const Tester &tester, const ManualSetting &setting)
{
    const records::ChParm &channel = tester.ChParms[setting.channel];
    if (!setting.ignoresSafeties) {
        // A charge is held only to the upper limit and a discharge only to the lower one. A charge
        // to less than minV passes, and wordOf makes it 0.
        if (setting.charges ? setting.value > channel.maxV : setting.value < channel.minV)
            return failure("Value cannot exceed channel min/max. Try again.");
        if (!setting.charges && tester.boardTypeOf(setting.channel).SpecialRange == HyperSwitch)
            return failure("Discharge in Voltage control is not allowed.");
    }
    return wordOf(setting.value - channel.minV, double(channel.maxV) - channel.minV);
}

Result<quint32> wideValue(const Tester &tester, const ManualSetting &setting, double fullScale)
{
    const records::ChParm &channel = tester.ChParms[setting.channel];
    // Applies even when safeties are ignored, unlike the limits in voltageWord.
    if ((setting.charges ? channel.chg.Imax : channel.dis.Imax) == 0)
        return failure(setting.charges ? "Maximum charge current = 0.\nCannot run charge."
                                       : "Maximum discharge current = 0.\nCannot run discharge.");
    const double span = double(channel.maxV) - channel.minV;
    if (setting.control == ControlType::Power) {
        const double fullPower = span * fullScale;
        // Written as a negation so that NaN is refused too, along with a maxV that isn't above
        // minV.
        if (!(fullPower > 0))
            return failure("Current cannot be zero.");
        constexpr double fullCode = std::numeric_limits<quint32>::max();
        // Half of the full power gives 2147483647.5; divided by 65536 and cut, that is 32767 for
        // the upper 16 bits, and the lower ones stay 0. More than full power is held at full power
        // without a message.
        const double code = std::min(std::abs(setting.value), fullPower) / fullPower * fullCode;
        return quint32(std::min(std::trunc(code / (fullWord + 1)), fullWord)) << 16;
    }
    if (setting.value == 0)
        return failure("Resistance value cannot be zero.");
    // A span of 5 V, 2 ohms and a full scale of 1 A give 2.5. A full scale of 0 ends in infinity
    // or NaN and is caught below.
    const double code = span / setting.value / fullScale;
    if (!std::isfinite(code) || code < 0)
        return failure(code < 0 ? "Invalid Value, please try again." : "Cannot divide by zero current");
    return fixedPoint(code);
}

Result<quint32> externalWord(const ManualSetting &setting, double minV, double maxV)
{
    if (setting.value > maxV)
        return failure("Value cannot exceed channel maximum, try again.");
    if (setting.value < minV)
        return failure("Value cannot be lower than channel minimum, try again.");
    // With equal limits the value has passed both checks and so equals them. Only 0 V with both
    // limits at 0 goes on, and gets word 0 without the division by an empty span.
    if (minV == maxV && setting.value != 0)
        return failure("Maximum and Minimum Settings must be different, try again.");
    return minV == maxV ? 0 : wordOf(setting.value - minV, maxV - minV);
}

Result<quint32> valueFor(const Tester &tester, const ManualSetting &setting)
{
    const records::ExtParam &ext = tester.ExtParams[setting.channel];
    const double fullScale = fullScaleOf(tester, setting);
    switch (setting.control) {
    case ControlType::ConstantOutput:
    case ControlType::ConstantCurrent:
        // The maximum has single precision: 0.7 A must pass one of 0.7 A.
        if (std::abs(setting.value) > fullScale * (1 + 1e-7) && !setting.ignoresSafeties)
            return failure("Value cannot exceed channel maximum, try again.");
        // The sign is dropped, as the direction comes from the setting and not from the value.
        return wordOf(std::abs(setting.value), fullScale);
    case ControlType::Voltage:
        return voltageWord(tester, setting);
    case ControlType::Power:
    case ControlType::Resistance:
        return wideValue(tester, setting, fullScale);
    case ControlType::ECC:
        return externalWord(setting, ext.ECCminV, ext.ECCmaxV);
    case ControlType::ELC:
        return externalWord(setting, ext.ELCminV, ext.ELCmaxV);
    }
    return 0;
}

} // namespace

Result<Output> outputFor(const Tester &tester, const ManualSetting &setting)
{
    return valueFor(tester, setting).map([&](quint32 value) {
        if (isDirectedByRange(tester, setting))
            return Output{true, setting.control, setting.charges ? 1 : fullRange, value};
        return Output{setting.charges, setting.control, setting.range, value};
    });
}

double MaintenanceFullScale(const Tester &tester, const ManualSetting &setting)
{
    const records::ExtParam &ext = tester.ExtParams[setting.channel];
    if (setting.control == ControlType::ECC)
        return ext.ECCmax;
    if (setting.control == ControlType::ELC)
        return ext.ELCmax;
    return fullScaleOf(tester, setting);
}

double voltageOf(const Tester &tester, int number, quint16 word)
{
    const records::ChParm &channel = tester.ChParms[number];
    // The inverse of voltageWord: word 0 gives minV and 65535 gives maxV. The product is formed in
    // double, so nothing is lost to integer division.
    return (double(channel.maxV) - channel.minV) * word / fullWord + channel.minV;
}

QString currentText(double amperes)
{
    constexpr std::pair<double, const char *> masks[] = {{0.0001, "0.00000000"}, {0.001, "0.0000000"},
                                                         {0.01, "0.000000"},     {0.1, "0.00000"},
                                                         {1, "0.0000"},          {100, "0.000"}};
    // Zero has to be taken out first, or the first mask would show it with eight decimals.
    if (amperes == 0)
        return platform::shownNumber(0, 4);
    // The limits rise, and the first one above the current wins: 0.05 is shown as 0.05000, while
    // exactly 0.1 already falls to the next mask with four decimals. From 100 on no mask fits.
    for (const auto &[limit, mask] : masks) {
        if (amperes < limit)
            return platform::shownNumber(QString(mask), amperes);
    }
    return platform::localized(platform::formatGeneral(amperes));
}

} // namespace calibration
