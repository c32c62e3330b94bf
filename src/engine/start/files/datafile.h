#pragma once

#include "platform/files/file.h"
#include "records/dataheader.h"
#include "records/numbers.h"
#include "records/status.h"
#include "records/vocabulary.h"

#include <vector>

namespace engine::start {

inline constexpr qint64 recordSize = sizeof(records::dtType);
inline constexpr records::FilePointer firstHeader = 1;

struct FileSection {
    records::FilePointer place = firstHeader;
    records::HeaderType header{};

    qint64 firstRecord() const { return qint64(header.dataPtr) - 1; }
};

struct PlacedRecord {
    qint64 offset = 0;
    records::dtType record{};
};

// A test data file as the engine itself reads it back and amends it. Every pointer is checked before use.
class DataFile
{
public:
    using Mode = platform::File::Mode;

    static Result<DataFile> open(const QString &path, Mode mode = Mode::Read,
                                 records::FilePointer current = firstHeader);
    // The writer's handle is closed first. Fails when the channel has no active file.
    static Result<DataFile> ofChannel(int channel, Mode mode = Mode::Read);

    Result<FileSection> sectionAt(records::FilePointer place) const; // 0 is the first too
    Result<FileSection> currentSection() const;                      // at the channel's HdrPtr
    Result<FileSection> lastSection() const;
    Result<std::vector<FileSection>> sections() const;

    // The offset behind its records.
    Result<qint64> endOf(const FileSection &section) const;

    // All of `size` bytes.
    Result<QByteArray> read(records::FilePointer pointer, qint64 size) const;

    // The last record that is no extension chunk.
    Result<PlacedRecord> lastRecord() const;
    // The last such record among those from `first` up to `end`, both offsets.
    Result<PlacedRecord> lastRecordBetween(qint64 first, qint64 end) const;

    // The status of the caller, from where the procedure of this section was called.
    Result<records::chInfoType> statusAtCall(const FileSection &called) const;

    // A load that was broken off leaves such a file, or an empty one, and its test has not begun.
    bool holdsNoTest() const;
    // A section begins with the status that its procedure starts with. False when it holds nothing else.
    bool hasRecordOfProcedure() const;

    // The mode of the last charge or discharge; Idle without one. See records::countedMode.
    Result<records::Mode> lastFlow() const;

    Result<void> writeStatus(const PlacedRecord &placed);
    Result<void> setNextHeader(records::FilePointer place, records::FilePointer next);

    platform::File &file() { return m_file; }
    const platform::File &file() const { return m_file; }

private:
    Result<std::vector<FileSection>> sectionsFrom(records::FilePointer place) const;
    tl::unexpected<QString> damaged(qint64 offset) const;

    platform::File m_file;
    records::FilePointer m_current = firstHeader;
};

} // namespace engine::start
