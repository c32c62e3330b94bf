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

using Scale = std::function<double(double)>;

// To degrees Celsius and the like, in which an input's curve is kept.
Scale scaleOfInput(const datastore::FileFacts &file, int Number)
{
    const AuxUnit &unit = auxUnitOf(file.auxUnits.value(Number - 1));
    return [&unit](double value) { return (value + unit.offset) * unit.factor; };
}

ValuesOf storedValues(const datastore::Series &series, double without, Scale scale)
{
    return [walk = datastore::Series::Walk(series), without,
            scale = std::move(scale)](std::span<const PlacedRecord> records, double *values) mutable {
        for (const PlacedRecord &at : records) {
            const std::optional<double> value = walk.at(at.index);
            *values++ = !value ? without : scale ? scale(*value) : *value;
        }
    };
}

} // namespace

std::optional<SeriesKey> storedSeriesOf(TimeCurve curve, int Number)
{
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
        const bool isInput = key->quantity == Quantity::AuxInput;
        const bool lacksChamber = (curve == EVT || curve == EVH) && store.file.header.EVChamberNum == 0;
        return storedValues(series->second, lacksChamber ? 0 : noValue,
                            isInput ? scaleOfInput(store.file, Number) : Scale());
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
        return ofEach(
            [](const PlacedRecord &at) { return at.record->Voltage * at.record->Current * at.currentSign; });
    case R:
        return ofEach([](const PlacedRecord &at) {
            const auto &[V, I] = std::tie(at.record->Voltage, at.record->Current);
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
