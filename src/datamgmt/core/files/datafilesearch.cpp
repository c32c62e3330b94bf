/*
 * Searches for a data file that may have left the place its path names. findDataFile tries the
 * saved path, the configured folders and the archive first, then the parent folder and the direct
 * sub-folders, and returns the first hit. currentPath is the narrow variant, which swaps Active
 * for Archive and looks nowhere else.
 */
#include "datamgmt/core/files/datafilesearch.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace datamgmt {
namespace {

// The same test in the Archive folder, which has no sub-folders for the tester's blocks.
QString archivedPath(const QString &path)
{
    static const QString active = "\\Active\\", archive = "\\Archive\\";
    constexpr qsizetype blockFolder = 4;
    const qsizetype start = path.indexOf(active, 0, Qt::CaseInsensitive);
    if (start < 0)
        return path;
    QString rest = path.sliced(start + active.size());
    // The block folder goes only if it has four characters and holds the file directly:
    // D:\Active\0001\a.x becomes D:\Archive\a.x, while D:\Active\sub\0001\a.x keeps both folders.
    if (rest.indexOf(u'\\') == blockFolder && rest.count(u'\\') == 1)
        rest.remove(0, blockFolder + 1);
    return path.first(start) + archive + rest;
}

} // namespace

std::optional<FoundDataFile> findDataFile(const QString &path, const TGeneralSettings &settings)
{
    const QString name = platform::fileNameOf(path), folder = asFolder(platform::folderOf(path));
    if (name.isEmpty())
        return std::nullopt;
    // Chops the separator at the end, since folderOf would otherwise give the folder itself. `of`
    // must not be empty.
    const auto parentOf = [](const QString &of) { return asFolder(platform::folderOf(of.chopped(1))); };
    for (const QString &place :
         {path, settings.DataPath + name, settings.ChartsPath + name, settings.InitPath + name,
          parentOf(settings.DataPath) + "Archive\\" + name, archivedPath(path)}) {
        const auto isPlace = [&](const QString &own) { return place.compare(own, Qt::CaseInsensitive) == 0; };
        if (platform::fileExists(place))
            return FoundDataFile{.path = place,
                                 .isElsewhere = !isPlace(path) && !isPlace(archivedPath(path))};
    }
    // parentOf needs at least one character to chop.
    if (folder.isEmpty())
        return std::nullopt;
    if (const QString above = parentOf(folder) + name; platform::fileExists(above))
        return FoundDataFile{above, true};
    for (const QString &subFolder : platform::findFolders(folder, "*")) {
        if (const QString place = folder + subFolder + u'\\' + name; platform::fileExists(place))
            return FoundDataFile{place, true};
    }
    return std::nullopt;
}

QString currentPath(const QString &path)
{
    const QString archived = archivedPath(path);
    return !platform::fileExists(path) && platform::fileExists(archived) ? archived : path;
}

} // namespace datamgmt
