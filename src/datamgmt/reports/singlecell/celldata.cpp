#include "datamgmt/reports/singlecell/celldata.h"

#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/modecodes.h"

namespace datamgmt {
namespace {

bool beginsDischarge(const formats::TTimeData &point)
{
    return point.StepNum >= 3 || (point.StepNum == 2 && point.Mode == formats::mode::externalDischarge);
}

// The two inputs of temperatures, -1 for a missing one.
std::array<int, CellRecord::temperatures> temperatureInputs(const ReportFile &file,
                                                            const formats::TReadDataFile &reader)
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

class Temperatures
{
public:
    Temperatures(const ReportFile &file, formats::TReadDataFile &reader, CellRecord &record)
        : m_reader(reader), m_record(record), m_inputs(temperatureInputs(file, reader))
    {}

    void take(double hours, bool hasBegun)
    {
        for (size_t i = 0; i < m_inputs.size(); ++i) {
            float value;
            if (m_inputs[i] < 0 || m_reader.GetAuxData(m_inputs[i], value) != formats::Delivered
                || !std::isfinite(value))
                continue;
            m_record.temperature[i].add(hours, value);
            if (!hasBegun)
                continue;
            m_record.TempMin = std::min(m_record.TempMin.value_or(value), double(value));
            m_record.TempMax = std::max(m_record.TempMax.value_or(value), double(value));
            m_sums[i] += value;
            ++m_counts[i];
        }
    }

    CellRecord::Means means() const
    {
        CellRecord::Means means;
        for (size_t i = 0; i < means.size(); ++i) {
            if (m_counts[i] > 0)
                means[i] = m_sums[i] / double(m_counts[i]);
        }
        return means;
    }

private:
    formats::TReadDataFile &m_reader;
    CellRecord &m_record;
    const std::array<int, CellRecord::temperatures> m_inputs;
    std::array<double, CellRecord::temperatures> m_sums{};
    std::array<qint64, CellRecord::temperatures> m_counts{};
};

} // namespace

Result<CellRecord> readCellRecord(const QString &path, const GoOn &goOn, const std::vector<double> &VCOs)
{
    constexpr double secondsPerHour = 3600, minutesPerHour = 60;
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    CellRecord record{.DateStarted = (*file)->header().StartDateTime};
    Temperatures temperatures(**file, (*file)->reader(), record);
    CutOffWalk walk(VCOs, {.begins = beginsDischarge,
                           .isReached = [](double voltage, double VCO) { return voltage < VCO; }});
    std::vector<CellRecord::Means> meansAtVCO;
    CellRecord::Means lastMeans; // of the discharge
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        walk.take(point);
        const double hours = point.TestTime / secondsPerHour;
        record.voltage.add(hours, point.Voltage);
        record.current.add(hours, point.Current);
        temperatures.take(hours, walk.hasBegun());
        if (walk.isDischarging())
            lastMeans = temperatures.means();
        meansAtVCO.resize(walk.reachedCount(), lastMeans);
    });
    if (!read)
        return failure(read.error());
    if (record.voltage.isEmpty())
        return failure("It holds no data points.");
    meansAtVCO.resize(VCOs.size(), lastMeans);
    for (size_t i = 0; i < VCOs.size(); ++i) {
        const std::optional<CutOffWalk::Point> point = walk.at(i);
        record.atVCO.push_back(point ? std::optional(CellRecord::AtVCO{*point, meansAtVCO[i]})
                                     : std::nullopt);
    }
    record.OCV = walk.OCV();
    record.CCV = walk.CCV();
    record.Tmax = walk.Tmax() / minutesPerHour;
    record.Imax = walk.last() ? walk.last()->Imax : 0;
    return record;
}

} // namespace datamgmt
