/*
 * Measures each cell of a group from its data file in a single pass. Each record goes first to a
 * walk that follows the discharge and notes when the cut-off voltages are reached, and then to the
 * curves over time, capacity and energy. The latter two rely on the walk to know whether the cell
 * is discharging. After the last record the totals, the cut-off points and the mean temperature
 * are collected.
 */
#include "datamgmt/reports/cellgroup/groupdata.h"

#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {
namespace {

// A curve over what a discharge counts. It ends with the discharge: behind it the cell recovers.
class DischargeCurve
{
public:
    // Records outside the discharge wait in m_pending and join the curve only when discharging
    // goes on. After discharge, rest, discharge, rest, the first rest is in the curve and the last
    // is not.
    void add(double x, double y, bool isDischarging)
    {
        if (!isDischarging)
            return m_pending.add(x, y);
        if (!m_pending.isEmpty()) {
            const CurvePoints pending = std::exchange(m_pending, {});
            for (const QPointF &point : pending.points())
                m_curve.add(point.x(), point.y());
        }
        m_curve.add(x, y);
    }
    // Moves the curve out, so it can be called once. What is still pending is left behind.
    CurvePoints take() { return std::move(m_curve); }

private:
    CurvePoints m_curve, m_pending;
};

// Records before step 3 do not start the walk. The measured voltage is rounded before it is
// compared: with one decimal, 0.94 V already reaches a cut-off of 0.9 V, while unrounded it does
// not.
CutOffWalk::Rules rulesFor(std::optional<int> decimals)
{
    return {.begins = [](const formats::TTimeData &point) { return point.StepNum >= 3; },
            .isReached = [decimals](double voltage,
                                    double VCO) { return VCO >= roundedVoltage(voltage, decimals); }};
}

// A cut-off that was not reached stays empty instead of becoming zeros.
std::optional<MeasuredCell::AtVCO> atVCO(const std::optional<CutOffWalk::Point> &point)
{
    if (!point)
        return {};
    return MeasuredCell::AtVCO{
        .Tco = point->T, .Vmax = point->Vmax, .Vbar = point->Vbar(), .E = point->E, .Q = point->Q};
}

Result<MeasuredCell> measure(const QString &path, const GoOn &goOn, const GroupOptions &options)
{
    constexpr double secondsPerHour = 3600, minutesPerHour = 60;
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    MeasuredCell cell{.Mass = (*file)->header().Mass};
    CutOffWalk walk(options.VCOs, rulesFor(options.decimals));
    DischargeCurve overCapacity, overEnergy;
    double sumOfTemperatures = 0;
    qint64 temperatures = 0;
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        // Has to come first: isDischarging() below must speak of this record, not of the one
        // before.
        walk.take(point, (*file)->isCharging());
        const double hours = point.TestTime / secondsPerHour;
        cell.overTime.add(hours, point.Voltage);
        overCapacity.add(point.Capacity, point.Voltage, walk.isDischarging());
        overEnergy.add(point.Energy, point.Voltage, walk.isDischarging());
        int chamber;
        float temperature, humidity;
        // Records without a chamber reading are skipped here and not counted, so they do not pull
        // down the mean.
        if ((*file)->reader().GetEVdata(chamber, temperature, humidity) == formats::Delivered) {
            cell.temperature.add(hours, temperature);
            sumOfTemperatures += temperature;
            ++temperatures;
        }
    });
    if (!read)
        return failure(read.error());
    if (cell.overTime.isEmpty())
        return failure("It holds no data points.");
    // One entry for each cut-off voltage, reached or not, so the indices match options.VCOs.
    for (size_t i = 0; i < options.VCOs.size(); ++i)
        cell.atVCO.push_back(atVCO(walk.at(i)));
    cell.OCV = walk.OCV();
    cell.CCV = walk.CCV();
    // The walk counts minutes; the division gives hours, as in overTime.
    cell.Tmax = walk.Tmax() / minutesPerHour;
    if (walk.last()) {
        cell.Qmax = walk.last()->Q;
        cell.Emax = walk.last()->E;
    }
    cell.overCapacity = overCapacity.take();
    cell.overEnergy = overEnergy.take();
    if (temperatures > 0)
        cell.meanTemperature = sumOfTemperatures / double(temperatures);
    return cell;
}

} // namespace

// Entries without a value are passed on to the caller, who must check each one.
std::vector<std::optional<MeasuredCell>> readGroup(ReportReading &reading, const GroupOptions &options)
{
    return reading.readEach<MeasuredCell>(
        [&](const QString &path, const GoOn &goOn) { return measure(path, goOn, options); });
}

// No decimals given means no rounding, whereas 0 rounds to whole volts. With 2, 1.236 becomes
// 123.6, then 124, then 1.24.
double roundedVoltage(double voltage, std::optional<int> decimals)
{
    if (!decimals)
        return voltage;
    const double factor = std::pow(10, *decimals);
    return std::nearbyint(voltage * factor) / factor;
}

} // namespace datamgmt
