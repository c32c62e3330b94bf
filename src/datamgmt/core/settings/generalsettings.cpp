/*
 * Loads and saves the client's settings in an INI file of the user's store, and finds the file
 * that a start argument names. GetIni fills gaps from the installation that findTester picks, or
 * from a KVEL folder in the local application data if there is none. InitPath and ProcFolder are
 * worked out anew on each load and not saved. The paths are joined by plain concatenation, so
 * folders must pass through asFolder first.
 */
#include "datamgmt/core/settings/generalsettings.h"

#include "formats/config/installation.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"

#include <QDir>
#include <QFileInfo>

namespace datamgmt {
namespace {

constexpr char storeKey[] = "KVEL_Client";
constexpr QStringView options = u"Options", browse = u"Browse";

// This system's tester, unless only the other one is there or runs.
std::optional<formats::Installation> findTester()
{
    using enum formats::Tester;
    auto own = formats::findInstallation(TG);
    // TG wins if both testers run or neither does. NG is asked when it alone runs, or when TG is
    // not found or has no system folder.
    if (own && !own->systemFolder.isEmpty() && (formats::isRunning(TG) || !formats::isRunning(NG)))
        return own;
    return formats::findInstallation(NG);
}

} // namespace

QString asFolder(const QString &path)
{
    // An empty path stays empty, since a lone separator would name the root of the drive.
    return path.isEmpty() || path.endsWith(u'\\') || path.endsWith(u'/') ? path : path + u'\\';
}

TGeneralSettings GetIni()
{
    // A store that can't be loaded counts as an empty one, so GetIni has no failure to report and
    // the defaults apply.
    const auto ini = platform::IniFile::load(platform::userStorePath(storeKey)).value_or(platform::IniFile());
    const auto tester = findTester();
    const QString own = QString(platform::localAppDataFolder) + "\\KVEL";
    const QString data = tester ? tester->activeFolder : own;
    const QString charts = tester ? tester->systemFolder + "\\KVEL" : own;
    TGeneralSettings settings;
    settings.DataPath = asFolder(ini.readString(options, u"DataPath", data));
    settings.ChartsPath = asFolder(ini.readString(options, u"ChartsPath", charts));
    // Reads the current directory at this moment, so a change of directory before the call changes
    // the result.
    settings.InitPath = asFolder(platform::storedPath(QDir::currentPath()));
    settings.ProcFolder = tester ? tester->procedureFolder : own;
    settings.FRAmode = ini.readBool(options, u"FRAmode", false);
    settings.UseTimeStamp = ini.readBool(options, u"UseTimeStamp", false);
    // The field's initial value, 10, is the default here.
    settings.PrintResolution = ini.readInt(options, u"PrintResolution", settings.PrintResolution);
    settings.PrintsLandscape = ini.readString(options, u"PrintOrientation") == u"Landscape";
    settings.BulkSettings = {ini.readString(browse, u"Mask"), ini.readString(browse, u"Template"),
                             ini.readString(browse, u"CurrentFile")};
    return settings;
}

Result<void> SetIni(const TGeneralSettings &settings)
{
    const QString path = platform::userStorePath(storeKey);
    // Loads the file again and changes only the keys below. If loading fails, the error is passed
    // on and nothing is saved, so the existing file isn't replaced by a nearly empty one.
    return platform::IniFile::load(path).and_then([&](platform::IniFile ini) {
        ini.keepAllLetters();
        ini.writeString(options, u"DataPath", settings.DataPath);
        ini.writeString(options, u"ChartsPath", settings.ChartsPath);
        ini.writeBool(options, u"FRAmode", settings.FRAmode);
        ini.writeBool(options, u"UseTimeStamp", settings.UseTimeStamp);
        ini.writeInt(options, u"PrintResolution", settings.PrintResolution);
        ini.writeString(options, u"PrintOrientation", settings.PrintsLandscape ? "Landscape" : "Portrait");
        ini.writeString(browse, u"Mask", settings.BulkSettings.Mask);
        ini.writeString(browse, u"Template", settings.BulkSettings.Template);
        ini.writeString(browse, u"CurrentFile", settings.BulkSettings.CurrentFile);
        return ini.save(path);
    });
}

QString locateArgument(const QString &argument, const TGeneralSettings &settings)
{
    const bool isTemplate = platform::extensionOf(argument).compare(u".QCT", Qt::CaseInsensitive) == 0;
    QStringList folders{settings.DataPath};
    if (isTemplate)
        folders = {settings.ChartsPath};
    else if (const auto tester = findTester())
        folders.prepend(asFolder(tester->activeFolder));
    // A separator further inside doesn't make a full path: 0001\a.x is still tried below the
    // folders, but \a.x and D:a.x are not.
    const bool isFullPath =
        argument.startsWith(u'\\') || argument.startsWith(u'/') || argument.contains(u':');
    if (isFullPath)
        folders.clear();
    for (const QString &folder : folders) {
        if (const QString path = folder + argument; platform::fileExists(path))
            return path;
    }
    // Reached when no folder holds the file, or for a full path. A relative argument is now taken
    // from the current directory, and the result need not exist.
    const QString path = platform::storedPath(QFileInfo(platform::nativePath(argument)).absoluteFilePath());
    // A template found nowhere gets the path it would have in ChartsPath, from its bare name
    // without sub-folders.
    return isTemplate && !isFullPath && !platform::fileExists(path)
               ? settings.ChartsPath + platform::fileNameOf(argument)
               : path;
}

} // namespace datamgmt
