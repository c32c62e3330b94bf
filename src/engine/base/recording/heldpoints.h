#pragma once

#include "engine/base/recording/datarecords.h"
#include "records/numbers.h"

#include <deque>

namespace engine::base {

// The data points that one channel's file did not take, in their order. The boards hand out a point only
// once.
class HeldPoints
{
public:
    bool isEmpty() const { return m_runs.empty(); }
    qint64 bytes() const { return m_bytes; }
    const QString &filePath() const { return m_filePath; }

    void add(const QString &filePath, QByteArrayView records, bool replacesLast);

    // Writes as many as the file takes, and forgets those. `header` is any header of the file's chain.
    Result<void> writeTo(platform::File &file, records::FilePointer header);

    // Returns how many data points there were.
    qint64 discard();

private:
    // Records for one write.
    struct Run {
        QByteArray records;
        bool replacesLast = false;
    };

    std::deque<Run> m_runs;
    qint64 m_bytes = 0;
    QString m_filePath;
};

} // namespace engine::base
