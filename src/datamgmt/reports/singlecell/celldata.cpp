/*
 * Reads a cell's data file in one pass into what its report needs. For each point the temperatures
 * are read first, as the walk along the cut-off voltages takes them together with the point; then
 * voltage and current join their curves, which thin themselves. Which inputs carry temperatures is
 * settled before the pass, but their unit is looked up again whenever the file moves to another
 * header section.
 */
#include "datamgmt/reports/singlecell/celldata.h"

#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"

namespace datamgmt {
namespace {

// The second step counts just in the external discharge mode, later steps in any mode.
bool beginsDischarge(const formats::TTimeData &point)
{
    return point.StepNum >= 3 || (point.StepNum == 2 && point.Mode == formats::mode::externalDischarge);
}

// The first input in °C is that of the ambience, and the next one, if it is too, that of the cell; -1 for a
// missing one.
std::array<int, 2> temperatureInputs(const ReportFile &file, const formats::TReadDataFile &reader)
{
    const auto isCelsius = [&](int input) {
        QString units;
        return reader.GetAuxUnits(input, units) == formats::Delivered
               && units.trimmed().compare("C", Qt::CaseInsensitive) == 0;
    };
    for (int input = 0; input < file.header().AUXtot; ++input) {
        if (isCelsius(input))
            return {input, isCelsius(input + 1) ? input + 1 : -1};
    }
    return {-1, -1};
}

// In °C. A restart may have given the input another unit, even of another kind.
class TemperatureInput
{
public:
    explicit TemperatureInput(int input) : m_input(input) {}

    std::optional<float> read(formats::TReadDataFile &reader)
    {
        // exchange() notes the new section while comparing with the old one. The start value -1
        // makes the first call look up the unit, so m_unit is set before it is used.
        if (const int section = reader.headerIndex(); std::exchange(m_section, section) != section) {
            QString units;
            reader.GetAuxUnits(m_input, units);
            m_unit = &auxUnitOf(units);
        }
        float value = std::numeric_limits<float>::quiet_NaN();
        if (m_unit->curve != CycleCurve::AT || reader.GetAuxData(m_input, value) != formats::Delivered
            || !std::isfinite(value))
            return std::nullopt;
        // The offset comes before the factor: with -32 and 5/9, a reading of 77 becomes 25.
        return float((value + m_unit->offset) * m_unit->factor);
    }

private:
    int m_input; // -1 for none
    int m_section = -1;
    const AuxUnit *m_unit = nullptr;
};

} // namespace

Result<CellRecord> readCellRecord(const QString &path, const GoOn &goOn, const std::vector<double> &VCOs)
{
    constexpr double secondsPerHour = 3600, minutesPerHour = 60;
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    CellRecord record{.DateStarted = (*file)->header().StartDateTime};
    const auto [ambience, cell] = temperatureInputs(**file, (*file)->reader());
    std::array inputs{TemperatureInput(ambience), TemperatureInput(cell)};
    CutOffWalk walk(VCOs, {.begins = beginsDischarge,
                           .isReached = [](double voltage, double VCO) { return voltage < VCO; }});
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        // A TestTime of 5400 is 1.5 hours.
        const double hours = point.TestTime / secondsPerHour;
        CutOffWalk::Temperatures temperatures;
        for (size_t i = 0; i < inputs.size(); ++i) {
            const std::optional<float> value = inputs[i].read((*file)->reader());
            // Without a reading the point is missing from this temperature curve alone; voltage
            // and current are still taken.
            if (!value)
                continue;
            temperatures[i] = *value;
            record.temperature[i].add(hours, *value);
            // The first reading sets both limits. They span ambience and cell together.
            record.TempMin = std::min(record.TempMin.value_or(*value), double(*value));
            record.TempMax = std::max(record.TempMax.value_or(*value), double(*value));
        }
        walk.take(point, (*file)->isCharging(), temperatures);
        record.voltage.add(hours, point.Voltage);
        record.current.add(hours, point.Current);
    });
    if (!read)
        return failure(read.error());
    // Also the case if no voltage was a finite number, as the curve leaves those out.
    if (record.voltage.isEmpty())
        return failure("It holds no data points.");
    // Keeps the order of the VCOs, so that an index is valid for both lists.
    for (size_t i = 0; i < VCOs.size(); ++i)
        record.atVCO.push_back({walk.at(i), walk.hasReached(i)});
    record.OCV = walk.OCV();
    record.CCV = walk.CCV();
    record.Tmax = walk.Tmax() / minutesPerHour;
    record.Imax = walk.last() ? walk.last()->Imax : 0;
    return record;
}

} // namespace datamgmt
