#pragma once

#include "formats/datafile/input.h"

#include <optional>

namespace formats {

// The headers of an NG or indexed file, one for each start of the test. The chain is followed forward only,
// and only into a header that is in the file with all its sections.
class HeaderChain
{
public:
    struct Layout {
        qint64 headerSize, pointerSize;
        qint64 nextHeaderAt, dataPtrAt; // offsets in the header
        // Stray bytes at the end of a damaged link may pass for a data pointer.
        bool (*resemblesHeader)(DataInput &input, qint64 position);
    };

    HeaderChain(DataInput &input, Layout layout) : m_input(input), m_layout(layout) {}

    bool canEnter(qint64 header) const;
    void enter(qint64 header);
    // At the end of what was there: true when the file has changed in size or gained a header since.
    bool lookAgain();
    // The first header was entered before its sections were all written, and now they are.
    bool firstHeaderCompleted() const { return !m_enteredWhole && m_header == 0 && isWhole(); }

    std::optional<qint64> next() const { return m_next; }
    qint64 link() const { return m_link; } // as stored, whether it can be followed or not
    // The data of the current header. When it doesn't tell where they start, they start past their end.
    qint64 dataStart() const { return m_dataStart; }
    qint64 dataEnd() const { return m_next.value_or(m_input.size()); }

private:
    qint64 pointerAt(qint64 offset) const;
    bool isWhole() const { return m_dataStart <= m_input.size(); }
    void readPointers();

    DataInput &m_input;
    const Layout m_layout;
    qint64 m_header = 0, m_dataStart = 0, m_link = 0;
    std::optional<qint64> m_next;
    bool m_enteredWhole = false;
};

} // namespace formats
