#include "engine/dialogs/boards/r950auxconfig.h"

#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/devices/r950/events.h"
#include "engine/devices/r950/programming.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"

namespace engine::dialogs {
namespace {

using platform::IniFile;

constexpr QStringView section = u"Hardware_Configuration";
constexpr QStringView countKey = u"R950_Aux_Boards";
constexpr QStringView portKey = u"R950_Aux_Board_Port";
constexpr QStringView addressKey = u"R950_Aux_Board_Address";

QString systemIni()
{
    return base::systemFile(u"System.ini");
}

} // namespace

Result<TR950AuxConfig> TR950AuxConfig::GetConfig()
{
    return IniFile::load(systemIni()).map([](const IniFile &ini) {
        TR950AuxConfig config;
        if (ini.hasKey(section, countKey)) {
            config.BoardCnt = quint8(ini.readInt(section, countKey, 0));
            config.Port = quint16(ini.readInt(section, portKey, config.Port));
            config.FirstAddr = ini.readString(section, addressKey, config.FirstAddr);
        }
        const QString image = base::shared().paths.TrevikPath + u'\\' + devices::r950AuxImage;
        if (config.BoardCnt != 0 && !platform::fileExists(image))
            base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                                  .SysEventID = devices::ProcessorEvent::AuxImageMissing});
        return config;
    });
}

Result<void> TR950AuxConfig::SaveConfig() const
{
    return IniFile::load(systemIni()).and_then([this](IniFile ini) {
        ini.writeInt(section, countKey, BoardCnt);
        ini.writeInt(section, portKey, Port);
        ini.writeString(section, addressKey, FirstAddr);
        return ini.save(systemIni());
    });
}

} // namespace engine::dialogs
