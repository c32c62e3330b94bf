#include "datamgmt/timechart/reading/curvevalues.h"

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

std::optional<SeriesKey> storedSeriesKey(TimeCurve curve)
{
    switch (curve) {
    case ESR:
        return SeriesKey{Quantity::ESR};
    case ACZ:
        return SeriesKey{Quantity::ACImpedance};
    case DCIR:
        return SeriesKey{Quantity::DCIR};
    default:
        return std::nullopt;
    }
}

ValuesOf storedValues(const datastore::Series &series)
{
    return [walk = datastore::Series::Walk(series)](std::span<const PlacedRecord> records,
                                                    double *values) mutable {
        for (const PlacedRecord &at : records)
            *values++ = walk.at(at.index).value_or(noValue);
    };
}

} // namespace

std::vector<SeriesKey> storedSeriesOf(TimeCurve curve, int)
{
    const std::optional<SeriesKey> key = storedSeriesKey(curve);
    return key ? std::vector{*key} : std::vector<SeriesKey>();
}

// Power, resistance and conductance are never specific. Only the power shows the sign of a discharge.
ValuesOf valuesOf(TimeCurve curve, int, const datastore::RecordStore &store)
{
    constexpr double leastCurrent = 1e-15, leastVoltage = 1e-10;
    if (const std::optional<SeriesKey> key = storedSeriesKey(curve))
        return storedValues(store.series.at(*key));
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
