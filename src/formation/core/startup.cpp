/*
 * Brings an installation to the point where the shell can run, or refuses. prepareShell first
 * makes missing folders and default files, then reads the settings, then the layout that they
 * name, then checks that layout and compares its highest channel with MaxChannels. The order
 * matters, because each step builds on what the one before it has put in place or read. A layout
 * with faults is kept while trays are active; otherwise the default system replaces it and this
 * start ends. The file steps stop at their first error and hand it up, and prepareShell tells of
 * problems through `show`.
 */
#include "formation/core/startup.h"

#include "formation/core/files/trayfiles.h"
#include "formation/core/layoutrules.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"

namespace formation {
namespace {

using Show = std::function<void(const QString &problem)>;

// The default layout refers to its trays by this name, and the name and path of the ".QTD" file
// are built from it, so the three can't drift apart.
constexpr char defaultTray[] = "Tvk128FlatPack";
// With a colour for each band of voltages, from red through green to magenta: a system without any shows
// black on black.
constexpr char defaultSettings[] = "[SystemLayout]\r\nName=Default.QFD\r\n"
                                   "[Safety]\r\nVSHiColor=255\r\nVHiColor=42495\r\nVL1Color=65280\r\n"
                                   "VL2Color=10025880\r\nVLoColor=65535\r\nVSLoColor=16711935\r\n";

// Two trays of 128 cells, for a board of 256 channels.
formats::TSystemLayout defaultLayout()
{
    formats::TSystemLayout layout{.TrayColumns = 2, .TrayRows = 1};
    for (int column = 1; column <= 2; ++column) {
        // Positions and channels count from 1: column 1 starts at channel 1, column 2 at 128 * 1 +
        // 1 = 129 and ends at 256.
        layout.at(column, 1) = {.TrayPosNo = quint16(column),
                                .StartChannel = quint16(128 * (column - 1) + 1),
                                .Channels = 128,
                                .TrayLayoutName = defaultTray};
    }
    return layout;
}

formats::TrayLayout defaultTrayLayout()
{
    // 16 by 8 makes 128 places, as many as the Channels of each tray in the default layout.
    formats::TrayLayout layout{.columns = 16, .rows = 8};
    for (quint16 cell = 1; cell <= 128; ++cell)
        layout.cells.push_back(cell);
    return layout;
}

struct DefaultFile {
    QString name;
    QString target;
    QByteArray shipped;
};

std::vector<DefaultFile> defaultFiles(const TShellSettings &settings)
{
    // The first file's name has to match the Name in defaultSettings, or a new system would look
    // for a layout that isn't there. prepareShell gets here with only TrevikPath and SystemPath
    // filled in, so no target may depend on another setting.
    return {{"Default.QFD", formats::systemLayoutFolder(settings.SystemPath) + "\\Default.QFD",
             formats::encodeSystemLayout(defaultLayout())},
            {QString(defaultTray) + ".QTD", formats::trayLayoutPath(settings.SystemPath, defaultTray),
             formats::encodeTrayLayout(defaultTrayLayout())},
            {"ShellSettings.cfg", settings.settingsFile(), defaultSettings}};
}

Result<void> makeShellFolders(const TShellSettings &settings)
{
    for (const QString &folder :
         {formats::systemLayoutFolder(settings.SystemPath), formats::trayLayoutFolder(settings.SystemPath),
          settings.gradeProfileFolder(), settings.TrevikPath + "\\Regime"}) {
        if (const auto made = platform::makeFolders(folder); !made)
            return made;
    }
    return {};
}

// The installation's own defaults come before those that the program brings.
Result<void> place(const TShellSettings &settings, const DefaultFile &file)
{
    const QString own = settings.TrevikPath + "\\System\\Defaults\\" + file.name;
    return platform::fileExists(own) ? platform::copyFile(own, file.target)
                                     : platform::replaceFile(file.target, file.shipped);
}

Result<void> createMissingFiles(const TShellSettings &settings)
{
    Result<void> created = makeShellFolders(settings);
    for (const DefaultFile &file : defaultFiles(settings)) {
        // After a failure the loop runs on without doing anything, so the caller gets the first
        // error. A file that exists is left as it is, whatever it contains.
        if (created && !platform::fileExists(file.target))
            created = place(settings, file);
    }
    return created;
}

// What stood there stays in a ".BAK".
Result<void> recreateDefaultSystem(const TShellSettings &settings)
{
    Result<void> created = makeShellFolders(settings);
    for (const DefaultFile &file : defaultFiles(settings)) {
        // The copy has to succeed first: if it fails, `created` holds the error and the old file
        // isn't overwritten.
        if (created && platform::fileExists(file.target))
            created = platform::copyFile(file.target, file.target + ".BAK");
        if (created)
            created = place(settings, file);
    }
    return created;
}

// An empty layout when there is none: the operator can still open or make one.
formats::TSystemLayout readLayout(const TShellSettings &settings, const Show &show)
{
    const QString path = formats::systemLayoutPath(settings.SystemPath, settings.SystemLayoutName);
    if (settings.SystemLayoutName.isEmpty() || !platform::fileExists(path)) {
        show("Fatal problem: cannot find system layout");
        return {.SystemLayoutName = settings.SystemLayoutName};
    }
    const auto read = formats::readSystemLayout(settings.SystemPath, path);
    // A file that can be read but isn't complete counts as unread, and none of its trays are taken
    // over.
    if (read && read->complete)
        return read->layout;
    show("Fatal problem: unsuccesfull read of system layout");
    return {.SystemLayoutName = settings.SystemLayoutName};
}

// False when the layout is replaced, and the program has to start anew.
bool keepOrReplace(const formats::TSystemLayout &layout, const TShellSettings &settings, const Show &show)
{
    const int faults = formats::CheckSystemLayout(layout, settings.SystemPath, formats::LayoutCheck::Stored);
    if (faults == 0)
        return true;
    // Trays that run must find their places again, whatever is wrong with a file.
    const bool isKept = hasActiveTrays(settings.SystemPath);
    for (const QString &sentence : layoutFaults(quint8(faults)))
        show(isKept ? sentence : sentence + " Re-creating default system!");
    if (isKept)
        return true;
    if (!recreateDefaultSystem(settings))
        show("Failed re-creating default system");
    // Also after a failed replacement. The settings in memory were read before their own file was
    // replaced, so this run can't go on with them.
    return false;
}

} // namespace

std::optional<ShellStart> prepareShell(const formats::RootConfig &installation, const Show &show)
{
    // Before the settings are read: their file may be one of those that are missing.
    if (!createMissingFiles(
            {.TrevikPath = installation.rootFolder, .SystemPath = installation.systemFolder()}))
        show("Failed creating default system");
    const Result<TShellSettings> settings = GetIni(installation);
    if (!settings) {
        show(settings.error());
        return std::nullopt;
    }
    const formats::TSystemLayout layout = readLayout(*settings, show);
    if (!keepOrReplace(layout, *settings, show))
        return std::nullopt;
    // The default layout reaches channel 256, so with MaxChannels at 128 the start ends here.
    // Equal numbers pass.
    if (const int highest = highestChannel(layout); highest > settings->MaxChannels) {
        show(QString(
                 "The formation is setup for %1 channels but the system only has %2 channels. This is fatal! "
                 "Please edit %3 manually.The system will be halted.")
                 .arg(highest)
                 .arg(settings->MaxChannels)
                 .arg(settings->settingsFile()));
        return std::nullopt;
    }
    return ShellStart{*settings, layout};
}

} // namespace formation
