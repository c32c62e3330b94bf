#include "engine/remote/server/settings.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/remote/events.h"
#include "platform/inichange.h"

namespace engine::remote {
namespace {

using platform::IniFile;

constexpr QStringView section = u"Misc_Options";

// A file that can't be read leaves the defaults.
void update(const std::function<void(IniFile &)> &change)
{
    const QString path = base::systemFile(u"System.ini");
    base::guarded(Place::StartTvkNet, [&] { return platform::changeIni(path, change); });
}

int kept(IniFile &ini, QStringView key, int value)
{
    ini.writeInt(section, key, value);
    return value;
}

} // namespace

Ports ReadPortSettings()
{
    constexpr QStringView formerKey = u"TvkNet_Port", udpKey = u"TvkNet_UDP_Port",
                          tcpKey = u"TvkNet_TCP_Port", jsonKey = u"TvkNet_JSON_Port";
    constexpr int tcpDistance = 10;
    Ports ports;
    update([&](IniFile &ini) {
        ports.udp =
            kept(ini, udpKey,
                 ini.readInt(section, ini.hasKey(section, formerKey) ? formerKey : udpKey, ports.udp));
        ini.removeKey(section, formerKey);
        const qint64 tcp = ini.readInt(section, tcpKey, ports.tcp);
        ports.tcp = kept(ini, tcpKey, int(tcp == ports.udp ? tcp + tcpDistance : tcp));
        ports.json = kept(ini, jsonKey, ini.readInt(section, jsonKey, ports.json));
    });
    return ports;
}

int readWatchdogSeconds()
{
    constexpr QStringView key = u"TvkNetDirectModeWD";
    int seconds = 0;
    update([&](IniFile &ini) { seconds = kept(ini, key, ini.readInt(section, key, 0)); });
    return seconds;
}

} // namespace engine::remote
