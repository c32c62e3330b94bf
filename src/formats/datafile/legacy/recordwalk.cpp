#include "formats/datafile/legacy/recordwalk.h"

namespace formats {

using namespace records;

namespace {

constexpr char validTag = '4';
constexpr double earliestDate = 31868, latestDate = 77251;
constexpr qint64 headerSize = sizeof(HeaderType);
constexpr qint64 searchBlock = 4096;
constexpr qint64 largestHeaderParts = 32 << 20;
constexpr int mostFailedStarts = 100; // in a row

constexpr qsizetype blockLengthOffset = 12, chunkDataOffset = 16, chunkDataSize = 248;
constexpr size_t largestBlock = 65535;

bool isDate(double value)
{
    return value >= earliestDate && value <= latestDate;
}

bool isChunk(const dtType &record)
{
    return (record.chInfo.RF1 & extensionChunkBit) != 0;
}

} // namespace

RecordWalk::RecordWalk(DataInput &input) : m_input(input)
{
    m_block.reserve(largestBlock);
}

void RecordWalk::begin(qint64 headerPosition, const LegacySection &section)
{
    m_header = headerPosition;
    m_dataStart = dataStartOf(headerPosition)
                      .value_or(std::max(offsetOf(section.FileHeader.dataPtr), headerPosition + headerSize));
    m_refutedLink = 0;
    resume(0, 0);
    readLink();
}

void RecordWalk::resume(qint64 recIndex, qint64 correction)
{
    m_recIndex = recIndex;
    m_correction = correction;
    m_searched = 0;
    m_hasTag = false;
}

RecordWalk::Found RecordWalk::next(dtType &point)
{
    for (;;) {
        const Look seen = look(point);
        if (seen == Look::Point)
            return Found::Point;
        if (seen == Look::Passed)
            continue;
        if (m_limitKind == Limit::Header) {
            const qint64 left = m_limit - position() - recordSize;
            m_lost |= left > 0 && left < recordSize; // a crash tore the last record
            m_skipped |= left > 0;
            return Found::NextHeader;
        }
        if (!pushLimit()) {
            m_lost |= m_limitKind == Limit::EndOfFile && m_searched > position() + recordSize;
            return Found::EndOfData;
        }
    }
}

RecordWalk::Look RecordWalk::look(dtType &point)
{
    const qint64 P = position() + recordSize;
    dtType record;
    if (P + recordSize > m_limit || !m_input.read(P, record))
        return Look::AtLimit;

    if (record.chInfo.Tag != validTag) {
        // Chunks and the records of old boards have no tag. Nor has the start of a torn record, which shows
        // by what follows it.
        if (!isInStep(P) && resynchronise(P, record))
            return Look::Passed;
        if (!isDate(record.dt))
            return Look::AtLimit;
    }
    if (record.dt == 0 || isChunk(record)) {
        ++m_recIndex;
        return Look::Passed;
    }

    m_block.clear();
    const bool extended = (record.chInfo.RF1 & hasExtensionBit) != 0;
    const std::optional<qint64> chunks = extended ? readChunks(P + recordSize) : 0;
    if (!chunks)
        return Look::AtLimit;
    m_recIndex += 1 + *chunks;
    m_hasTag = record.chInfo.Tag == validTag;
    point = record;
    return Look::Point;
}

// Moves the walk to the first whole record that begins inside a dated one, or anywhere behind an undated one.
bool RecordWalk::resynchronise(qint64 position, const dtType &record)
{
    const bool dated = isDate(record.dt);
    if (!dated && isLegacyHeader(m_input.view(position, headerSize))) {
        // Its link is damaged, or still to come: the return from a subroutine writes its header first.
        if (isHeaderAt(position)) {
            m_lost |= linkOf(m_header) >= 0 && linkOf(m_header) != position;
            m_limit = position;
            m_limitKind = Limit::Header;
        }
        return false;
    }
    const qint64 end = dated ? std::min(position + 2 * recordSize - 1, m_limit) : m_limit;
    std::optional<qint64> found = findRecord(std::max(position + 1, m_searched), end);
    if (!found && !dated) {
        m_searched = end - recordSize + 1;
        found = findUntagged(position + recordSize);
    }
    // Damage begins anywhere: the tag and the record behind it are gone, the date is left.
    if (!found && dated && m_hasTag && position + 2 * recordSize <= m_limit)
        found = position + recordSize;
    if (found) {
        m_correction += *found - position;
        m_skipped = true;
    }
    return found.has_value();
}

// The first place in [from, end) that holds a date and, where it belongs, the tag.
std::optional<qint64> RecordWalk::findRecord(qint64 from, qint64 end)
{
    for (;;) {
        const QByteArrayView block = m_input.view(from, std::min(searchBlock, end - from));
        if (block.size() < recordSize)
            return std::nullopt;
        const std::string_view tags(block.data() + recordSize - 1, size_t(block.size() - recordSize + 1));
        for (size_t at = tags.find(validTag); at != tags.npos; at = tags.find(validTag, at + 1)) {
            if (isDate(platform::valueAt<double>(block, qsizetype(at))))
                return from + qint64(at);
        }
        from += std::ssize(tags);
    }
}

// Records without a tag can be found only where they are due.
std::optional<qint64> RecordWalk::findUntagged(qint64 from)
{
    for (; from + recordSize <= m_limit; from += recordSize) {
        if (isInStep(from))
            return from;
    }
    return std::nullopt;
}

bool RecordWalk::isInStep(qint64 position)
{
    return hasDateAt(position) && (position + recordSize == m_limit || hasDateAt(position + recordSize));
}

// The number of chunks taken into the block; nothing while they may still be on their way to the file.
std::optional<qint64> RecordWalk::readChunks(qint64 position)
{
    qint64 count = 0;
    qsizetype missing = 0;
    do {
        if (position + recordSize > m_limit)
            return m_limitKind == Limit::Header ? std::optional(count) : std::nullopt;
        dtType chunk;
        if (!m_input.read(position, chunk) || !isChunk(chunk) || !isDate(chunk.dt))
            break;
        if (!isInStep(position) && findRecord(position + 1, std::min(position + 2 * recordSize - 1, m_limit)))
            break; // torn
        const QByteArrayView bytes = platform::bytesOf(chunk);
        if (count++ == 0)
            missing = platform::valueAt<quint16>(bytes, blockLengthOffset);
        const QByteArrayView data = bytes.sliced(chunkDataOffset, std::min(missing, chunkDataSize));
        m_block.insert(m_block.end(), data.begin(), data.end());
        missing -= data.size();
        position += recordSize;
    } while (missing > 0);
    return count;
}

// At a limit that is no finished header: true when there is more to read after all.
bool RecordWalk::pushLimit()
{
    const auto before = std::pair(m_limit, m_limitKind);
    m_input.refresh();
    if (m_limitKind == Limit::UnfinishedHeader) {
        // Where a record or a header lies across the place, no header is being written.
        const qint64 across = m_limit - (m_limit - position()) % recordSize;
        const dtType record = m_input.record<dtType>(across);
        if (isDate(record.dt) ? record.chInfo.Tag == validTag || hasDateAt(across + recordSize)
                              : across != m_limit && isHeaderAt(across))
            m_refutedLink = m_limit;
    }
    readLink();
    return std::pair(m_limit, m_limitKind) != before;
}

void RecordWalk::refresh()
{
    if (m_limitKind == Limit::Header)
        return;
    m_input.refresh();
    readLink();
}

qint64 RecordWalk::linkOf(qint64 header)
{
    return offsetOf(m_input.record<FilePointer>(header + qint64(offsetof(HeaderType, NextHdr))));
}

void RecordWalk::readLink()
{
    const qint64 link = linkOf(m_header);
    m_limit = m_input.size();
    m_limitKind = Limit::EndOfFile;
    if (link < m_dataStart + recordSize || link >= m_input.size() || link == m_refutedLink)
        return;
    m_limit = link;
    m_limitKind = isHeaderAt(link) ? Limit::Header : Limit::UnfinishedHeader;
}

std::optional<qint64> RecordWalk::nextHeader() const
{
    return m_limitKind == Limit::Header ? std::optional(m_limit) : std::nullopt;
}

// Where the start record of a header is; nothing for a header that is still being written, or for other
// bytes. A wrong dataPtr is made good from the records themselves.
std::optional<qint64> RecordWalk::dataStartOf(qint64 header)
{
    HeaderType in;
    if (!m_input.read(header, in))
        return std::nullopt;
    const qint64 parts = header + headerSize, stored = offsetOf(in.dataPtr), link = offsetOf(in.NextHdr);
    const bool marked = headerMarksOf(in) >= headerMarks - 1; // one wrong byte must not cost a section
    const bool plausible = marked && stored >= parts && stored <= m_input.size();
    if (plausible && hasDateAt(stored))
        return stored;

    const bool followed = linksOnToHeader(header);
    const qint64 end = followed ? link : m_input.size();
    if (const auto found =
            marked ? findStartRecord(parts, std::min(end, parts + largestHeaderParts)) : std::nullopt) {
        const bool onlyDateLost = plausible && *found > stored && (*found - stored) % recordSize == 0;
        return onlyDateLost ? stored : *found;
    }
    if (followed && !(plausible && stored + recordSize <= link))
        return link - recordSize; // no data points: a start that failed never completes its header
    return plausible ? std::optional(stored) : std::nullopt;
}

// The record before the first data point. That there is one shows that the header was completed.
std::optional<qint64> RecordWalk::findStartRecord(qint64 from, qint64 end)
{
    for (std::optional<qint64> at = findRecord(from + recordSize, end); at; at = findRecord(*at + 1, end)) {
        if (hasDateAt(*at - recordSize))
            return *at - recordSize;
    }
    return std::nullopt;
}

bool RecordWalk::linksOnToHeader(qint64 position)
{
    for (int i = 0; i < mostFailedStarts && linkOf(position) >= position + headerSize + recordSize; ++i) {
        position = linkOf(position);
        if (isLegacyHeader(m_input.view(position, headerSize)))
            return true;
    }
    return false;
}

bool RecordWalk::hasDateAt(qint64 position)
{
    return isDate(m_input.record<double>(position));
}

std::optional<dtType> RecordWalk::lastRecordBefore(qint64 header)
{
    qint64 at = header - recordSize;
    if (!hasDateAt(at)) // a torn record lies between
        at -= (header - position()) % recordSize;
    for (dtType record; at >= m_dataStart && m_input.read(at, record); at -= recordSize) {
        if (isDate(record.dt) && !isChunk(record))
            return record;
    }
    return std::nullopt;
}

} // namespace formats
