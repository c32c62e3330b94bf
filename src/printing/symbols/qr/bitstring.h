#pragma once

#include <QByteArray>

namespace printing {

// Bits, packed from the highest of each byte on.
class TBitString
{
public:
    void addBits(int value, int count)
    {
        while (count-- > 0) {
            if (m_length % 8 == 0)
                m_bytes.append('\0');
            m_bytes.back() = char(m_bytes.back() | (value >> count & 1) << (7 - m_length++ % 8));
        }
    }

    qsizetype getLength() const { return m_length; }
    const QByteArray &bytes() const { return m_bytes; } // the last one filled up with zeros

private:
    QByteArray m_bytes;
    qsizetype m_length = 0;
};

} // namespace printing
