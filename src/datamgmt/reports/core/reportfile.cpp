/*
 * Opens a data file and, while its points are walked, replaces their capacity and energy by totals
 * since the last charge.
 */
#include "datamgmt/reports/core/reportfile.h"

#include "datastore/storefiller.h"
#include "platform/files/paths.h"

namespace datamgmt {

Result<std::unique_ptr<ReportFile>> ReportFile::open(const QString &path, const GoOn &goOn)
{
    std::unique_ptr<ReportFile> file(new ReportFile(path, goOn));
    if (const Result<void> health = file->health(); !health)
        return failure(health.error());
    file->m_reader.GetHeaderData(file->m_header);
    return file;
}

void ReportFile::countSinceCharge(formats::TTimeData &point)
{
    // Another header index means another section, so the steps are looked up in a new
    // DischargeSection. m_delivery stays as it is: the total runs on across sections.
    if (const int header = m_reader.headerIndex(); std::exchange(m_headerIndex, header) != header)
        m_section = DischargeSection(m_reader);
    m_delivery.take(point, m_section.step(point.StepNum).counting);
    // A point of a charge keeps its own capacity and energy.
    if (isCharging())
        return;
    point.Capacity = delivered().Capacity;
    point.Energy = delivered().Energy;
}

Result<void> ReportFile::health() const
{
    return datastore::healthOf(m_reader, m_path);
}

Result<int> channelOf(const QString &path)
{
    bool isNumber = false;
    // mid(1) drops the dot: ".012" becomes "012" and then 12.
    const int channel = platform::extensionOf(path).mid(1).toInt(&isNumber);
    return isNumber ? Result<int>(channel) : failure("Its name doesn't end in the number of a channel.");
}

Result<std::unique_ptr<ReportFile>> openOfChannel(const QString &path, const GoOn &goOn)
{
    return channelOf(path).and_then([&](int) { return ReportFile::open(path, goOn); });
}

} // namespace datamgmt
