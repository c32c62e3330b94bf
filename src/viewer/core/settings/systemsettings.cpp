#include "viewer/core/settings/systemsettings.h"

#include "formats/rootconfig.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/inifile.h"

namespace viewer {

using namespace platform;

namespace {

constexpr char legacyRoot[] = "c:\\Trevik", dataRoot[] = "c:\\Trevik Data";

TSystemSettings ngFolders(const QString &profileFolder, const IniFile &profile)
{
    TSystemSettings s;
    s.SystemID = profile.readString(u"Trevik", u"SystemID", "Trevik");
    s.TrevikFolder = programFilesFolder + ('\\' + profile.readString(u"Trevik", u"ProgramFolder", "Trevik"));
    s.SysFolder = profileFolder + '\\' + s.SystemID;
    s.DataFolder = systemDrive + ('\\' + profile.readString(u"Trevik", u"DataFolder", "Trevik Data"));
    const QString data = s.DataFolder + '\\' + s.SystemID;
    s.ActiveFolder = data + "\\Active";
    s.ArchiveFolder = data + "\\Archive";
    s.ProcFolder = data + "\\Procedures";
    s.VDFolder = data + "\\DataScope";
    return s;
}

TSystemSettings legacyFolders(const formats::RootConfig &root)
{
    TSystemSettings s;
    s.SystemID = root.systemName;
    s.TrevikFolder = s.DataFolder = root.rootFolder;
    s.SysFolder = root.systemFolder();
    s.ActiveFolder = s.SysFolder + "\\Active";
    s.ArchiveFolder = s.SysFolder + "\\Archive";
    s.ProcFolder = root.rootFolder + "\\Procedur";
    s.VDFolder = dataRoot + ('\\' + s.SystemID) + "\\DataScope";
    return s;
}

TSystemSettings findFolders()
{
    const QString local = localAppDataFolder;
    if (const QString profile = local + "\\Trevik\\ActiveProfile.ini"; fileExists(profile))
        return ngFolders(local + "\\Trevik", IniFile::load(profile).value_or(IniFile()));
    if (const Result<formats::RootConfig> root = formats::readRootConfig())
        return legacyFolders(*root);
    const QString own = QString(dataRoot) + "\\DataScope";
    for (const QString &client : {local + "\\KVEL", QString("C:\\Program Files (x86)\\KVEL")}) {
        if (folderExists(client))
            return {.VDFolder = own, .ServerFolder = client};
    }
    return {.VDFolder = own, .StandAloneFolder = own};
}

} // namespace

QString TSystemSettings::settingsFolder() const
{
    return !SysFolder.isEmpty() ? SysFolder : !ServerFolder.isEmpty() ? ServerFolder : StandAloneFolder;
}

QString TSystemSettings::OpenDialogFolder() const
{
    const bool onlyData = !folderExists(legacyRoot) && folderExists(dataRoot);
    return !onlyData && folderExists(ActiveFolder) ? ActiveFolder : QString();
}

bool TSystemSettings::isActiveFolder(const QString &folder) const
{
    return !ActiveFolder.isEmpty() && realPath(folder) == realPath(ActiveFolder);
}

TSystemSettings findInstallation()
{
    TSystemSettings system = findFolders();
    std::ignore = makeFolders(system.VDFolder); // whoever needs it tries again, and tells
    const IniFile debug = IniFile::load(system.SysFolder + "\\Debug.ini").value_or(IniFile());
    system.ShowLostRec = debug.readInt(u"General", u"ShowLostRec", 0) == 1;
    system.ShowDevelopment = debug.readInt(u"General", u"ShowDevelopmentTab", 0) == 1;
    return system;
}

} // namespace viewer
