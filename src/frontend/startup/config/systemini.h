#pragma once

#include "platform/files/inifile.h"

#include <functional>

namespace frontend {

// Fills settings() from System.ini, Debug.ini and Orventa01.ini, and leaves System.ini complete and
// normalised. A failure is the sentence with which the program ends.
Result<void> LoadSystemSettings();

// As it is on the disk now.
Result<platform::IniFile> loadSystemIni();
// Keeps all that `change` leaves alone. A file that stays the same is not written.
Result<void> changeSystemIni(const std::function<void(platform::IniFile &)> &change);

// At most 99 characters, trimmed.
QString GetIniString(const platform::IniFile &ini, QStringView section, QStringView key,
                     const QString &fallback = {});

} // namespace frontend
