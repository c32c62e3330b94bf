#pragma once

#include <QString>

namespace frontend {

// Versions, build stamps, the system's mode and the room on its disk.
QString aboutText();

} // namespace frontend
