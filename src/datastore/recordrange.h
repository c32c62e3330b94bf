#pragma once

#include <QString>

#include <vector>

namespace datastore {

// Record numbers as the user names them: "1-5, 8", or "All". Other characters are dropped.
class RecordRange
{
public:
    explicit RecordRange(const QString &list = {});

    bool isAll() const { return m_all; }
    bool InPrintRange(qint64 RecNum) const;
    bool operator==(const RecordRange &) const = default;

private:
    bool m_all;
    std::vector<std::pair<qint64, qint64>> m_spans;
};

} // namespace datastore
