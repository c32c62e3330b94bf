/*
 * Queues the records that a channel's file refused and later writes them in their old order.
 * Records gather in runs, one write each; a run leaves the queue only after its write succeeded,
 * so a failure keeps it and all behind it for the next attempt.
 */
#include "engine/base/recording/heldpoints.h"

#include "records/status.h"

namespace engine::base {
namespace {

// The first run is tried again with every new point, so a failure must be cheap.
constexpr qsizetype longestRun = 32 * 1024;

} // namespace

void HeldPoints::add(const QString &filePath, QByteArrayView records, bool replacesLast)
{
    // A replacing point must begin a run, since only a run's start can be laid over the file's
    // last point. At 264 bytes a record, a run grows to 124 records; a larger batch gets its own.
    if (isEmpty() || replacesLast || m_runs.back().records.size() + records.size() > longestRun) {
        if (!isEmpty())
            m_runs.back().records.squeeze();
        m_runs.push_back({.replacesLast = replacesLast});
    }
    m_runs.back().records.append(records);
    m_bytes += records.size();
    m_filePath = filePath;
}

Result<void> HeldPoints::writeTo(platform::File &file, records::FilePointer header)
{
    for (; !isEmpty(); m_runs.pop_front()) {
        const Run &run = m_runs.front();
        const Result<void> written = file.size().and_then([&](qint64 size) {
            return writeRecords(file, run.records,
                                run.replacesLast ? lastDataPointOffset(file, size, header) : size, size);
        });
        if (!written)
            return written;
        m_bytes -= run.records.size();
    }
    return {};
}

qint64 HeldPoints::discard()
{
    constexpr qsizetype recordSize = sizeof(records::dtType);
    qint64 points = 0;
    for (const Run &run : std::exchange(*this, {}).m_runs) {
        // Steps from flag byte to flag byte, one record apart, and leaves extension chunks out: a
        // point with two chunks counts once.
        for (qsizetype at = offsetof(records::dtType, chInfo.RF1); at < run.records.size(); at += recordSize)
            points += !(run.records[at] & records::extensionChunkBit);
    }
    return points;
}

} // namespace engine::base
