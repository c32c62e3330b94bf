#include "engine/remote/server/settings.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/remote/events.h"
#include "platform/files/inichange.h"

namespace engine::remote {
namespace {

using platform::IniFile, platform::settle;

constexpr QStringView section = u"Misc_Options";

// A file that can't be read leaves the defaults.
void update(const std::function<void(IniFile &)> &change)
{
    const QString path = base::systemFile(u"System.ini");
    base::guarded(Place::StartTvkNet, [&] { return platform::changeIni(path, change); });
}

} // namespace

Ports ReadPortSettings()
{
    constexpr QStringView formerKey = u"TvkNet_Port", udpKey = u"TvkNet_UDP_Port",
                          tcpKey = u"TvkNet_TCP_Port", jsonKey = u"TvkNet_JSON_Port";
    constexpr int tcpDistance = 10;
    Ports ports;
    update([&](IniFile &ini) {
        if (ini.hasKey(section, formerKey))
            ini.writeInt(section, udpKey, ini.readInt(section, formerKey, ports.udp));
        ini.removeKey(section, formerKey);
        settle(ini, section, udpKey, ports.udp);
        settle(ini, section, tcpKey, ports.tcp);
        if (ports.tcp == ports.udp)
            ini.writeInt(section, tcpKey, ports.tcp += tcpDistance);
        settle(ini, section, jsonKey, ports.json);
    });
    return ports;
}

int readWatchdogSeconds()
{
    int seconds = 0;
    update([&](IniFile &ini) { settle(ini, section, u"TvkNetDirectModeWD", seconds); });
    return seconds;
}

} // namespace engine::remote
