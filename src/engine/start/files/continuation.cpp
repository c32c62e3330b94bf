/*
 * Searches a data file backwards for the last record that passes a test, then either cuts the file
 * behind it or takes stored variables from it. findLast goes through the sections from last to
 * first, and findInSection reads each from its end in blocks. TruncateDataFileAtRecord and
 * WalkDataFileHeaders supply the tests. A record may be followed by extension chunks, which belong
 * to it: the search skips them, extensionOf joins their data, and cutBehind keeps them with their
 * record.
 */
#include "engine/start/files/continuation.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/files/datafile.h"
#include "platform/files/files.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"

namespace engine::start {
namespace {

using namespace records;
using platform::valueAt;

constexpr qint64 recordsPerRead = 2048;
// A chunk takes the place of one record. Its data runs from byte 16 to the end of the record, and
// the length at byte 12 is read from the first chunk of a chain.
constexpr qsizetype chunkLengthOffset = 12;
constexpr qsizetype chunkDataOffset = 16;
constexpr qsizetype chunkDataSize = recordSize - chunkDataOffset;

struct Found {
    FileSection section;
    qint64 offset = 0;
    // The offset just behind the section's last byte, so no read or chunk chain runs into the next
    // section.
    qint64 sectionEnd = 0;
};

// Gets a record that is no chunk and was filled in, with its place; true ends the search.
using Test = std::function<bool(const chInfoType &status, const Found &place)>;

Result<std::optional<Found>> findInSection(const DataFile &file, Found place, const Test &isWanted)
{
    const qint64 first = place.section.firstRecord();
    // No larger than the section needs, and empty when the section ends before its first record.
    std::vector<dtType> block(std::clamp<qint64>((place.sectionEnd - first) / recordSize, 0, recordsPerRead));
    // Blocks are taken from the end: of 5000 records, it reads 2952 to 4999, then 904 to 2951,
    // then 0 to 903. An incomplete record at the end is dropped by the division.
    for (qint64 left = (place.sectionEnd - first) / recordSize; left > 0;) {
        const qint64 count = std::min(left, recordsPerRead);
        left -= count;
        const Result<qint64> read = file.file().readAt(
            first + left * recordSize, std::span(reinterpret_cast<char *>(block.data()), count * recordSize));
        if (!read)
            return failure(read.error());
        // After a short read, just the records that came in whole are looked at.
        for (qint64 index = *read / recordSize - 1; index >= 0; --index) {
            const dtType &record = block[index];
            place.offset = first + (left + index) * recordSize;
            if (record.dt != 0 && !(record.chInfo.RF1 & extensionChunkBit) && isWanted(record.chInfo, place))
                return place;
        }
        // Polling between blocks keeps a long search from holding up the boards.
        link::pollDueBoards();
    }
    return std::nullopt;
}

Result<std::optional<Found>> findLast(const DataFile &file, const Test &isWanted)
{
    const Result<std::vector<FileSection>> sections = file.sections();
    // An error from sections() passes through, so the one check below covers both results.
    const Result<qint64> size = sections.and_then([&](const auto &) { return file.file().size(); });
    if (!size)
        return failure(size.error());
    qint64 end = *size;
    // The last section ends with the file, and each earlier one at the place of its successor
    // minus 1.
    for (auto section = sections->rbegin(); section != sections->rend(); end = section++->place - 1) {
        // Both an error and a hit end the search; an empty result alone moves on to the section
        // before.
        if (auto found = findInSection(file, {.section = *section, .sectionEnd = end}, isWanted);
            !found || *found)
            return found;
    }
    return std::nullopt;
}

// The data of the chunks behind a record, without their heads.
QByteArray extensionOf(const DataFile &file, const Found &point)
{
    QByteArray data;
    // Starts at 1 so that the loop takes the first chunk, which then gives the real length.
    // Without a chunk the data stays shorter than this, and the result is empty.
    qsizetype length = 1;
    for (qint64 at = point.offset + recordSize; data.size() < length && at + recordSize <= point.sectionEnd;
         at += recordSize) {
        const QByteArray chunk = file.file().readAt(at, recordSize).value_or(QByteArray());
        if (!(valueAt<dtType>(chunk).chInfo.RF1 & extensionChunkBit))
            break;
        if (data.isEmpty())
            length = valueAt<u16>(chunk, chunkLengthOffset);
        data += chunk.mid(chunkDataOffset, chunkDataSize);
    }
    // A chain that breaks off early yields nothing instead of part of the data. Otherwise the
    // padding of the last chunk is cut off.
    return data.size() >= length ? data.left(length) : QByteArray();
}

std::optional<QByteArray> lastVariablesIn(const QByteArray &extension)
{
    struct ItemHead {
        u16 kind, length;
    };
    constexpr u16 userVariables = 3;
    std::optional<QByteArray> variables;
    // Each item is a head of 4 bytes followed by its data: with a length of 8 at offset 0, the
    // data is at 4 to 11 and the next head at 12. Of several items with user variables, the last
    // one counts.
    for (qsizetype at = 0; at + qsizetype(sizeof(ItemHead)) <= extension.size();) {
        const auto head = valueAt<ItemHead>(extension, at);
        at += sizeof head;
        if (head.kind == userVariables)
            variables = extension.mid(at, head.length);
        at += head.length;
    }
    return variables;
}

Result<void> cutBehind(DataFile &file, const Found &point)
{
    qint64 end = point.offset + recordSize;
    // Moves the end over the record's own chunks, since cutting right behind the record would lose
    // its extension. A record that can't be read ends the chain.
    while (end + recordSize <= point.sectionEnd
           && (file.file().recordAt<dtType>(end).value_or(dtType{}).chInfo.RF1 & extensionChunkBit))
        end += recordSize;
    // In this order no link ever leads beyond the end of the file.
    return file.setNextHeader(point.section.place, 0).and_then([&] { return file.file().truncate(end); });
}

} // namespace

Result<void> TruncateDataFileAtRecord(const QString &path, qint32 number)
{
    if (!platform::fileExists(path))
        return {};
    Result<DataFile> file = DataFile::open(path, DataFile::Mode::Update);
    const Result<PlacedRecord> last = file.and_then([](DataFile &opened) {
        // An interrupted write is mended first, so that lastRecord sees the file in its final
        // state.
        return base::mendInterruptedWrite(opened.file()).and_then([&](bool) { return opened.lastRecord(); });
    });
    if (!last)
        return failure(last.error());
    // With 100 as the last number, 1 to 99 can cut; 0, 100 or more leave the file alone.
    if (number < 1 || number >= last->record.chInfo.Rec_Number)
        return {};

    // The start record of a later section only repeats the number of the record before it.
    const auto isLastKept = [number](const chInfoType &status, const Found &place) {
        // If a second section starts by repeating number 50 and 50 is asked for, that start record
        // is passed over. Record 50 of the first section is found instead, and the second section
        // goes as a whole.
        return status.Rec_Number <= number
               && (place.offset != place.section.firstRecord() || place.section.place == firstHeader);
    };
    return findLast(*file, isLastKept).and_then([&](const std::optional<Found> &point) {
        return point ? cutBehind(*file, *point) : Result<void>();
    });
}

Result<void> WalkDataFileHeaders(int channel)
{
    if (base::ActiveDataFileMask(channel).isEmpty())
        return {};
    return DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        const auto takeVariables = [&](const chInfoType &status, const Found &place) {
            // A record without stored variables lets the search go on to older ones, so the newest
            // stored set is used.
            const std::optional<QByteArray> stored =
                status.RF1 & hasExtensionBit ? lastVariablesIn(extensionOf(file, place)) : std::nullopt;
            if (stored) {
                VBPositionDataExt &extension = base::shared().positionExts[channel];
                // Limited by both sizes: a shorter set leaves the rest of VarF as it was, and a
                // longer one is cut.
                std::memcpy(extension.VarF, stored->data(),
                            std::min<std::size_t>(stored->size(), sizeof extension.VarF));
                base::shared().positions[channel].Flags |= variablesChangedFlag;
            }
            return stored.has_value();
        };
        // Finding no variables at all counts as success and changes nothing.
        return findLast(file, takeVariables).map([](const std::optional<Found> &) {});
    });
}

} // namespace engine::start
