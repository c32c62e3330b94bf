/*
 * Supplies the functions that fill in one Y value for each record of a batch. valuesOf first asks
 * storedSeriesOf whether the curve has a series of its own in the store; if not, it computes the
 * value from the record itself. Series of named inputs also pass through a check of their unit or
 * name in each section. The functions for stored series remember their position between calls, so
 * each line needs its own and must pass its records in ascending order.
 */
#include "datamgmt/timechart/reading/curvevalues.h"

#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datastore/storefiller.h"

namespace datamgmt {
namespace {

using datastore::Quantity;
using datastore::SeriesKey;
using enum TimeCurve;

constexpr double noValue = std::numeric_limits<double>::quiet_NaN();

template<typename Value>
ValuesOf ofEach(Value valueOf)
{
    return [valueOf](std::span<const PlacedRecord> records, double *values) {
        std::ranges::transform(records, values, valueOf);
    };
}

// The walk is kept in the function and goes on from batch to batch, which is why the lambda is
// mutable.
ValuesOf storedValues(const datastore::Series &series, double without)
{
    return [walk = datastore::Series::Walk(series), without](std::span<const PlacedRecord> records,
                                                             double *values) mutable {
        for (const PlacedRecord &at : records)
            *values++ = walk.at(at.index).value_or(without);
    };
}

// An auxiliary input is in degrees Celsius and the like. Where a restart has given it a unit of another kind,
// or has made another field or signal of the input, there is no value.
ValuesOf inputValues(const datastore::Series &series, const datastore::RecordStore &store, SeriesKey key)
{
    // The name at the start of the file decides what the curve stands for, and each section is
    // compared with it. An auxiliary unit may differ as long as it belongs to the same curve, and
    // is then converted by its own offset and factor. Fields and signals must have the very same
    // name.
    const auto unitIn = [key, first = store.file.inputs.of(key.quantity).value(key.part)](
                            const datastore::InputNames &inputs) -> AuxUnit {
        // The not-a-number in the second unit spreads through the conversion below, so a section
        // that does not match yields no value without a test for each record.
        constexpr AuxUnit asStored{"", CycleCurve::AZ}, another{"", CycleCurve::AZ, noValue};
        const QString name = inputs.of(key.quantity).value(key.part);
        if (key.quantity != Quantity::AuxInput)
            return name == first ? asStored : another;
        const AuxUnit &unit = auxUnitOf(name);
        return unit.curve == auxUnitOf(first).curve ? unit : another;
    };
    // The sections are held by reference, so the store must outlive the function, and sections
    // added to it later are still found.
    return [walk = datastore::Series::Walk(series), &sections = store.sections, unitIn, unit = AuxUnit(),
            next = qsizetype(0)](std::span<const PlacedRecord> records, double *values) mutable {
        for (const PlacedRecord &at : records) {
            // Moves on to the section in force at this record and never back. With sections
            // starting at records 0 and 500, record 499 still has the unit of the first and record
            // 500 that of the second. Sections that start at the same record are all passed, and
            // the last one counts.
            for (; next < sections.size() && sections[next].firstRecord <= at.index; ++next)
                unit = unitIn(sections[next].inputs);
            const std::optional<double> value = walk.at(at.index);
            *values++ = value ? (*value + unit.offset) * unit.factor : noValue;
        }
    };
}

} // namespace

std::optional<SeriesKey> storedSeriesOf(TimeCurve curve, int Number)
{
    // Curves count their inputs from 1, the store from 0.
    const int part = Number - 1;
    switch (curve) {
    case ESR:
        return SeriesKey{Quantity::ESR};
    case ACZ:
        return SeriesKey{Quantity::ACImpedance};
    case DCIR:
        return SeriesKey{Quantity::DCIR};
    case EVT:
        return SeriesKey{Quantity::ChamberTemperature};
    case EVH:
        return SeriesKey{Quantity::ChamberHumidity};
    case AV:
    case AT:
    case AP:
    case AI:
        return SeriesKey{Quantity::AuxInput, part};
    case SMB:
        return SeriesKey{Quantity::BatteryNumber, part};
    case CAN:
        return SeriesKey{Quantity::CANSignal, part};
    case VARiable:
        return SeriesKey{Quantity::Variable, part};
    case GLOBFLAG:
        return SeriesKey{Quantity::GlobalFlag, part};
    case DC:
    case DV:
    case Vref:
        // Here Number is the reference input. Number 0 gives part -1, which means that no input is
        // chosen, and so no series.
        return part < 0 ? std::nullopt : std::optional(SeriesKey{Quantity::AuxInput, part});
    case FPV:
    case FPI:
        return SeriesKey{Quantity::FiringPulse, datastore::ReadPlan::everyPart};
    default:
        return std::nullopt;
    }
}

// Power, resistance and conductance are never specific. Only the power shows the sign of a discharge.
ValuesOf valuesOf(TimeCurve curve, int Number, const datastore::RecordStore &store)
{
    constexpr double leastCurrent = 1e-15, leastVoltage = 1e-10;
    if (const std::optional<SeriesKey> key = storedSeriesOf(curve, Number)) {
        const auto series = store.series.find(*key);
        if (series == store.series.end())
            return {}; // the file has no such input
        // Only quantities whose inputs are named can change their meaning between sections; the
        // others are read as stored.
        if (!store.file.inputs.of(key->quantity).isEmpty())
            return inputValues(series->second, store, *key);
        // For a file without a chamber, the two chamber curves show 0 instead of a gap where a
        // record has no value.
        const bool lacksChamber = (curve == EVT || curve == EVH) && store.file.header.EVChamberNum == 0;
        return storedValues(series->second, lacksChamber ? 0 : noValue);
    }
    switch (curve) {
    case V:
        return ofEach([](const PlacedRecord &at) { return at.record->Voltage; });
    case I:
        return ofEach([](const PlacedRecord &at) { return at.Current; });
    case CC:
        return ofEach([](const PlacedRecord &at) { return at.Capacity; });
    case E:
        return ofEach([](const PlacedRecord &at) { return at.Energy; });
    case P:
        // The sign is applied here: 4 V and 2 A give 8, or -8 with a currentSign of -1. Resistance
        // and conductance leave it out and give 2 and 0.5.
        return ofEach(
            [](const PlacedRecord &at) { return at.record->Voltage * at.record->Current * at.currentSign; });
    case R:
        return ofEach([](const PlacedRecord &at) {
            const auto &[V, I] = std::tie(at.record->Voltage, at.record->Current);
            // At rest the quotient would be infinite or not a number, so 0 is shown: 3.6 V at 0 A
            // gives 0. The conductance below does the same for a voltage near zero.
            return std::abs(I) > leastCurrent ? V / I : 0;
        });
    case S:
        return ofEach([](const PlacedRecord &at) {
            const auto &[V, I] = std::tie(at.record->Voltage, at.record->Current);
            return std::abs(V) > leastVoltage ? I / V : 0;
        });
    default:
        return {};
    }
}

} // namespace datamgmt
