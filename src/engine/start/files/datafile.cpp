/*
 * Reads a test's data file as a chain of sections, each a header with its records, and amends
 * single fields in place. File pointers count bytes from 1 and offsets from 0, so one is
 * subtracted wherever a pointer becomes an offset. Headers are reached through `sectionAt`, which
 * checks them, and the record searches work within the bounds that a section gives. `m_current` is
 * a shortcut towards the end of the chain, with a walk from the first header as the fallback.
 */
#include "engine/start/files/datafile.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "formats/datafile/lastflow.h"
#include "platform/bytes.h"
#include "records/position.h"

namespace engine::start {

using namespace records;

Result<DataFile> DataFile::open(const QString &path, Mode mode, FilePointer current)
{
    return platform::File::open(path, mode).map([&](platform::File file) {
        DataFile opened;
        opened.m_file = std::move(file);
        opened.m_current = current;
        return opened;
    });
}

Result<DataFile> DataFile::ofChannel(int channel, Mode mode)
{
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    const QString path = base::findActiveDataFile(channel);
    if (path.isEmpty())
        return failure(QString("Channel %1 has no active data file.").arg(base::shownNumber(channel)));
    return open(path, mode, base::shared().positions[channel].HdrPtr);
}

tl::unexpected<QString> DataFile::damaged(qint64 offset) const
{
    return failure(QString("The data file \"%1\" is damaged at byte %2.").arg(m_file.path()).arg(offset));
}

Result<FileSection> DataFile::sectionAt(FilePointer place) const
{
    // A channel position that is still 0 can be passed on as it is.
    place = std::max(place, firstHeader);
    return read(place, sizeof(HeaderType)).and_then([&](const QByteArray &bytes) -> Result<FileSection> {
        const auto header = platform::valueAt<HeaderType>(bytes);
        // A header of N bytes at pointer 1 can have its data at pointer N + 1 at the earliest;
        // less would put records inside the header. The fixed `datalen` is what lets the searches
        // step by `recordSize`.
        if (header.datalen != recordSize || header.dataPtr < qint64(place) + bytes.size())
            return damaged(place - 1);
        return FileSection{place, header};
    });
}

Result<FileSection> DataFile::currentSection() const
{
    return sectionAt(m_current);
}

Result<std::vector<FileSection>> DataFile::sectionsFrom(FilePointer place) const
{
    std::vector<FileSection> chain;
    do {
        const Result<FileSection> section = sectionAt(place);
        if (!section)
            return failure(section.error());
        chain.push_back(*section);
        // The next header must lie behind the start of this section's data, so each step moves
        // forward in the file. A 0 or a pointer backwards ends the chain, and damaged links can't
        // make it circle.
        place = section->header.NextHdr;
    } while (place > chain.back().header.dataPtr);
    return chain;
}

Result<std::vector<FileSection>> DataFile::sections() const
{
    return sectionsFrom(firstHeader);
}

Result<FileSection> DataFile::lastSection() const
{
    // A test that calls a subroutine in every cycle has thousands of sections before its current one.
    Result<std::vector<FileSection>> chain = sectionsFrom(m_current);
    // If the current position leads to a bad header, the slower walk from the first one still gets
    // its chance.
    if (!chain)
        chain = sections();
    return chain.map([](const std::vector<FileSection> &all) { return all.back(); });
}

Result<qint64> DataFile::endOf(const FileSection &section) const
{
    const HeaderType &header = section.header;
    // A next header at pointer 1001 means that this section ends at offset 1000. The last section
    // reaches to the end of the file.
    return header.NextHdr > header.dataPtr ? Result<qint64>(header.NextHdr - 1) : m_file.size();
}

Result<QByteArray> DataFile::read(FilePointer pointer, qint64 size) const
{
    if (pointer < 1 || size < 0)
        return damaged(pointer);
    Result<QByteArray> bytes = m_file.readAt(pointer - 1, size);
    // Near the end of the file fewer bytes may come back. That counts as damage, so callers can
    // decode the result without checking its size.
    if (bytes && bytes->size() != size)
        return damaged(pointer - 1);
    return bytes;
}

Result<PlacedRecord> DataFile::lastRecord() const
{
    return lastSection().and_then([&](const FileSection &section) {
        return m_file.size().and_then(
            [&](qint64 size) { return lastRecordBetween(section.firstRecord(), size); });
    });
}

Result<PlacedRecord> DataFile::lastRecordBetween(qint64 first, qint64 end) const
{
    // Counted from the first: a torn record may lie at the end.
    for (qint64 index = (end - first) / recordSize - 1; index >= 0; --index) {
        // If records took 100 bytes, a range from 300 to 1250 would give index 8 first, thus
        // offset 1100, and the 50 torn bytes behind 1200 would be left out.
        const qint64 offset = first + index * recordSize;
        const Result<dtType> record = m_file.recordAt<dtType>(offset);
        if (!record)
            return failure(record.error());
        if (!(record->chInfo.RF1 & extensionChunkBit))
            return PlacedRecord{offset, *record};
    }
    // An empty range, where the index starts at -1, ends here, and so does one that holds nothing
    // but chunks.
    return damaged(first);
}

Result<chInfoType> DataFile::statusAtCall(const FileSection &called) const
{
    // The range ends right behind the status that `CallDataPt` points to. The remainder only
    // aligns its start: with records of 100 bytes and an end of 1250 it starts at 50, so the last
    // slot is 1150 to 1250. If a chunk lies there, the search goes back to its record.
    const qint64 end = qint64(called.header.CallDataPt) - 1 + qint64(sizeof(chInfoType));
    return lastRecordBetween(end % recordSize, end).map([](const PlacedRecord &placed) {
        return placed.record.chInfo;
    });
}

bool DataFile::holdsNoTest() const
{
    return m_file.size()
        .and_then([&](qint64 size) -> Result<bool> {
            // Must come before `sections()`, which fails without a whole header, and a failure
            // would answer false.
            if (size < qint64(sizeof(HeaderType)))
                return true;
            return sections().map([&](const std::vector<FileSection> &all) {
                return all.size() == 1 && size <= all.front().firstRecord() + recordSize;
            });
        })
        .value_or(false);
}

bool DataFile::hasRecordOfProcedure() const
{
    return lastSection()
        .and_then([&](const FileSection &section) {
            // Chunks behind the first status don't count, since the last record then is still the
            // first one.
            return lastRecord().map(
                [&](const PlacedRecord &last) { return last.offset > section.firstRecord(); });
        })
        .value_or(false);
}

Result<records::Mode> DataFile::lastFlow() const
{
    const Result<qint64> size = m_file.size();
    const Result<FileSection> last = lastSection();
    if (!size || !last)
        return failure(size ? last.error() : size.error());
    const records::Mode found = formats::lastFlowBefore(m_file, {&last->header, 1}, *size);
    // Idle may only mean that the flow lies in an earlier section, so the whole chain is read
    // then, unless the last section is also the first.
    if (found != records::Mode::Idle || last->place == firstHeader)
        return found;
    return sections().map([&](const std::vector<FileSection> &all) {
        std::vector<HeaderType> headers;
        for (const FileSection &section : all)
            headers.push_back(section.header);
        return formats::lastFlowBefore(m_file, headers, *size);
    });
}

Result<void> DataFile::writeStatus(const PlacedRecord &placed)
{
    // Writes the status alone; changes to other fields of `placed.record` don't reach the file.
    return m_file.writeAt(placed.offset + offsetof(dtType, chInfo), platform::bytesOf(placed.record.chInfo));
}

Result<void> DataFile::setNextHeader(FilePointer place, FilePointer next)
{
    return m_file.writeAt(place - 1 + offsetof(HeaderType, NextHdr), platform::bytesOf(next));
}

} // namespace engine::start
