#pragma once

#include "platform/files/inifile.h"
#include "viewer/core/columns/catalogue.h"

// The keys of a column that the settings file and option files share.
namespace viewer {

inline void readLook(const platform::IniFile &ini, const QString &section, TOptionalDataSettings &column)
{
    column.Heading = ini.readString(section, u"Label", column.Heading);
    column.Units = qint8(ini.readInt(section, u"Units", column.Units));
    column.Format = ini.readString(section, u"Format", column.Format);
    column.Width = ini.readInt(section, u"Width", column.Width);
}

inline void writeNameAndLook(platform::IniFile &ini, const QString &section,
                             const TOptionalDataSettings &column)
{
    ini.writeString(section, u"Name", column.Name);
    ini.writeString(section, u"Label", column.Heading);
    ini.writeInt(section, u"Units", column.Units);
    ini.writeString(section, u"Format", column.Format);
    ini.writeInt(section, u"Width", column.Width);
}

} // namespace viewer
