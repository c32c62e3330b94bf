/*
 * Sorts data files into two kinds and fills one Header from either, so that callers need not know
 * the formats. readOn() determines the kind anew at each call, and discharge() depends on what it
 * found.
 */
#include "datamgmt/statistics/endvoltages/databasefile.h"

#include "formats/datafile/headerdata.h"
#include "fralib/files/datafile.h"

namespace datamgmt {

Result<DatabaseFileKind> databaseFileKind(const QString &path)
{
    using formats::TReadDataFile;
    // FRA comes first, so that such a file does not reach TReadDataFile.
    if (fralib::isDataFile(path))
        return DatabaseFileKind::Fra;
    const TReadDataFile reader(path);
    if (reader.Status() != TReadDataFile::Open)
        return failure(reader.StatusNote());
    if (reader.FileType() != formats::IndexedFile)
        return failure("It is neither an indexed data file nor an FRA data file.");
    return DatabaseFileKind::Indexed;
}

Result<bool> DatabaseFileReader::readOn(const DischargeOptions &options, const GoOn &goOn)
{
    return databaseFileKind(name()).and_then([&](DatabaseFileKind kind) -> Result<bool> {
        m_hasDischarge = kind == DatabaseFileKind::Indexed;
        if (m_hasDischarge) {
            return m_reader.readOn(options, goOn).transform([&](bool isWhole) {
                const formats::THeaderData &header = m_reader.discharge().header;
                // Also filled after a cancelled read, with what the reader holds by then.
                m_header = {header.ProcName, header.ProcDesc, header.SystemID, header.TestInfo,
                            header.TestChan};
                return isWhole;
            });
        }
        return fralib::readDataFile(name()).transform([&](const fralib::DataFile &file) {
            // MuxChan 0 becomes channel 1, whereas TestChan above is taken as it is.
            m_header = {file.procedureName.trimmed(), file.procedureDescription, file.SystemID.trimmed(),
                        file.comment.trimmed(), file.MuxChan + 1};
            return true;
        });
    });
}

} // namespace datamgmt
