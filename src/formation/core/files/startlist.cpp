/*
 * Keeps, per formation file, the list of cells still to be started, as lines of channel, tab and
 * comment. Reading it back checks each channel against the tester's data files and waiting command
 * files, so a list written before the starts still tells what is left.
 */
#include "formation/core/files/startlist.h"

#include "formation/core/files/trayfiles.h"
#include "platform/files/files.h"

namespace formation {
namespace {

QString folderOf(const QString &systemFolder)
{
    return activeFormationFolder(systemFolder) + "\\Starting";
}

} // namespace

Result<void> storeStartList(const QString &systemFolder, const QString &fileName,
                            const std::vector<CellStart> &cells)
{
    QStringList lines;
    for (const CellStart &cell : cells)
        lines << QString::number(cell.channel) + u'\t' + oneLine(cell.comment);
    return platform::makeFolders(folderOf(systemFolder)).and_then([&] {
        return platform::replaceLines(folderOf(systemFolder) + u'\\' + fileName, lines);
    });
}

void removeStartList(const QString &systemFolder, const QString &fileName)
{
    (void)platform::removeFile(folderOf(systemFolder) + u'\\' + fileName);
}

std::vector<CellStart> readStartList(const TShellSettings &settings, const QString &fileName)
{
    std::vector<CellStart> cells;
    // "Run5.Tray.012" gives "Run5"; a name without ".Tray." stays whole.
    const QString testName = fileName.left(fileName.lastIndexOf(".Tray.", -1, Qt::CaseInsensitive));
    const auto lines = platform::readLines(folderOf(settings.SystemPath) + u'\\' + fileName);
    for (const QString &line : lines.value_or(QStringList())) {
        const int channel = line.section(u'\t', 0, 0).toInt();
        // A line that doesn't begin with a number gives 0 and is dropped here.
        if (channel < 1 || channel > settings.MaxChannels)
            continue;
        // Channels count from 1 here and from 0 in the active folder.
        const QStringList data = settings.activeFolder().filesOf(channel - 1);
        // The dot keeps "Run1" from matching the files of "Run10".
        const bool hasStarted = std::ranges::any_of(
            data, [&](const QString &name) { return name.startsWith(testName + u'.', Qt::CaseInsensitive); });
        if (!hasStarted && !isStartWaiting(settings.remoteFolder(), channel))
            cells.push_back({channel, line.section(u'\t', 1)});
    }
    return cells;
}

} // namespace formation
