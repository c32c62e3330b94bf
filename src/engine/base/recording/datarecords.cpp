#include "engine/base/recording/datarecords.h"

#include "formats/datafile/legacy/section.h"
#include "records/dataheader.h"
#include "records/status.h"

#include <QVarLengthArray>

namespace engine::base {
namespace {

using namespace records;

constexpr qint64 recordSize = sizeof(dtType);
constexpr qint64 longestSection = 4 << 20; // without its data points, and amply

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

struct Section {
    qint64 offset; // of its header
    HeaderType header;

    qint64 start() const { return qint64(header.dataPtr) - 1; }
    qint64 firstPoint() const { return start() + recordSize; }
    bool leadsOn() const { return header.NextHdr > offset + 1; }

    // The CAN frames of a data point can pass for one or two of a header's numbers.
    bool hasHeader() const
    {
        return formats::headerMarksOf(header) == formats::headerMarks
               && start() >= offset + qint64(sizeof header) && start() < offset + longestSection;
    }
};

// Tells data points by their dates. A section has so many in a row nowhere.
bool endsInPoints(const platform::File &file, qint64 end)
{
    std::array<dtType, 8> last{};
    last = file.recordAt<decltype(last)>(end - qint64(sizeof last)).value_or(last);
    return std::ranges::all_of(last, [](const dtType &each) { return each.dt > 1 && each.dt < 100'000; });
}

// A position that was stored before a crash may belong to an earlier test, and point anywhere in this one.
bool beginsSection(const platform::File &file, FilePointer place, qint64 size)
{
    const qint64 offset = qint64(place) - 1;
    if (offset <= 0)
        return false;
    const Section section{offset, file.recordAt<HeaderType>(offset).value_or(HeaderType{})};
    return section.hasHeader() && section.firstPoint() <= size;
}

// The last one from `header` on that came whole. A power cut may leave a link to one that didn't.
std::optional<Section> lastSection(const platform::File &file, FilePointer header, qint64 size)
{
    std::optional<Section> last;
    for (qint64 offset = std::max(header, 1) - 1; offset + qint64(sizeof(HeaderType)) <= size;) {
        const auto found = file.recordAt<HeaderType>(offset);
        if (!found || found->dataPtr <= offset)
            return std::nullopt;
        const Section section{offset, *found};
        const bool isWhole = section.firstPoint() <= size;
        if (!isWhole && !section.leadsOn()) // where its header is damaged, it may have points
            return section.hasHeader() && !endsInPoints(file, size) ? last : std::nullopt;
        last = isWhole ? std::optional(section) : std::nullopt;
        if (!section.leadsOn())
            break;
        offset = found->NextHdr - 1;
    }
    return last;
}

// The first among the data points of `last`, for which it would pass.
Result<std::optional<Section>> unlinkedSection(const platform::File &file, const Section &last, qint64 size)
{
    const qint64 records = (size - last.start()) / recordSize;
    if (endsInPoints(file, last.start() + records * recordSize)) // hundreds of channels would take long
        return std::nullopt;
    constexpr qint64 mostRecords = longestSection / recordSize;
    const qint64 begin = last.start() + std::max<qint64>(records - mostRecords, 0) * recordSize;
    return file.readAt(begin, size - begin).map([&](const QByteArray &tail) -> std::optional<Section> {
        for (qint64 offset = 0; offset < tail.size(); offset += recordSize) {
            const Section section{begin + offset, platform::valueAt<HeaderType>(tail, offset)};
            if (section.hasHeader())
                return section;
        }
        return std::nullopt;
    });
}

// Cuts off a section that has yet to begin: it will be loaded again. One that has points gets its link.
Result<bool> mendLastLink(platform::File &file, const Section &last, qint64 size)
{
    return unlinkedSection(file, last, size).and_then([&](const auto &found) -> Result<bool> {
        if (!found && !last.leadsOn())
            return false;
        const bool hasPoints = found && found->firstPoint() + recordSize <= size;
        const auto next = FilePointer(hasPoints ? found->offset + 1 : 0);
        return file.writeAt(last.offset + qint64(offsetof(HeaderType, NextHdr)), platform::bytesOf(next))
            .and_then([&] { return file.truncate(found && !hasPoints ? found->offset : size); })
            .map([&] { return !hasPoints; });
    });
}

// Where the zeros begin in which the file ends.
Result<qint64> endOfContent(const platform::File &file, qint64 size)
{
    std::array<char, 4096> block;
    for (qint64 begin = size; begin > 0;) {
        const auto count = std::size_t(std::min<qint64>(begin, std::ssize(block)));
        begin -= qint64(count);
        if (const auto read = file.readAt(begin, std::span(block).first(count)); !read)
            return read;
        const std::size_t last = std::string_view(block.data(), count).find_last_not_of('\0');
        if (last != std::string_view::npos)
            return begin + qint64(last) + 1;
    }
    return 0;
}

// A file system may store a file's new size long before what was written there. After a power cut that reads
// as zeros, which would pass for data points.
Result<bool> cutZeros(platform::File &file)
{
    // A record begins with its date.
    constexpr qint64 mostOfRecord = recordSize - qint64(sizeof(DateTime));
    return file.size().and_then([&](qint64 size) {
        return endOfContent(file, size).and_then([&](qint64 end) -> Result<bool> {
            const qint64 kept = end > 0 ? end + mostOfRecord : 0;
            return kept < size ? file.truncate(kept).map([] { return true; }) : false;
        });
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

Result<bool> mendLastPoint(platform::File &file, FilePointer header)
{
    return file.size().and_then([&](qint64 size) -> Result<bool> {
        const auto section = lastSection(file, header, size);
        if (!section || size <= section->firstPoint())
            return false;
        const qint64 end = size - (size - section->start()) % recordSize;
        const qint64 last = lastDataPointOffset(file, end, header);
        const auto done = [] { return true; };
        return lacksChunks(file, last, end).and_then([&](bool lacks) -> Result<bool> {
            if (last < end && lacks)
                return dropChunks(file, last).map(done);
            return end < size ? file.truncate(end).map(done) : false;
        });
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
    const auto section = lastSection(file, header, size);
    if (!section || (size - section->start()) % recordSize != 0)
        return size;
    for (qint64 offset = size - recordSize; offset > section->start(); offset -= recordSize) {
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
    const Result<bool> hadZeros = cutZeros(file);
    const Result<qint64> size = hadZeros.and_then([&](bool) { return file.size(); });
    if (!size)
        return failure(size.error());
    // After a power cut, a walk over the thousands of sections of a long test would take seconds.
    const FilePointer known = beginsSection(file, header, *size) ? header : 0;
    const auto last = lastSection(file, known, *size);
    if (!last)
        return hadZeros;
    return mendLastLink(file, *last, *size).and_then([&](bool mended) {
        return mendLastPoint(file, known).map([&](bool cut) { return *hadZeros || mended || cut; });
    });
}

} // namespace engine::base
