#pragma once

#include "platform/inifile.h"

#include <functional>

namespace platform {

// Reads the file as it is now, and writes it only if `change` has made it another. One that can't be read is
// left alone, and `change` is not called.
inline Result<void> changeIni(const QString &path, const std::function<void(IniFile &)> &change)
{
    return IniFile::load(path).and_then([&](IniFile ini) {
        const QByteArray before = ini.toBytes();
        change(ini);
        return ini.toBytes() == before ? Result<void>() : ini.save(path);
    });
}

} // namespace platform
