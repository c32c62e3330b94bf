#include "fralib/files/config.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/messages.h"

namespace fralib {
namespace {

using platform::IniFile;

constexpr char rootFile[] = "C:\\TrevikFRA.cfg";
constexpr char defaultSystem[] = "FRA_Default";
constexpr QStringView rootSection = u"System", systemSection = u"System_Settings", options = u"Misc_Options";
constexpr int mostMuxChannels = 0xFFFF;

QString systemIniPath(const TSystemSettings &settings)
{
    return settings.SystemPath + "\\System.ini";
}

QString defaultTemplatePath(const TSystemSettings &settings)
{
    return settings.SystemPath + "\\KVEL\\DefaultFRA.QCT";
}

QString unitSection(int FRANum)
{
    return QString::asprintf("FRA%03d", FRANum);
}

Result<void> readRootFile(TSystemSettings &settings)
{
    auto ini = IniFile::load(rootFile);
    if (!ini)
        return failure(ini.error());
    QString name = ini->readString(rootSection, u"SysName", defaultSystem);
    if (platform::isMissing(rootFile))
        name = platform::askText("Enter System ID", "Please enter a valid System ID", name).value_or(name);
    if (!platform::isPlainFileName(name))
        return failure(QString("The System ID \"%1\" can't be the name of a folder.").arg(name));

    const QString path =
        ini->readString(rootSection, u"Path", platform::storedPath(platform::programFolder()));
    settings.TrevikPath = ini->readString(rootSection, u"Path01", path);
    settings.SystemID = platform::findFolders(settings.TrevikPath + "\\System", name).value(0, name);
    ini->writeString(rootSection, u"Path", path);
    ini->writeString(rootSection, u"Path01", settings.TrevikPath);
    ini->writeString(rootSection, u"SysName", name);
    return ini->save(rootFile);
}

UnitSettings readUnit(const IniFile &ini, const QString &section)
{
    UnitSettings unit;
    unit.IPaddress = ini.readString(section, u"IPaddress");
    unit.Port = ini.readInt(section, u"Port", unit.Port);
    unit.MUXChans = std::clamp(ini.readInt(section, u"MUXChans", unit.MUXChans), 0, mostMuxChannels);
    if (ini.readInt(section, u"FRAKind", inHouseKind) != inHouseKind)
        platform::notify({.text = "Only FRA system type is currently supported."});
    return unit;
}

} // namespace

Result<void> GetSysDirs(TSystemSettings &settings)
{
    if (auto read = readRootFile(settings); !read)
        return read;
    settings.setSystemPath(settings.TrevikPath + "\\System\\" + settings.SystemID);
    settings.ProcPath = settings.TrevikPath + "\\FRA";
    for (const QString &folder :
         QStringList{settings.ProcPath, settings.ActivePath + "\\ASCII", settings.ArchivePath + "\\ASCII",
                     settings.SystemPath + "\\KVEL"}) {
        if (auto made = platform::makeFolders(folder); !made)
            return made;
    }
    return copyChartTemplate(settings, defaultTemplatePath(settings));
}

Result<void> readSystemIni(TSystemSettings &settings)
{
    return IniFile::load(systemIniPath(settings)).map([&](const IniFile &ini) {
        settings.CommPort = ini.readInt(systemSection, u"COM_Port_No", 1);
        settings.RndAsDef = ini.readBool(options, u"RANDOM_As_Default_Name", true);
        settings.KeepLastProcName = ini.readBool(options, u"Keep_Last_Proc", false);
        settings.NoDownload = ini.readBool(options, u"No_Download", false);
        settings.MaintenanceMode = ini.readBool(options, u"MaintenanceMode", false);
        settings.KVELPath = ini.readString(options, u"KVELPath", settings.TrevikPath + "\\KVELClient.exe");
        settings.KVELTemplatePath =
            ini.readString(options, u"KVELTemplatePath", defaultTemplatePath(settings));
        settings.FRA.clear();
        do
            settings.FRA.push_back(readUnit(ini, unitSection(settings.NumOfFRA())));
        while (ini.readInt(unitSection(settings.NumOfFRA()), u"MUXChans", -1) >= 0);
    });
}

Result<void> writeSystemIni(const TSystemSettings &settings)
{
    return IniFile::load(systemIniPath(settings)).and_then([&](IniFile ini) {
        ini.writeInt(systemSection, u"COM_Port_No", settings.CommPort);
        ini.writeBool(options, u"RANDOM_As_Default_Name", settings.RndAsDef);
        ini.writeBool(options, u"Keep_Last_Proc", settings.KeepLastProcName);
        for (int number = 0; ini.hasSection(unitSection(number)); ++number)
            ini.removeSection(unitSection(number));
        for (int number = 0; const UnitSettings &unit : settings.FRA) {
            const QString section = unitSection(number++);
            ini.writeString(section, u"IPaddress", unit.IPaddress);
            ini.writeInt(section, u"Port", unit.Port);
            ini.writeInt(section, u"FRAKind", unit.FRAKind);
            ini.writeInt(section, u"MUXChans", unit.MUXChans);
        }
        ini.writeString(options, u"KVELPath", settings.KVELPath);
        ini.writeString(options, u"KVELTemplatePath", settings.KVELTemplatePath);
        return ini.save(systemIniPath(settings));
    });
}

Result<void> copyChartTemplate(const TSystemSettings &settings, const QString &target)
{
    const QString master = settings.TrevikPath + "\\DefaultFRA.QCT";
    if (!platform::fileExists(master) || platform::fileExists(target))
        return {};
    return platform::copyFile(master, target);
}

} // namespace fralib
