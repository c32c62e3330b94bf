#pragma once

#include "platform/file.h"
#include "records/status.h"

#include <vector>

// The records behind the headers of a test data file.
namespace engine::base {

// What travels with a data point in extension chunks; nothing when either member is 0 or empty.
struct DataExtension {
    quint16 DataType = 0;
    QByteArrayView ExtBlock; // at most 65,535 bytes
};

// Puts records into data files. Its buffers keep their size, so that a data point allocates nothing.
class RecordWriter
{
public:
    // Lays out the points for the file, with the extension's chunks behind the first.
    void assemble(std::span<const records::dtType> points, const DataExtension &extension);

    // Writes them at `offset`, in place of whatever the file of `size` bytes holds from there on.
    // After a failure the file is as it was.
    Result<void> write(platform::File &file, qint64 offset, qint64 size);

private:
    void add(const auto &record);

    std::vector<char> m_bytes;
    std::vector<char> m_replaced;
};

// Where the last data point of the file begins; `size` when its last section has none beyond the start
// record. `header` is any header of the file's chain.
qint64 lastDataPointOffset(const platform::File &file, qint64 size, records::FilePointer header);

// Cuts off what an interrupted write left at the end of the file: part of a record, or some of a point's
// chunks. Returns whether there was any.
Result<bool> mendLastPoint(platform::File &file);

} // namespace engine::base
