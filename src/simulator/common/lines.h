#pragma once

#include <QByteArrayList>

namespace simulator {

// Puts the pieces that come on a connection together to lines.
class LineBuffer
{
public:
    // The lines that `bytes` completes, without their line feeds.
    QByteArrayList add(QByteArrayView bytes)
    {
        QByteArrayList lines = m_begun.append(bytes).split('\n');
        m_begun = lines.takeLast();
        return lines;
    }

private:
    QByteArray m_begun;
};

} // namespace simulator
