#pragma once

#include "platform/files/file.h"
#include "records/forward.h"
#include "records/numbers.h"

#include <vector>

// The records behind the headers of a test data file.
namespace engine::base {

// What travels with a data point in extension chunks; nothing when either member is 0 or empty.
struct DataExtension {
    quint16 DataType = 0;
    QByteArrayView ExtBlock; // at most 65,535 bytes
};

// Its buffer keeps its size, so that a data point allocates nothing.
class RecordAssembler
{
public:
    // Lays out the points for the file, with the extension's chunks behind the first. Valid until the next
    // call.
    QByteArrayView assemble(std::span<const records::dtType> points, const DataExtension &extension);

private:
    void add(const auto &record);

    std::vector<char> m_bytes;
};

// Writes at `offset`, in place of whatever the file of `size` bytes holds from there on. After a failure the
// file is as it was.
Result<void> writeRecords(platform::File &file, QByteArrayView records, qint64 offset, qint64 size);

// Where the last data point of the file begins; `size` when its last section has none beyond the start
// record. `header` is any header of the file's chain.
qint64 lastDataPointOffset(const platform::File &file, qint64 size, records::FilePointer header);

// Cuts off what an interrupted write left at the end of the file: zeros, part of a record, some of a point's
// chunks, part of a section, or a whole one that no header links to yet. Returns whether there was any.
// `header` may be that of any section, or a guess.
Result<bool> mendInterruptedWrite(platform::File &file, records::FilePointer header = 0);

} // namespace engine::base
