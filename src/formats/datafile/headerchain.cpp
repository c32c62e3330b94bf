/*
 * Follows links from header to header, and tells where the current header's data begin and end.
 */
#include "formats/datafile/headerchain.h"

namespace formats {

bool HeaderChain::canEnter(qint64 header) const
{
    // Going forward only, the walk can't loop, and a link of 0 ends it.
    if (header <= m_header || header > m_input.size() - m_layout.headerSize)
        return false;
    if (!m_layout.resemblesHeader(m_input, header))
        return false;
    const qint64 dataPtr = pointerAt(header + m_layout.dataPtrAt);
    return dataPtr > header && dataPtr <= m_input.size();
}

void HeaderChain::enter(qint64 header)
{
    m_header = header;
    readPointers();
    m_enteredWhole = isWhole();
}

bool HeaderChain::lookAgain()
{
    const bool resized = m_input.refresh();
    const std::optional<qint64> known = m_next;
    readPointers();
    return resized || (m_next && !known);
}

qint64 HeaderChain::pointerAt(qint64 offset) const
{
    return m_layout.pointerSize == sizeof(qint64) ? m_input.record<qint64>(offset)
                                                  : m_input.record<qint32>(offset);
}

void HeaderChain::readPointers()
{
    const qint64 dataPtr = pointerAt(m_header + m_layout.dataPtrAt);
    // An unusable pointer gives a start past any file size, so isWhole() is false.
    m_dataStart = dataPtr > m_header ? dataPtr : std::numeric_limits<qint64>::max();
    m_link = pointerAt(m_header + m_layout.nextHeaderAt);
    // A link into the header's own sections, before its data, is refused once the header is whole;
    // until then m_dataStart can't rule it out.
    const bool skipsOwnSections = m_link >= m_dataStart || !isWhole();
    m_next = skipsOwnSections && canEnter(m_link) ? std::optional(m_link) : std::nullopt;
}

} // namespace formats
