/*
 * Turns the board's step table into rows of text, one per step in table order after an empty first
 * row. Charge and discharge steps, with the two impedance steps counted among them, go through
 * decodeSettings, which reads the bits of `mode`, and settingOf, which has the channel turn raw
 * limits into volts or amperes. Other steps keep the defaults for these settings.
 */
#include "formats/datafile/ng/ngfirmwarerows.h"

#include "formats/datafile/modecodes.h"
#include "formats/procedure/ngcodes.h"
#include "platform/texts/numbers.h"

namespace formats::ng {

namespace {

// Each is a bit of a step's `mode` and a place in limitTypes.
enum Quantity { Current, Voltage, Power, Resistance, KMode };

constexpr int automaticRange = 4;

bool isSet(quint8 bits, int bit)
{
    return (bits >> bit & 1) != 0;
}

bool charges(const TFWTest &step)
{
    return step.step_type == mode::charge || step.step_type == mode::acImpedance2;
}

bool discharges(const TFWTest &step)
{
    return step.step_type == mode::discharge || step.step_type == mode::acImpedance;
}

// Power and resistance come back with a name but no value.
LimitParamStr settingOf(const TFWTest &step, Quantity quantity, const Channel &channel)
{
    LimitParamStr setting{limitTypes[quantity].toString(), {}};
    if (quantity == Voltage) {
        setting.Value = platform::formatGeneral(channel.volts(step.v_limit));
    } else if (quantity == Current || quantity == KMode) {
        // Stored ranges count from the smallest, so 0 becomes rangeCount; automatic range is
        // scaled by range 1, the largest.
        const int range = step.range < automaticRange ? rangeCount - step.range : 1;
        const Channel::Direction direction = charges(step) ? Channel::Charge : Channel::Discharge;
        setting.Value = platform::formatGeneral(channel.setAmps(step.i_limit, direction, range));
    }
    return setting;
}

// The first quantity controls the step; the others limit it.
void decodeSettings(const TFWTest &step, const Channel &channel, StepParamStr &row)
{
    bool controlled = false;
    std::vector<Quantity> limits;
    // The order decides which quantity controls: voltage does so only when alone. With all five
    // bits set, current controls, KMode is dropped and three limits remain, so row.Limit needs
    // room for three.
    for (const Quantity quantity : {Current, Power, Resistance, KMode, Voltage}) {
        if (!isSet(step.mode, quantity))
            continue;
        if (!std::exchange(controlled, true)) {
            const LimitParamStr control = settingOf(step, quantity, channel);
            row.Mode = control.Mode;
            row.Value = control.Value;
        } else if (quantity != KMode) {
            limits.push_back(quantity);
        }
    }
    // Back to the order of Quantity, which puts voltage before power.
    std::ranges::sort(limits);
    std::ranges::transform(limits, row.Limit.begin(),
                           [&](Quantity quantity) { return settingOf(step, quantity, channel); });
}

} // namespace

std::vector<StepParamStr> DecodeFWProcedure(std::span<const TFWTest> steps, const Channel &channel)
{
    std::vector<StepParamStr> rows(1);
    for (const TFWTest &step : steps) {
        StepParamStr &row = rows.emplace_back();
        row.SType = (step.step_type < stepTypes.size() ? stepTypes[step.step_type] : noCode).toString();
        row.Range = step.range == automaticRange ? 'A' : char('4' - step.range);
        // Bit 0 belongs to Option3: `options` of 1 gives N, N, Y.
        row.Option1 = isSet(step.options, 1) ? 'Y' : 'N';
        row.Option2 = isSet(step.options, 2) ? 'Y' : 'N';
        row.Option3 = isSet(step.options, 0) ? 'Y' : 'N';
        if (charges(step) || discharges(step))
            decodeSettings(step, channel, row);
    }
    return rows;
}

} // namespace formats::ng
