#pragma once

#include <QString>

namespace editor {

// What the text of a report that acts begins with.
inline QString momentPrefix(bool atEnd)
{
    return atEnd ? "atEnd: " : "atStart: ";
}

} // namespace editor
