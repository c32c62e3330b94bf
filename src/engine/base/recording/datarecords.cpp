#include "engine/base/recording/datarecords.h"

#include "formats/datafile/legacy/section.h"
#include "records/dataheader.h"

#include <QVarLengthArray>

namespace engine::base {
namespace {

using namespace records;

constexpr qint64 recordSize = sizeof(dtType);

struct ExtensionChunk {
    DateTime dt; // that of the data point
    u8 Chan = 0;
    u8 RF1 = extensionChunkBit;
    u16 DataType;
    u16 ExtLen;
    u16 Index;
    std::array<char, 248> Data;
};
static_assert(sizeof(ExtensionChunk) == recordSize && offsetof(ExtensionChunk, Data) == 16);

dtType marked(dtType point, u8 bits)
{
    point.chInfo.RF1 = u8((point.chInfo.RF1 & ~(hasExtensionBit | extensionChunkBit)) | bits);
    return point;
}

// The CAN frames of a data point can pass for one or two of a header's numbers.
bool isHeader(const HeaderType &header)
{
    return formats::headerMarksOf(header) == formats::headerMarks;
}

// A position that was stored before a crash may belong to an earlier test, and point anywhere in this one.
bool beginsSection(const platform::File &file, FilePointer place)
{
    const qint64 offset = qint64(place) - 1;
    const auto header = offset > 0 ? file.recordAt<HeaderType>(offset).value_or(HeaderType{}) : HeaderType{};
    return isHeader(header) && header.dataPtr > offset + qint64(sizeof header);
}

std::optional<qint64> lastStartRecord(const platform::File &file, FilePointer header)
{
    for (qint64 offset = std::max(header, 1) - 1;;) {
        const auto found = file.recordAt<HeaderType>(offset);
        if (!found || found->dataPtr <= offset)
            return std::nullopt;
        if (found->NextHdr <= offset + 1)
            return found->dataPtr - 1;
        offset = found->NextHdr - 1;
    }
}

// By their dates. A section has so many in a row nowhere.
bool endsInPoints(const platform::File &file, qint64 start, qint64 size)
{
    std::array<dtType, 8> last{};
    const qint64 before = (size - start) / recordSize - std::ssize(last);
    if (before < 0)
        return false;
    last = file.recordAt<decltype(last)>(start + before * recordSize).value_or(last);
    return std::ranges::all_of(last, [](const dtType &each) { return each.dt > 1 && each.dt < 100'000; });
}

// One that was written, if only in part, but not linked to, would pass for data points.
Result<bool> dropUnlinkedSection(platform::File &file, qint64 start, qint64 size)
{
    if (endsInPoints(file, start, size)) // hundreds of channels would take long to search
        return false;
    constexpr qint64 mostRecords = (4 << 20) / recordSize; // no section is as long
    const qint64 records = (size - start) / recordSize;
    const qint64 begin = start + std::max<qint64>(records - mostRecords, 0) * recordSize;
    return file.readAt(begin, size - begin).and_then([&](const QByteArray &tail) -> Result<bool> {
        for (qint64 offset = 0; offset < tail.size(); offset += recordSize) {
            const auto header = platform::valueAt<HeaderType>(tail, offset);
            const qint64 end = qint64(header.dataPtr) - 1 + recordSize; // of its only record, if that came
            if (isHeader(header) && end >= size)
                return file.truncate(begin + offset).map([] { return true; });
        }
        return false;
    });
}

// Whether the data point at `offset` announces more chunks than lie before `end`.
Result<bool> lacksChunks(const platform::File &file, qint64 offset, qint64 end)
{
    struct Start {
        dtType point;
        ExtensionChunk first;
    };
    const qint64 chunks = (end - offset) / recordSize - 1;
    return file.recordAt<Start>(offset).map([&](const Start &start) {
        return (start.point.chInfo.RF1 & hasExtensionBit)
               && (chunks == 0 || chunks * std::ssize(start.first.Data) < start.first.ExtLen);
    });
}

Result<void> dropChunks(platform::File &file, qint64 offset)
{
    return file.truncate(offset + recordSize)
        .and_then([&] { return file.recordAt<dtType>(offset); })
        .and_then(
            [&](const dtType &point) { return file.writeAt(offset, platform::bytesOf(marked(point, 0))); });
}

Result<bool> mendLastPoint(platform::File &file, FilePointer header, qint64 start, qint64 size)
{
    const qint64 end = size - (size - start) % recordSize;
    const qint64 last = lastDataPointOffset(file, end, header);
    const auto done = [] { return true; };
    return lacksChunks(file, last, end).and_then([&](bool lacks) -> Result<bool> {
        if (last < end && lacks)
            return dropChunks(file, last).map(done);
        return end < size ? file.truncate(end).map(done) : false;
    });
}

} // namespace

void RecordAssembler::add(const auto &record)
{
    const QByteArrayView bytes = platform::bytesOf(record);
    m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
}

QByteArrayView RecordAssembler::assemble(std::span<const dtType> points, const DataExtension &extension)
{
    if (extension.ExtBlock.size() > std::numeric_limits<u16>::max())
        throw std::length_error("The extension block of a data point is too long.");
    m_bytes.clear();
    if (points.empty())
        return {};

    QByteArrayView rest = extension.DataType != 0 ? extension.ExtBlock : QByteArrayView();
    const auto length = u16(rest.size());
    add(marked(points.front(), rest.isEmpty() ? 0 : hasExtensionBit));
    for (u16 index = 0; !rest.isEmpty(); ++index) {
        ExtensionChunk chunk{
            .dt = points.front().dt, .DataType = extension.DataType, .ExtLen = length, .Index = index};
        const qsizetype taken = std::min<qsizetype>(rest.size(), std::ssize(chunk.Data));
        std::copy_n(rest.data(), taken, chunk.Data.data());
        rest = rest.sliced(taken);
        add(chunk);
    }
    for (const dtType &point : points.subspan(1))
        add(marked(point, 0));
    return m_bytes;
}

Result<void> writeRecords(platform::File &file, QByteArrayView records, qint64 offset, qint64 size)
{
    QVarLengthArray<char, 16 * recordSize> replaced(size - offset);
    if (const auto read = file.readAt(offset, std::span(replaced.data(), std::size_t(replaced.size())));
        !read)
        return failure(read.error());
    if (auto written = file.writeAt(offset, records); !written) {
        // Part of a record would shift all later ones, and a point without its chunks would swallow them.
        (void)file.truncate(size);
        (void)file.writeAt(offset, QByteArrayView(replaced.data(), replaced.size()));
        return written;
    }
    if (records.size() < replaced.size())
        return file.truncate(offset + records.size());
    return {};
}

qint64 lastDataPointOffset(const platform::File &file, qint64 size, FilePointer header)
{
    const auto start = lastStartRecord(file, header);
    if (!start || (size - *start) % recordSize != 0)
        return size;
    for (qint64 offset = size - recordSize; offset > *start; offset -= recordSize) {
        const auto mode = file.recordAt<u8>(offset + qint64(offsetof(dtType, chInfo.RF1)));
        if (!mode)
            break;
        if (!(*mode & extensionChunkBit))
            return offset;
    }
    return size;
}

Result<bool> mendInterruptedWrite(platform::File &file, FilePointer header)
{
    // After a power cut, a walk over the thousands of sections of a long test would take seconds.
    const FilePointer known = beginsSection(file, header) ? header : 0;
    const auto start = lastStartRecord(file, known);
    return file.size().and_then([&](qint64 size) -> Result<bool> {
        if (!start || size <= *start + recordSize)
            return false;
        return dropUnlinkedSection(file, *start, size).and_then([&](bool dropped) {
            return dropped ? Result<bool>(true) : mendLastPoint(file, known, *start, size);
        });
    });
}

} // namespace engine::base
