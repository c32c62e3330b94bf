/*
 * Translates between stored paths with drive letters or network names and paths of this machine,
 * and takes paths apart. Drives and network shares lie below the home folder, which is settled on
 * first use and shared by all threads under a lock. nativePath() anchors a path at its root,
 * resolves dots as text, and then looks for the spelling on the disk where letter case differs.
 * storedPath() goes the other way. The functions for names and extensions work on the text alone
 * and accept both separators.
 */
#include "platform/files/paths.h"

#include "platform/posix.h"

#include <QDir>
#include <QStandardPaths>

#include <unistd.h>

namespace platform {
namespace {

// The folder is empty until homeFolder() is first asked. Access it only with the mutex held.
struct Home {
    std::mutex mutex;
    QString folder;
};

// Never destroyed: libraries still write files while they are unloaded at exit.
Home &home()
{
    static auto *instance = new Home;
    return *instance;
}

QString absolute(const QString &folder)
{
    return QDir::cleanPath(QDir(folder).absolutePath());
}

QString configuredHome()
{
    // Made absolute at once, so that a later change of the current folder doesn't move the home.
    if (const QString setting = qEnvironmentVariable("TREVIK_HOME"); !setting.isEmpty())
        return absolute(setting);
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trevik";
}

bool hasDrive(QStringView path)
{
    return path.size() >= 2 && path[1] == u':' && path[0].toLower() >= u'a' && path[0].toLower() <= u'z';
}

bool exists(const QString &native)
{
    return ::access(native.toUtf8().constData(), F_OK) == 0;
}

struct Anchored {
    QString root; // without a separator at its end
    QString rest;
    bool isDrive = false;
};

// Two backslashes must be tested before one, or a network path would land on drive C. "D:\Data"
// gives the root ".../drives/d" and the rest "\Data"; a relative path is completed with the
// current folder.
Anchored anchor(const QString &path)
{
    if (hasDrive(path))
        return {homeFolder() + "/drives/" + path[0].toLower(), path.sliced(2), true};
    if (path.startsWith(u"\\\\"))
        return {homeFolder() + "/network", path};
    if (path.startsWith(u'\\'))
        return {homeFolder() + "/drives/c", path, true};
    return {{}, path.startsWith(u'/') ? path : QDir::currentPath() + u'/' + path};
}

// A ".." with nothing left to remove is dropped, so no path climbs above its root: "\a\..\..\b"
// gives just "b".
QStringList componentsOf(QString path)
{
    QStringList components;
    for (const QString &name : path.replace(u'\\', u'/').split(u'/', Qt::SkipEmptyParts)) {
        if (name != u"." && name != u"..")
            components << name;
        else if (name == u".." && !components.isEmpty())
            components.removeLast();
    }
    return components;
}

// Of several names that differ only in letter case: the exact one, or else always the same one.
QString spellingIn(const QString &folder, const QString &name)
{
    if (exists(folder + u'/' + name))
        return name;
    QString found;
    posix::forEachEntry(folder.toUtf8() + '/', [&](const char *entry) {
        const QString candidate = QString::fromUtf8(entry);
        if (candidate.compare(name, Qt::CaseInsensitive) == 0 && (found.isEmpty() || candidate < found))
            found = candidate;
    });
    // A name without any match is returned as given, so that a new file can be created under it.
    return found.isEmpty() ? name : found;
}

// As the disk spells the folders that were named otherwise: most files lie in one of a few.
struct FolderSpellings {
    std::mutex mutex;
    QHash<QString, QString> found;
};

FolderSpellings &folderSpellings()
{
    static auto *instance = new FolderSpellings;
    return *instance;
}

// Gives the folder as named if it exists, else a remembered spelling that still exists, else
// searches the disk level by level. The lock is never held while the disk is asked, so two threads
// may search for the same folder; both then store their result.
QString spelledFolder(const QString &root, const QStringList &names)
{
    constexpr qsizetype maxKnown = 1000;
    const QString named = names.isEmpty() ? root : root + u'/' + names.join(u'/');
    if (exists(named))
        return named;
    FolderSpellings &known = folderSpellings();
    QString found;
    {
        const std::lock_guard lock(known.mutex);
        found = known.found.value(named);
    }
    if (!found.isEmpty() && exists(found)) // unlocked, since a network folder may not answer
        return found;
    found = root;
    for (const QString &name : names)
        found += u'/' + spellingIn(found, name);
    const std::lock_guard lock(known.mutex);
    // The store is emptied as a whole when full; the entries are only found again.
    if (known.found.size() >= maxKnown)
        known.found.clear();
    known.found.insert(named, found);
    return found;
}

// Gives the index after the last separator. In "C:a.txt" the name starts at 2, behind the drive.
qsizetype startOfName(const QString &path)
{
    const qsizetype separator = std::max(path.lastIndexOf(u'\\'), path.lastIndexOf(u'/'));
    return separator < 0 && hasDrive(path) ? 2 : separator + 1;
}

} // namespace

QString homeFolder()
{
    const std::lock_guard lock(home().mutex);
    if (home().folder.isEmpty())
        home().folder = configuredHome();
    return home().folder;
}

// An empty folder drops the present one, and the next homeFolder() works it out from the settings
// again.
void setHomeFolder(const QString &nativeFolder)
{
    const std::lock_guard lock(home().mutex);
    home().folder = nativeFolder.isEmpty() ? QString() : absolute(nativeFolder);
}

QString programFolder()
{
    static const QString folder = folderOf(QFile::symLinkTarget("/proc/self/exe"));
    return folder;
}

QString nativePath(const QString &path)
{
    // The system calls stop at a zero, so what follows one must not disguise a "..".
    const QString text = path.left(path.indexOf(QChar(0)));
    if (text.isEmpty())
        return {};
    const auto [root, rest, isDrive] = anchor(text);
    const QStringList components = componentsOf(rest);
    const QString spelled =
        components.isEmpty() && !root.isEmpty() ? root : root + u'/' + components.join(u'/');
    // The exact spelling costs one look at the disk; only a path that isn't found that way needs
    // the search below.
    if (exists(spelled))
        return spelled;

    // A drive's folder is created on first use. A missing network folder is not.
    if (isDrive && !exists(root))
        posix::makeFolders(root.toUtf8());
    if (components.isEmpty())
        return root;
    const QString folder = spelledFolder(root, components.first(components.size() - 1));
    return folder + u'/' + spellingIn(folder, components.last());
}

QString storedPath(const QString &native)
{
    const QString path = QDir::cleanPath(native);
    const QString drives = homeFolder() + "/drives/";
    const QString network = homeFolder() + "/network/";
    if (path.startsWith(network))
        return "\\\\" + path.sliced(network.size()).replace(u'/', u'\\');
    // Only a one-letter folder below "drives" is a drive; other paths come back unchanged.
    // ".../drives/c/Data/a.txt" becomes "C:\Data\a.txt".
    if (!path.startsWith(drives) || path.sliced(drives.size()).section(u'/', 0, 0).size() != 1)
        return native;
    return path[drives.size()].toUpper() + QString(":\\") + path.mid(drives.size() + 2).replace(u'/', u'\\');
}

QString fileNameOf(const QString &path)
{
    return path.sliced(startOfName(path));
}

QString baseNameOf(const QString &path)
{
    return fileNameOf(path).chopped(extensionOf(path).size());
}

// The dot must lie in the name itself, so "v1.2/readme" has no extension. "a.tar.gz" gives ".gz",
// and ".profile" is all extension, which leaves baseNameOf() empty.
QString extensionOf(const QString &path)
{
    const qsizetype dot = path.lastIndexOf(u'.');
    return dot >= startOfName(path) ? path.sliced(dot) : QString();
}

// The separator is dropped except at a root: "C:\Data\a.txt" gives "C:\Data", but "C:\a.txt" gives
// "C:\" and "/a" gives "/".
QString folderOf(const QString &path)
{
    const qsizetype start = startOfName(path);
    const qsizetype rootLength = hasDrive(path) ? 3 : 1;
    return path.first(start <= rootLength ? start : start - 1);
}

bool isPlainFileName(QStringView name)
{
    const auto isForbidden = [](QChar c) { return c < u' ' || QStringView(u"\\/:*?\"<>|").contains(c); };
    const auto isFiller = [](QChar c) { return c == u'.' || c == u' '; };
    // Refuses names made of dots and blanks alone, among them "." and "..", and the empty name,
    // for which all_of() is true.
    return std::ranges::none_of(name, isForbidden) && !std::ranges::all_of(name, isFiller);
}

// Counts bytes, not letters: 128 times "ä" makes 256 bytes and is too long.
bool isTooLongFileName(QStringView name)
{
    constexpr qsizetype maxBytes = 255;
    return name.toUtf8().size() > maxBytes;
}

} // namespace platform
