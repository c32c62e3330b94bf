/*
 * Reads a data file through one window, which moves on demand, and notices whether the file has
 * only grown. refresh() takes the new size and empties the window, so later reads see new content;
 * markEnd() keeps the last bytes for hasOnlyGrown() to compare.
 */
#include "formats/datafile/input.h"

namespace formats {

namespace {

// After a jump little is read ahead: whoever walks a chain of headers jumps again soon.
constexpr qint64 readAheadAfterJump = 16 * 1024;

} // namespace

DataInput::DataInput(platform::File file) : m_file(std::move(file)), m_window(windowSize)
{
    refresh();
}

bool DataInput::refresh()
{
    m_start = m_end = 0;
    const Result<qint64> size = m_file.size();
    if (!size) {
        m_error = size.error();
        return false;
    }
    // This stays set once the file has shrunk, even if it grows again.
    m_hasShrunk |= *size < m_size;
    return std::exchange(m_size, *size) != *size;
}

void DataInput::markEnd(qint64 count)
{
    m_markStart = std::max<qint64>(m_size - count, 0);
    m_marked = bytes(m_markStart, count);
}

bool DataInput::hasOnlyGrown() const
{
    // The mark is read from the file itself, as the window could still hold old bytes.
    return !m_hasShrunk && m_file.sizeIfStillAtPath().value_or(-1) >= m_size
           && m_file.readAt(m_markStart, m_marked.size()) == m_marked;
}

QByteArray DataInput::bytes(qint64 offset, qint64 count)
{
    if (count <= windowSize)
        return view(offset, count).toByteArray();
    if (offset < 0 || offset >= m_size)
        return {};
    QByteArray found(std::min(count, m_size - offset), Qt::Uninitialized);
    found.truncate(fetch(offset, {found.data(), size_t(found.size())}));
    return found;
}

QByteArrayView DataInput::moveWindow(qint64 offset, qint64 count)
{
    if (offset < 0 || offset >= m_size || count <= 0)
        return {};
    const qint64 available = std::min(windowSize, m_size - offset);
    count = std::min(count, available);
    if (offset < m_start || offset + count > m_end) {
        const bool readsOn = offset > m_start && offset <= m_end;
        // Reading on fills the window; a jump reads 16 KiB, or `count` if that is more. The limits
        // of the clamp are in order because `count` was cut to `available` above.
        const qint64 wanted = readsOn ? available : std::clamp(readAheadAfterJump, count, available);
        m_start = offset;
        m_end = offset + fetch(offset, {m_window.data(), size_t(wanted)});
    }
    // After a short read the view is shorter than asked, or empty.
    return {m_window.data() + (offset - m_start), std::min(count, m_end - offset)};
}

qint64 DataInput::fetch(qint64 offset, std::span<char> buffer)
{
    const Result<qint64> count = m_file.readAt(offset, buffer);
    if (!count)
        m_error = count.error();
    return count.value_or(0);
}

} // namespace formats
