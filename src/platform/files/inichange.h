#pragma once

#include "platform/files/inifile.h"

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

// Takes the stored value, or else keeps the present one, and writes it back, so that the file shows every
// key.
template<typename T>
void settle(IniFile &ini, QStringView section, QStringView key, T &value)
{
    if constexpr (std::is_same_v<T, QString>) {
        value = ini.readString(section, key, value);
        ini.writeString(section, key, value);
    } else if constexpr (std::is_same_v<T, bool>) {
        value = ini.readBool(section, key, value);
        ini.writeBool(section, key, value);
    } else if constexpr (std::is_floating_point_v<T>) {
        value = T(ini.readFloat(section, key, value));
        ini.writeFloat(section, key, value);
    } else {
        value = T(ini.readInt(section, key, value));
        ini.writeInt(section, key, value);
    }
}

} // namespace platform
