#pragma once

#include "platform/files/file.h"

#include <vector>

namespace formats {

// A data file as its reader sees it: buffered, and as long as it was at the last refresh(). The tester may be
// appending to it. Since a header is linked before it is written, a link that is read after refresh() tells
// of every header below size(): read the link again whenever refresh() finds a new size. Any offset and any
// count may be asked for; bytes that can't be read count as missing.
class DataInput
{
public:
    static constexpr qint64 windowSize = 128 * 1024;

    explicit DataInput(platform::File file);

    const QString &path() const { return m_file.path(); }
    qint64 size() const { return m_size; }
    const QString &error() const { return m_error; } // the last failure of the disk; empty without one

    // Forgets what is buffered and measures the file again; true when its size has changed.
    bool refresh();

    // Remembers the last `count` bytes below size().
    void markEnd(qint64 count);
    // It is still at its path, was never seen to shrink, and holds the remembered bytes.
    bool hasOnlyGrown() const;

    // As many of the `count` bytes as the file has, windowSize at most. Valid until the next call.
    QByteArrayView view(qint64 offset, qint64 count)
    {
        if (offset >= m_start && count >= 0 && count <= m_end - offset)
            return {m_window.data() + (offset - m_start), count};
        return moveWindow(offset, count);
    }

    // As many of the `count` bytes as the file has.
    QByteArray bytes(qint64 offset, qint64 count);

    // All of the record, or false and `record` as it was.
    template<platform::Record T>
    bool read(qint64 offset, T &record)
    {
        const QByteArrayView found = view(offset, sizeof(T));
        if (found.size() != sizeof(T))
            return false;
        std::memcpy(platform::writableBytesOf(record).data(), found.data(), sizeof(T));
        return true;
    }

    // A record of which `stored` bytes are in the file; whatever is missing reads as zeros.
    template<platform::Record T>
    T record(qint64 offset, qint64 stored = sizeof(T))
    {
        return platform::valueAt<T>(view(offset, std::min<qint64>(stored, sizeof(T))));
    }

    // Those of `count` records that lie whole in the file.
    template<platform::Record T>
    std::vector<T> records(qint64 offset, qint64 count)
    {
        const QByteArray found = bytes(offset, std::clamp<qint64>(count, 0, m_size) * qint64(sizeof(T)));
        std::vector<T> list(size_t(found.size()) / sizeof(T));
        std::copy_n(found.data(), list.size() * sizeof(T), reinterpret_cast<char *>(list.data()));
        return list;
    }

private:
    QByteArrayView moveWindow(qint64 offset, qint64 count);
    qint64 fetch(qint64 offset, std::span<char> buffer);

    platform::File m_file;
    std::vector<char> m_window;
    qint64 m_start = 0, m_end = 0; // of the window in the file
    qint64 m_size = 0;
    bool m_hasShrunk = false;
    qint64 m_markStart = 0;
    QByteArray m_marked;
    QString m_error;
};

// Copies as much of `source` as fits to the start of `target`, whose other elements stay.
template<typename Target>
void copyInto(Target &&target, QByteArrayView source)
{
    const auto room = std::as_writable_bytes(std::span(target));
    std::copy_n(source.data(), std::min(room.size(), size_t(source.size())),
                reinterpret_cast<char *>(room.data()));
}

// Calls `apply(type, data)` for each entry of an extension block: a 16-bit type, a 16-bit length, the data.
// An entry that claims more than the block holds gets what is there.
template<typename Apply>
void forEachEntry(QByteArrayView block, Apply apply)
{
    constexpr qsizetype headSize = 4;
    while (block.size() >= headSize) {
        const qsizetype length =
            std::min<qsizetype>(platform::valueAt<quint16>(block, 2), block.size() - headSize);
        apply(platform::valueAt<quint16>(block), block.sliced(headSize, length));
        block = block.sliced(headSize + length);
    }
}

} // namespace formats
