#pragma once

#include "datamgmt/discharge/filedischarge.h"

namespace datamgmt {

enum class DatabaseFileKind { Indexed, Fra };
// Fails for all other files.
Result<DatabaseFileKind> databaseFileKind(const QString &path);

// An indexed data file, or an FRA data file, which has a header but no discharge. One thread uses it.
class DatabaseFileReader
{
public:
    explicit DatabaseFileReader(const QString &FileName) : m_reader(FileName) {}

    struct Header {
        QString test, description, tester, comment;
        int channel = 0;
    };

    const QString &name() const { return m_reader.name(); }
    const Header &header() const { return m_header; }
    const FileDischarge *discharge() const { return m_hasDischarge ? &m_reader.discharge() : nullptr; }

    // Up to the end of what the file holds now; false when cancelled.
    Result<bool> readOn(const DischargeOptions &options, const GoOn &goOn);

private:
    FileDischargeReader m_reader;
    Header m_header;
    bool m_hasDischarge = false;
};

} // namespace datamgmt
