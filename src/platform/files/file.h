#pragma once

#include "platform/bytes.h"
#include "platform/result.h"

#include <QByteArray>

#include <optional>

namespace platform {

// An open file without buffer, position or lock: others may read, append to or rename it meanwhile.
// Reads and writes that succeed allocate nothing.
class File
{
public:
    enum class Mode {
        Read,
        Update, // read and write; the file must exist
        UpdateOrCreate,
        Create, // emptied when it exists
    };

    static Result<File> open(const QString &path, Mode mode);

    File() = default;
    File(File &&other) noexcept;
    File &operator=(File &&other) noexcept;
    ~File();

    bool isOpen() const { return m_descriptor >= 0; }
    const QString &path() const { return m_path; }
    void close();

    Result<qint64> size() const;

    // The number of bytes read: fewer than asked for only at the end of the file.
    Result<qint64> readAt(qint64 offset, std::span<char> buffer) const;
    // At most `count` bytes, and never more memory than the file has bytes there.
    Result<QByteArray> readAt(qint64 offset, qint64 count) const;
    // Whatever lies beyond the end of the file reads as zeros.
    template<Record T>
    Result<T> recordAt(qint64 offset) const
    {
        T record{};
        return readAt(offset, writableBytesOf(record)).map([&](qint64) { return record; });
    }

    // All of the bytes or a failure; after a failure some of them may have been written.
    Result<void> writeAt(qint64 offset, QByteArrayView bytes);
    Result<void> truncate(qint64 size);
    Result<void> sync() const;

    // The size, as long as the path still names this very file; nothing once it was renamed, deleted or
    // replaced.
    std::optional<qint64> sizeIfStillAtPath() const;

private:
    int m_descriptor = -1;
    QString m_path;
    QByteArray m_nativePath;
    quint64 m_device = 0;
    quint64 m_inode = 0;
};

// Allows the process as many open files as the system grants it.
void raiseOpenFileLimit();

} // namespace platform
