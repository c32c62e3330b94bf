/*
 * Maps numbered rows of texts onto a channel's stored calibration constants. Small helpers derive
 * from a row number whether it is a slope, which range it belongs to and which field of the shared
 * records holds it. Runs and operators fill `newValues`; `store` then checks all the texts it will
 * use before it changes a field, so one bad value leaves every constant as it was. On boards with
 * one range the full-range values are copied to the lower ranges on the way.
 */
#include "engine/calibration/runs/calsheet.h"

#include "engine/base/state/shared.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/calibration/channel/maintenance.h"
#include "engine/calibration/channel/recordchange.h"
#include "engine/link/wire/boardtable.h"
#include "metrology/calblock.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"
#include "records/system.h"
#include "widgets/fields/form.h"

namespace engine::calibration {
namespace {

using base::shared;
using metrology::Constant;
using metrology::fullRange;
using Values = std::map<int, float>; // by row

// Slopes sit in the odd rows and their offsets in the even row after, so 3 and 4 are one pair.
bool isSlope(int row)
{
    return row % 2 == 1;
}

int slopeRowOf(int row)
{
    return isSlope(row) ? row : row - 1;
}

// Reverses `CalRow::measured` and `CalRow::output`: row 4 belongs to slope row 3, and (11 - 3) / 2
// is range 4; row 19 gives (21 - 19) / 2, range 1. The result means nothing for voltage, external
// and Vsense rows, which callers must sort out first.
int rangeOf(int row)
{
    return ((row < CalRow::external ? CalRow::measured(0) : CalRow::output(0)) - slopeRowOf(row)) / 2;
}

// Returns a reference into the shared records, so the same lookup serves reading and storing.
// External constants lie in the extended parameters, under other names for each direction; the
// rest lie in the channel's parameters on the side of that direction. Rows above `lastConstant`
// have no field here and must not be passed.
float &fieldOf(int channel, Direction direction, int row)
{
    using records::CdParm;
    const int pair = slopeRowOf(row);
    records::TVBExtParam &ext = shared().extParams[channel];
    if (pair == CalRow::external && direction == Direction::Charge)
        return isSlope(row) ? ext.eccslope : ext.eccoffset;
    if (pair == CalRow::external)
        return isSlope(row) ? ext.ELCslope : ext.ELCoffset;
    const metrology::PairFields fields = pair == CalRow::voltage
                                             ? metrology::PairFields{&CdParm::Vslope, &CdParm::Voffset}
                                         : pair < CalRow::external ? metrology::measuredFields(rangeOf(row))
                                                                   : metrology::outputFields(rangeOf(row));
    return metrology::sideOf(shared().chParms[channel], direction)
           .*(isSlope(row) ? fields.slope : fields.offset);
}

Constant kindOf(int row)
{
    if (row >= CalRow::firstOutput)
        return isSlope(row) ? Constant::OutputSlope : Constant::OutputOffset;
    if (!isSlope(row))
        return Constant::Offset;
    return row == CalRow::voltage    ? Constant::VoltageSlope
           : row == CalRow::external ? Constant::ExternalSlope
                                     : Constant::CurrentSlope;
}

// Stops at the first text that is refused. Rows left empty don't enter the map, so their constants
// stay untouched.
Result<Values> checkedValues(const CalSheet &sheet, int lastRow)
{
    const int systemType = base::settings().SystemType;
    Values values;
    for (int row = 1; row <= lastRow; ++row) {
        const QString text = sheet.newValues[row].trimmed();
        if (text.isEmpty())
            continue;
        const std::optional<double> number = widgets::typedNumber(text);
        const QString refused = QString("Nothing was saved. %1: %2 ").arg(sheet.label(row), text);
        // The constants are stored as float, so a number that fits only a double is refused before
        // the conversion.
        if (!number || std::abs(*number) > std::numeric_limits<float>::max())
            return failure(refused + "is not a valid number.");
        // On system type 7 the output rows skip the board's check. A number above `fullWord` is
        // lowered to it instead of being refused.
        const bool hasOwnRule = systemType == 7 && row >= CalRow::firstOutput;
        if (!hasOwnRule && !metrology::boardCanHold(kindOf(row), float(*number), systemType))
            return failure(refused + "is not a value that the board can work with.");
        values[row] = float(hasOwnRule ? std::min(*number, metrology::fullWord) : *number);
    }
    return values;
}

// A board with one range may look for it in any range's place.
void spreadFullRange(Values &values)
{
    // Measured pairs are spread on every system type, output pairs only on type 0, where the last
    // row is 14 instead of 4.
    const int lastRow =
        base::settings().SystemType == 0 ? CalRow::output(fullRange) + 1 : CalRow::measured(fullRange) + 1;
    // Loops over a copy, because the body adds to `values`.
    for (const auto &[row, value] : Values(values)) {
        const bool isOfFullRange =
            platform::isOneOf(slopeRowOf(row), CalRow::measured(fullRange), CalRow::output(fullRange));
        for (int lower = 1; isOfFullRange && row <= lastRow && lower < fullRange; ++lower)
            values.try_emplace(row + 2 * lower, value);
    }
}

void stamp(records::TVBExtParam &ext, int row)
{
    const QDateTime now = QDateTime::currentDateTime();
    const int pair = slopeRowOf(row);
    // The current pairs of all ranges share one date. Output rows have none and leave the dates
    // alone.
    if (pair <= CalRow::external)
        platform::setField(
            pair == CalRow::voltage    ? ext.Vdt
            : pair == CalRow::external ? ext.extdt
                                       : ext.Idt,
            QString(platform::dateText(now.date()) + ' ' + platform::shortTimeText(now.time())));
}

} // namespace

bool hasAuxProcessors()
{
    return metrology::hasOutputScales(base::settings().SystemType);
}

QString CalSheet::label(int row) const
{
    const QString part = isSlope(row) ? "slope" : "offset";
    // Rows without a range are answered here, before `rangeOf` is asked. Row 5 becomes "I R3
    // slope"; row 14 becomes "R4 (I Scale)" with auxiliary processors and "R4 DAC offset" without.
    switch (slopeRowOf(row)) {
    case CalRow::voltage:
        return "V " + part;
    case CalRow::external:
        return (direction == Direction::Charge ? "ECC " : "ELC ") + part;
    case CalRow::vsense:
        return isSlope(row) ? "Vsense_Scalar" : "Vsense_Offset";
    }
    const QString range = 'R' + QString::number(rangeOf(row));
    if (row < CalRow::external)
        return "I " + range + ' ' + part;
    return hasAuxProcessors() ? range + (isSlope(row) ? " (P Scale)" : " (I Scale)") : range + " DAC " + part;
}

QString CalSheet::presentValue(int row) const
{
    const bool isScale = row >= CalRow::firstOutput && hasAuxProcessors();
    return platform::formatMask(QString(isScale        ? "0"
                                        : isSlope(row) ? "0.0000"
                                                       : "0.0"),
                                fieldOf(channel, direction, row));
}

// `row` must be that of a slope, since the offset goes into the one after. The constants are
// rounded to the decimals shown, and `store` later reads them back from these texts.
void CalSheet::enter(int row, metrology::Line constants)
{
    newValues[row] = platform::formatMask(u"0.000000", constants.slope);
    newValues[row + 1] = platform::formatMask(u"0.000", constants.offset);
}

QStringList CalSheet::beyondLimits(const metrology::ConstantLimits &limits) const
{
    QStringList beyond;
    // Covers rows 1 to 10. A text that isn't a number is passed over here; refusing it is left to
    // `checkedValues`.
    for (int row = CalRow::voltage; row < CalRow::external; ++row) {
        const std::optional<double> value = widgets::typedNumber(newValues[row]);
        if (value && !(isSlope(row) ? limits.allowsSlope(*value) : limits.allowsOffset(*value)))
            beyond << label(row) + ": " + newValues[row].trimmed();
    }
    return beyond;
}

// Each step runs only if the one before succeeded. For voltage with auxiliary processors only rows
// 1 and 2 are checked and stored, for both directions, and whatever else is in the sheet is
// ignored. Otherwise rows 1 to 20 go to the sheet's own direction. The Vsense rows are never
// stored here.
Result<void> CalSheet::store(bool isVoltageMode) const
{
    const bool isForBoth = isVoltageMode && hasAuxProcessors();
    const auto directions =
        isForBoth ? std::vector{Direction::Charge, Direction::Discharge} : std::vector{direction};
    return checkHoldsNoTest(channel)
        .and_then(
            [&] { return checkedValues(*this, isForBoth ? CalRow::voltage + 1 : CalRow::lastConstant); })
        .and_then([&](Values values) {
            // Done before the change, so the copied rows are stamped and stored like the entered
            // ones.
            if (!link::hasSeveralRanges(link::boardOf(channel)))
                spreadFullRange(values);
            return changeAndStore({channel}, Files::Specifications, [&] {
                for (const auto &[row, value] : values) {
                    stamp(shared().extParams[channel], row);
                    for (const Direction each : directions)
                        fieldOf(channel, each, row) = value;
                }
            });
        });
}

std::vector<int> calibratedRangesOf(int channel)
{
    const records::TVBBrdTypeStruct &board = link::boardOf(channel);
    switch (board.brdType) {
    case MultirangeBoard:
    case FastMultirangeBoard:
        // Ranges 3 and 2 are left out for high-power systems because `TwoPointRun` enters the
        // results of 4 and 1 under those numbers too.
        if (link::isHighPowerSystem() || board.SpecialRange == DualRange)
            return {4, 1};
        return board.SpecialRange == TripleRange ? std::vector{4, 3, 1} : std::vector{4, 3, 2, 1};
    case H3Brick:
        return {4, 2, 1};
    case H2Brick:
        return {4, 1};
    default:
        return {4};
    }
}

} // namespace engine::calibration
