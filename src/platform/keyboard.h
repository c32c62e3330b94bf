#pragma once

#include <QChar>

namespace platform {

// What a keyboard of the United States writes with the key at a place, by the number that the window system
// gives it; null for all others.
QChar usLetterAt(quint32 place, bool isShifted);

} // namespace platform
