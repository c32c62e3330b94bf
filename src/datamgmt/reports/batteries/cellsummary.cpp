/*
 * Condenses battery data files into summaries for labels and charts. Each file is read once: its
 * header and name give the identity, and its discharge records give the figures, the voltage
 * classes and the curve. The intended use decides how the model is found, whether the curve holds
 * rounded voltages and where its time ends.
 */
#include "datamgmt/reports/batteries/cellsummary.h"

#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace datamgmt {
namespace {

constexpr double voltageClass = 0.2; // V

// The discharge's records by their voltage, in classes of 0.2 V.
class VoltageClasses
{
public:
    // Returns the voltage rounded to its class: 12.33 V falls into class 62 and comes back as 12.4
    // V. Classes 0 to 100, up to 20 V, are counted; others are still kept in m_numbers and so take
    // part in middle().
    double add(double voltage)
    {
        const qint16 number = platform::roundTo<qint16>(voltage / voltageClass).value_or(0);
        m_numbers.push_back(number);
        if (number >= 0 && size_t(number) < m_counts.size())
            ++m_counts[size_t(number)];
        return number * voltageClass;
    }
    // Of equally frequent classes the lowest wins, as max_element returns the first. Without
    // records the result is 0.
    double mostFrequent() const
    {
        return double(std::ranges::max_element(m_counts) - m_counts.begin()) * voltageClass;
    }
    // Goes by position in the file, not by size: of five records it takes the third.
    double middle() const { return m_numbers.empty() ? 0 : m_numbers[m_numbers.size() / 2] * voltageClass; }

private:
    std::vector<qint16> m_numbers; // in the order of the file
    std::array<int, 101> m_counts{};
};

// With the model "AB", the name "AB_012" gives the serial "012"; the added 1 skips the separator.
// If the name does not start with the model, the whole name is the serial.
void takeNames(TCellSummary &cell, const QString &path, const QString &TestName, SummaryUse use)
{
    constexpr int longestSerial = 25;
    const QString name = platform::baseNameOf(path);
    cell.Model = use == SummaryUse::Chart ? platform::fileNameOf(TestName) : TestName;
    if (use == SummaryUse::Chart && name.contains('_'))
        cell.Model = name.section('_', 0, 0);
    const bool hasModel = !cell.Model.isEmpty() && name.startsWith(cell.Model, Qt::CaseInsensitive);
    cell.Serial = hasModel ? name.mid(cell.Model.size() + 1, longestSerial) : name;
    cell.TestStation = channelOf(path).value_or(0);
}

Result<TCellSummary> measure(const QString &path, const GoOn &goOn, SummaryUse use)
{
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    const formats::THeaderData &header = (*file)->header();
    TCellSummary cell{.StartDate = header.StartDateTime};
    takeNames(cell, path, platform::trim(header.TestName), use);
    // Without this block the demands stay empty, which readers must tell apart from a demand of 0.
    if (const auto initial = initialDataOf<6>(header)) {
        cell.Load = platform::trimmedText(initial->Load);
        cell.Operator = platform::trimmedText(initial->TestedBy);
        cell.demands = {initial->MinCap, initial->MinPlateauV};
    }
    VoltageClasses classes;
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        if (formats::modeClassOf(point.Mode) != formats::TModeType::D)
            return;
        // Overwritten at each discharge record, so the last one supplies the totals.
        cell.Capacity = point.Capacity;
        cell.Energy = point.Energy;
        const double seconds = (*file)->delivered().Time;
        const double rounded = classes.add(point.Voltage);
        // On a label, records that round to less than 10 V no longer extend the time, yet they
        // still enter the curve. MaxTime can thus be shorter than the curve.
        if (use == SummaryUse::Chart || rounded >= lowestOnLabel)
            cell.MaxTime = seconds;
        cell.voltage.add(seconds, use == SummaryUse::Chart ? point.Voltage : rounded);
    });
    if (!read)
        return failure(read.error());
    cell.PlateauVoltage = classes.mostFrequent();
    cell.MPV = classes.middle();
    return cell;
}

} // namespace

std::vector<TCellSummary> readBatteries(ReportReading &reading, SummaryUse use)
{
    std::vector<TCellSummary> batteries;
    for (auto &cell : reading.readEach<TCellSummary>(
             [use](const QString &path, const GoOn &goOn) { return measure(path, goOn, use); })) {
        // Files that could not be read are left out, so the result may be shorter than the list of
        // files and positions need not match.
        if (cell)
            batteries.push_back(std::move(*cell));
    }
    return batteries;
}

} // namespace datamgmt
