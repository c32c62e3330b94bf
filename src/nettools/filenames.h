#pragma once

#include "platform/texts/text.h"

namespace nettools {

// The name of a procedure, a regime or an archived test, for a field of so many bytes. Testers expect Western
// names cut there. Of another name the beginning may be that of another file: one that is too long becomes
// "?", which no file is called.
inline QString fileNameThatFits(const QString &name, qsizetype longest)
{
    return platform::fitsAnsi(name) || platform::toAnsi(name).size() <= longest ? name : "?";
}

} // namespace nettools
