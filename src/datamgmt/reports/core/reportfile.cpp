#include "datamgmt/reports/core/reportfile.h"

#include "datastore/storefiller.h"

namespace datamgmt {

Result<std::unique_ptr<ReportFile>> ReportFile::open(const QString &path, const GoOn &goOn)
{
    std::unique_ptr<ReportFile> file(new ReportFile(path, goOn));
    if (const Result<void> health = file->health(); !health)
        return failure(health.error());
    file->m_reader.GetHeaderData(file->m_header);
    return file;
}

Result<void> ReportFile::health() const
{
    return datastore::healthOf(m_reader, m_path);
}

} // namespace datamgmt
