/*
 * Measures how long each cell lasted and what it gave down to two end voltages, and gathers curves
 * and header texts for the group. The first readable header fixes the end voltages and the chart's
 * unit before the measuring starts, because measure sets its end points and scales its curve by
 * them. Each file is then read point by point, while LastDischarge keeps the result of the latest
 * discharge. Cells stay in the order of the files, and one that couldn't be read keeps its place
 * without measured values.
 */
#include "datamgmt/reports/endvoltages/celldischarges.h"

#include "datamgmt/discharge/dischargewalk.h"
#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace datamgmt {
namespace {

constexpr double secondsPerMinute = 60;

// Neither at rest nor stopped by somebody.
bool isUnderCurrent(const formats::TTimeData &point)
{
    using formats::TModeType;
    const TModeType type = formats::modeClassOf(point.Mode);
    return type == TModeType::C || type == TModeType::D;
}

// The walk over a cell's last discharge. A charge behind it leaves its results alone.
class LastDischarge
{
public:
    explicit LastDischarge(std::vector<double> endVoltages)
        : m_endVoltages(std::move(endVoltages)), m_walk(m_endVoltages)
    {}

    void take(const formats::TReadDataFile &reader, const formats::TTimeData &point)
    {
        const bool isDischarge = point.MainMode == 'D';
        // A point that is neither discharge nor rest opens a second walk, which takes the points
        // from here on while m_walk keeps its results. The first 'D' point then makes it the
        // current walk. So D, C, R, D ends with the second discharge, but D, C, R with the first.
        // A rest alone opens nothing, and a discharge goes on behind it in the same walk.
        if (!isDischarge && point.MainMode != 'R' && !m_next)
            m_next.emplace(m_endVoltages);
        if (!m_next)
            return m_walk.take(reader, point);
        m_next->take(reader, point, isDischarge);
        if (isDischarge) {
            m_walk = std::move(*m_next);
            // With m_next empty again, the rest of this discharge goes straight to m_walk.
            m_next.reset();
        }
    }

    std::optional<TEndVoltageResult> result(size_t endVoltage) const
    {
        const EndPoint &point = m_walk.endPoints()[endVoltage];
        if (!m_walk.last()) // never under load
            return {};
        // Where the voltage was reached, the point before it counts; otherwise the whole discharge
        // does, up to its last point.
        const TData &data = point.Found ? point.before : *m_walk.last();
        TEndVoltageResult result{.EndCapacity = data.Capacity,
                                 .DischargeTime = data.LoadTime / secondsPerMinute};
        // The point behind the crossing lies in the cycle that fell to the voltage, so one less
        // was completed: a crossing in cycle 13 gives 12.
        if (point.Found)
            result.CycleCount = int(point.after.Cycle) - 1;
        return result;
    }

private:
    // Declared before m_walk, which is built from it, and kept for the walks that begin after a
    // charge.
    const std::vector<double> m_endVoltages;
    DischargeWalk m_walk;
    std::optional<DischargeWalk> m_next; // since a charge
};

struct FileResult {
    formats::THeaderData header;
    DischargedCell::Measured measured;
    double Vmax = 0, Tmax = 0;
    platform::DateTime EndDateTime = 0;
};

Result<FileResult> measure(const QString &path, const GoOn &goOn, const CellDischarges &data)
{
    const std::array<std::optional<double>, 2> &EndV = data.EndV;
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    FileResult result{.header = (*file)->header()};
    DischargedCell::Measured &cell = result.measured;
    cell.curve.legend = platform::fileNameOf(path);
    // Stands for an end voltage that wasn't entered. No point falls that low, and both places stay
    // filled, so that index i means the same here and in EndV.
    constexpr double none = -std::numeric_limits<double>::infinity();
    LastDischarge discharge({EndV[0].value_or(none), EndV[1].value_or(none)});
    bool isFirst = true;
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        if (std::exchange(isFirst, false))
            cell.OCV = point.Voltage;
        // The first point that meets the conditions counts; later ones no longer get past
        // `!cell.CCV`.
        if (!cell.CCV && isUnderCurrent(point) && point.EndCode != 0)
            cell.CCV = point.Voltage;
        discharge.take((*file)->reader(), point);
        const double minutes = point.TestTime / secondsPerMinute;
        // The curve is in the chart's unit, while Tmax below stays in minutes: 7200 seconds are
        // 120 minutes, or 2 on a chart in hours.
        cell.curve.points.add(minutes * data.timeFactor(), point.Voltage);
        result.Vmax = std::max(result.Vmax, point.Voltage);
        result.Tmax = std::max(result.Tmax, minutes);
        result.EndDateTime = std::max(result.EndDateTime, point.DPtTime);
    });
    if (!read)
        return failure(read.error());
    // Still true only if no point came at all.
    if (isFirst)
        return failure("It holds no data points.");
    for (size_t i = 0; i < EndV.size(); ++i) {
        if (EndV[i])
            cell.CellData[i] = discharge.result(i);
    }
    return result;
}

void addDistinct(QString &list, const QString &text, Qt::CaseSensitivity letterCase = Qt::CaseInsensitive)
{
    if (list.isEmpty())
        list = text;
    else if (!list.contains(text, letterCase))
        list += "; " + text;
}

void takeInitialData(CellDischarges &data, const formats::THeaderData &header)
{
    using platform::trimmedText;
    const auto initial = initialDataOf<11>(header);
    if (!initial)
        return;
    data.CellType = trimmedText(initial->CellType);
    data.Chemistry = trimmedText(initial->Chemistry);
    data.Manufacturer = trimmedText(initial->Manufacturer);
    data.SampleID = trimmedText(initial->SampleID);
    // From sub type 1 on the expiry date is a text and is shown as entered. Before that it is a
    // moment, from which both forms are made, and 0 leaves them empty.
    if (initial->InitDataSubType >= 1) {
        data.ExpiryDate = data.ExpiryDateTime = trimmedText(initial->ExpiryDateText);
    } else if (initial->ExpiryDate > 0) {
        data.ExpiryDate = platform::dateText(platform::dateOf(initial->ExpiryDate));
        data.ExpiryDateTime = platform::dateTimeText(initial->ExpiryDate);
    }
    data.EndV = {initial->EndV1, initial->EndV2};
    // A number behind the last unit is passed over, so ChartType keeps its default and the cast
    // stays within the enum.
    if (initial->ChartType <= quint16(TimeUnit::Days))
        data.ChartType = TimeUnit(initial->ChartType);
}

void takeHeader(CellDischarges &data, const formats::THeaderData &header)
{
    addDistinct(data.SystemID, platform::fileNameOf(platform::trim(header.SystemID)));
    addDistinct(data.ProcedureName, platform::baseNameOf(platform::trim(header.TestName)));
    addDistinct(data.ProcedureComment, platform::trim(header.ProcDesc));
    addDistinct(data.TestInfo, platform::trim(header.TestInfo));
    data.StartDateTime = std::max(data.StartDateTime, header.StartDateTime);
}

// Of the first file that can be read: it holds for all.
std::optional<formats::THeaderData> firstHeaderOf(const QStringList &files)
{
    for (const QString &path : files) {
        const auto file = ReportFile::open(path, [](int) { return true; });
        bool hasPoints = false;
        // Opening the file isn't enough: it also has to yield a point, as measure demands too.
        // Returning false ends the reading at the first one.
        if (file && (*file)->forEachPoint([&](const formats::TTimeData &) {
                hasPoints = true;
                return false;
            })
            && hasPoints)
            return (*file)->header();
    }
    return {};
}

} // namespace

double CellDischarges::timeFactor() const
{
    // Turns minutes into the chart's unit: 90 minutes times 1/60 are 1.5 hours. Any other unit
    // keeps the minutes.
    return ChartType == TimeUnit::Hours ? 1.0 / 60 : ChartType == TimeUnit::Days ? 1.0 / 1440 : 1;
}

std::optional<double> CellDischarges::durationOf(const DischargedCell &cell, size_t endVoltage) const
{
    if (!cell.measured || !cell.measured->CellData[endVoltage])
        return {};
    const TEndVoltageResult &result = *cell.measured->CellData[endVoltage];
    // A count of cycles takes no time factor. It is set only where the voltage was reached, while
    // a time is there for a cell that stayed above it too.
    if (ChartType == TimeUnit::Cycles)
        return result.CycleCount;
    return result.DischargeTime * timeFactor();
}

std::optional<double> CellDischarges::capacityOf(const DischargedCell &cell, size_t endVoltage) const
{
    constexpr double milli = 1000;
    if (!cell.measured || !cell.measured->CellData[endVoltage])
        return {};
    // A stored capacity of 2.85 becomes 2850.
    return cell.measured->CellData[endVoltage]->EndCapacity * milli;
}

CellDischarges readCellDischarges(ReportReading &reading)
{
    CellDischarges data;
    if (const auto header = firstHeaderOf(reading.files)) {
        takeInitialData(data, *header);
        // Said only if some file could be read; otherwise there is no header to judge by.
        if (!initialDataOf<11>(*header))
            reading.note(
                "The report has no end voltages: none were entered at the test's start. That is possible "
                "with Initialization_Screen=11 under [Misc_Options] in System.ini.");
    }
    auto results = reading.readEach<FileResult>(
        [&](const QString &path, const GoOn &goOn) { return measure(path, goOn, data); });
    for (size_t i = 0; i < results.size(); ++i) {
        const QString &path = reading.files[qsizetype(i)];
        addDistinct(data.FileName, platform::baseNameOf(path), Qt::CaseSensitive);
        // Added before the result is checked, so that a file that failed still has its cell. An
        // extension of ".012" gives channel 12, one without a number gives 0.
        data.cells.push_back({.path = path, .Chan = platform::extensionOf(path).mid(1).toInt()});
        if (!results[i])
            continue;
        takeHeader(data, results[i]->header);
        data.EndDateTime = std::max(data.EndDateTime, results[i]->EndDateTime);
        data.Vmax = std::max(data.Vmax, results[i]->Vmax);
        data.Tmax = std::max(data.Tmax, results[i]->Tmax);
        // Moved out last, after the other values of this result were used.
        data.cells.back().measured = std::move(results[i]->measured);
    }
    return data;
}

} // namespace datamgmt
