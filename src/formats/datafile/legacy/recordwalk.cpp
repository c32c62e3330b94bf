#include "formats/datafile/legacy/recordwalk.h"

namespace formats {

using namespace records;

namespace {

constexpr char validTag = '4';
constexpr double earliestDate = 31868, latestDate = 77251;
constexpr qint64 headerSize = sizeof(HeaderType);
constexpr qint64 searchBlock = 4096;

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
    m_dataStart = std::max(offsetOf(section.FileHeader.dataPtr), headerPosition + headerSize);
    m_hasChunks = section.hasExtensionChunks();
    m_refutedLink = 0;
    resume(0, 0);
    readLink();
}

void RecordWalk::resume(qint64 recIndex, qint64 correction)
{
    m_recIndex = recIndex;
    m_correction = correction;
    m_searched = 0;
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
        const bool inStep = isDate(record.dt) && (P + recordSize == m_limit || hasDateAt(P + recordSize));
        if (!inStep && resynchronise(P, record))
            return Look::Passed;
        if (!isDate(record.dt))
            return Look::AtLimit;
    }
    if (record.dt == 0 || (m_hasChunks && isChunk(record))) {
        ++m_recIndex;
        return Look::Passed;
    }

    m_block.clear();
    const bool extended = m_hasChunks && (record.chInfo.RF1 & hasExtensionBit) != 0;
    const std::optional<qint64> chunks = extended ? readChunks(P + recordSize) : 0;
    if (!chunks)
        return Look::AtLimit;
    m_recIndex += 1 + *chunks;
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
            m_lost |= storedLink() >= 0 && storedLink() != position;
            m_limit = position;
            m_limitKind = Limit::Header;
        }
        return false;
    }
    const qint64 end = dated ? std::min(position + 2 * recordSize - 1, m_limit) : m_limit;
    const std::optional<qint64> found = findRecord(std::max(position + 1, m_searched), end);
    if (found)
        m_correction += *found - position;
    else if (!dated)
        m_searched = end - recordSize + 1;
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
        // Where the records go on in step across the place, no header is being written.
        const qint64 across = m_limit - (m_limit - position()) % recordSize;
        const dtType record = m_input.record<dtType>(across);
        if (isDate(record.dt) && (record.chInfo.Tag == validTag || hasDateAt(across + recordSize)))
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

qint64 RecordWalk::storedLink()
{
    return offsetOf(m_input.record<FilePointer>(m_header + qint64(offsetof(HeaderType, NextHdr))));
}

void RecordWalk::readLink()
{
    const qint64 link = storedLink();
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

// One wrong byte in a header must not cost its section, so only one of its two constants has to hold.
bool RecordWalk::isHeaderAt(qint64 position)
{
    HeaderType header;
    return m_input.read(position, header) && offsetOf(header.dataPtr) >= position + headerSize
           && offsetOf(header.dataPtr) <= m_input.size()
           && (header.revision == 0 || header.datalen == recordSize);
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
        if (!isChunk(record))
            return record;
    }
    return std::nullopt;
}

} // namespace formats
