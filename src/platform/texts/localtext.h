#pragma once

#include <QByteArray>

namespace platform {

// For what people write on this computer, whose editors and scripts save UTF-8 without a byte order mark:
// such a text gets one, or else it would be read as Windows-1252. A text in that code page is hardly ever
// valid UTF-8.
QByteArray markedIfUtf8(const QByteArray &content);

} // namespace platform
