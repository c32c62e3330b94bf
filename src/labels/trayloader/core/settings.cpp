#include "labels/trayloader/core/settings.h"

#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"

#include <QLoggingCategory>

namespace trayloader {
namespace {

Q_LOGGING_CATEGORY(lcTrayLoader, "trevik.trayloader")

constexpr char userKey[] = "KVEL_Server";
constexpr QStringView section = u"Server";

QString regimeFolder()
{
    QString root = "C:\\Trevik";
    if (const auto config = formats::readIncompleteRootConfig())
        root = config->rootFolder;
    return root + "\\Procedur\\RegimeFiles";
}

} // namespace

SystemSettings GetIni()
{
    SystemSettings settings;
    if (const auto ini = platform::IniFile::load(platform::userStorePath(userKey))) {
        settings.ServerPath = ini->readString(section, u"Path");
        settings.UseCarrier = ini->readBool(section, u"UseCarrier", settings.UseCarrier);
        settings.TrayLayout = ini->readInt(section, u"TrayLayout", settings.TrayLayout);
        settings.CarrierLayout = ini->readInt(section, u"CarrierLayout", settings.CarrierLayout);
        settings.TrayLayoutFN = ini->readString(section, u"TrayLayoutFileName");
        settings.RegimeFN = ini->readString(section, u"RegimeFileName");
    } else {
        qCWarning(lcTrayLoader) << ini.error();
    }
    settings.RegimeFolder = regimeFolder();
    if (const auto made = platform::makeFolders(settings.RegimeFolder); !made)
        qCWarning(lcTrayLoader) << made.error();
    return settings;
}

Result<void> SetIni(const SystemSettings &settings)
{
    return platform::changeIni(platform::userStorePath(userKey), [&](platform::IniFile &ini) {
        ini.keepAllLetters();
        ini.writeString(section, u"Path", settings.ServerPath);
        ini.writeBool(section, u"UseCarrier", settings.UseCarrier);
        ini.writeInt(section, u"TrayLayout", settings.TrayLayout);
        ini.writeInt(section, u"CarrierLayout", settings.CarrierLayout);
        ini.writeString(section, u"TrayLayoutFileName", settings.TrayLayoutFN);
        ini.writeString(section, u"RegimeFileName", settings.RegimeFN);
    });
}

Result<void> checkSettings(const SystemSettings &settings)
{
    if (settings.TrayLayout < 0)
        return failure("The tray layout is not set yet.");
    if (settings.TrayLayout == ImportedTrayLayout && !platform::fileExists(settings.TrayLayoutFN))
        return failure("The tray layout file; " + settings.TrayLayoutFN + " does not exist");
    if (settings.ServerPath.isEmpty())
        return failure("The server folder is not set yet.");
    return {};
}

} // namespace trayloader
