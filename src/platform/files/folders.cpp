/*
 * Finds the drives and the user's folder, resolves links in paths, and hands files and folders to
 * the desktop. Paths from callers go through nativePath() before the disk or another program sees
 * them. To show a file, the file manager is first asked over D-Bus to select it; if that fails, or
 * the path is no existing file, xdg-open gets a folder instead.
 */
#include "platform/files/folders.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/posix.h"

#include <QDir>
#include <QProcess>
#include <QScopeGuard>
#include <QUrl>

#include <systemd/sd-bus.h>

namespace platform {
namespace {

// False when the desktop has no file manager that can.
bool selectInFileManager(const QString &file)
{
    constexpr quint64 patienceUs = 2'000'000;
    sd_bus *bus = nullptr;
    const QScopeGuard release([&] { sd_bus_flush_close_unref(bus); });
    if (sd_bus_open_user(&bus) < 0 || sd_bus_set_method_call_timeout(bus, patienceUs) < 0)
        return false;
    const int outcome = sd_bus_call_method(
        bus, "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1", "org.freedesktop.FileManager1",
        "ShowItems", nullptr, nullptr, "ass", 1, QUrl::fromLocalFile(file).toEncoded().constData(), "");
    return outcome >= 0 || outcome == -ETIMEDOUT; // one that is still starting has got the request
}

// False when the desktop has nothing that can: then its opener ends at once.
bool openWithDesktop(const QString &path)
{
    constexpr int patienceMs = 1000;
    auto *opener = new QProcess; // it may go on until the window is closed
    // A failed start ends in NotRunning too, so the object is also freed then. deleteLater() waits
    // for the event loop, which leaves the results readable below.
    QObject::connect(opener, &QProcess::stateChanged, opener, [opener](QProcess::ProcessState state) {
        if (state == QProcess::NotRunning)
            opener->deleteLater();
    });
    opener->setProcessChannelMode(QProcess::ForwardedChannels);
    opener->start("xdg-open", {path});
    const bool hasEnded = opener->waitForFinished(patienceMs);
    // An opener still running after 1000 ms counts as success, as does exit code 0 within that
    // time; exit code 3 gives false.
    return opener->error() != QProcess::FailedToStart && !(hasEnded && opener->exitCode() != 0);
}

} // namespace

QStringList driveFolders()
{
    const QString drives = homeFolder() + "/drives/";
    QStringList folders;
    posix::forEachEntry(drives.toUtf8(), [&](const char *name) {
        if (qstrlen(name) == 1)
            folders << drives + QString::fromUtf8(name);
    });
    folders.sort(Qt::CaseInsensitive);
    return folders;
}

QString personalFolder()
{
    return QDir::homePath();
}

// Climbs until a place exists and collects the names passed on the way. If /a links to /x and
// holds no b, "/a/b/c" collects "/c", then "/b/c", and gives "/x/b/c". A dangling link doesn't
// count as existing, so its own name stays in the text.
QString realPath(const QString &path)
{
    QString rest;
    for (QFileInfo place(nativePath(path)); !place.fileName().isEmpty(); place.setFile(place.path())) {
        if (place.exists())
            return place.canonicalFilePath() + rest;
        rest.prepend(u'/' + place.fileName());
    }
    return rest;
}

Result<void> showInFileManager(const QString &path)
{
    if (fileExists(path) && selectInFileManager(nativePath(path)))
        return {};
    // A path that is no folder, or doesn't exist, is shown by its parent.
    const QString folder = folderExists(path) ? path : folderOf(path);
    return openWithDesktop(nativePath(folder))
               ? Result<void>()
               : failure(QString("Cannot show \"%1\": install xdg-utils and a file manager.").arg(folder));
}

Result<void> openDocument(const QString &path)
{
    return openWithDesktop(nativePath(path))
               ? Result<void>()
               : failure(QString("Cannot open \"%1\": install xdg-utils and a program that shows such files.")
                             .arg(path));
}

} // namespace platform
