#include "viewer/core/settings/systemsettings.h"

#include "formats/config/installation.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/inifile.h"

namespace viewer {

using namespace platform;

namespace {

constexpr char legacyRoot[] = "c:\\Trevik", dataRoot[] = "c:\\Trevik Data";

TSystemSettings foldersOf(const formats::Installation &found)
{
    return {.SystemID = found.systemID,
            .SysFolder = found.systemFolder,
            .ActiveFolder = found.activeFolder,
            .ArchiveFolder = found.archiveFolder,
            .ProcFolder = found.procedureFolder};
}

TSystemSettings findFolders()
{
    if (const auto NG = formats::findInstallation(formats::Tester::NG)) {
        TSystemSettings found = foldersOf(*NG);
        found.VDFolder = NG->userFolder + "\\DataScope";
        return found;
    }
    if (const auto TG = formats::findInstallation(formats::Tester::TG); TG && !TG->systemID.isEmpty()) {
        TSystemSettings found = foldersOf(*TG);
        found.VDFolder = dataRoot + ('\\' + TG->systemID) + "\\DataScope";
        return found;
    }
    const QString own = QString(dataRoot) + "\\DataScope";
    for (const QString &client :
         {QString(localAppDataFolder) + "\\KVEL", QString("C:\\Program Files (x86)\\KVEL")}) {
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
