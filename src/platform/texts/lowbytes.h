#pragma once

#include <QByteArray>
#include <QStringView>

namespace platform {

// The low byte of each character, as records keep texts that have no code page.
inline QByteArray lowBytes(QStringView text)
{
    QByteArray bytes;
    for (const QChar character : text)
        bytes += char(character.cell());
    return bytes;
}

} // namespace platform
