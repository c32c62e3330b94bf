#pragma once

#include "formats/datafile/legacy/section.h"
#include "records/status.h"

#include <optional>

namespace formats {

// Finds the data points of one section, whatever lies between them, and the header that follows it.
class RecordWalk
{
public:
    enum class Found { Point, NextHeader, EndOfData };

    explicit RecordWalk(DataInput &input);

    void begin(qint64 headerPosition, const LegacySection &section);
    void resume(qint64 recIndex, qint64 correction);

    // `point` changes only when one is found. The end of the data is for now: the walk keeps its place.
    Found next(records::dtType &point);
    QByteArrayView extensionBlock() const { return {m_block.data(), qsizetype(m_block.size())}; }

    std::optional<qint64> nextHeader() const;
    // Looks at the file and at the link to the next header again.
    void refresh();
    // The last data point before the next header, or else the section's start record.
    std::optional<records::dtType> lastRecordBefore(qint64 header);

    qint64 RecIndex() const { return m_recIndex; } // of the record read last; 0 is the start record
    qint64 FPtrCorr() const { return m_correction; }
    qint64 position() const { return m_dataStart + m_recIndex * recordSize + m_correction; }
    // Whether bytes were given up as no record since the last call.
    bool takeLoss() { return std::exchange(m_lost, false); }
    // Whether it has passed bytes that are no record since the last call.
    bool takeSkip() { return std::exchange(m_skipped, false); }

    static constexpr qint64 recordSize = sizeof(records::dtType);

private:
    // What stands where the section's records end.
    enum class Limit {
        EndOfFile,
        Header,
        UnfinishedHeader, // linked but not written yet, unless the link is damaged
    };
    enum class Look { Point, Passed, AtLimit };

    Look look(records::dtType &point);
    bool resynchronise(qint64 position, const records::dtType &record);
    std::optional<qint64> findRecord(qint64 from, qint64 end);
    std::optional<qint64> findUntagged(qint64 from);
    bool isInStep(qint64 position);
    std::optional<qint64> readChunks(qint64 position);
    bool pushLimit();
    qint64 linkOf(qint64 header);
    void readLink();
    bool isHeaderAt(qint64 position) { return dataStartOf(position).has_value(); }
    std::optional<qint64> dataStartOf(qint64 header);
    std::optional<qint64> findStartRecord(qint64 from, qint64 end);
    bool linksOnToHeader(qint64 position);
    bool hasDateAt(qint64 position);

    DataInput &m_input;
    qint64 m_header = 0, m_dataStart = 0;
    qint64 m_recIndex = 0, m_correction = 0;
    qint64 m_limit = 0;
    Limit m_limitKind = Limit::EndOfFile;
    qint64 m_refutedLink = 0; // one that was seen to lead into the section's own records
    qint64 m_searched = 0;    // no record begins between the walk's place and this one
    bool m_hasTag = false;    // the last point
    bool m_lost = false, m_skipped = false;
    std::vector<char> m_block;
};

} // namespace formats
