#include "platform/files/folders.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/programs.h"

#include <QDir>
#include <QScopeGuard>
#include <QStandardPaths>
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

} // namespace

QString personalFolder()
{
    return QDir::homePath();
}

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
    const QString folder = folderExists(path) ? path : folderOf(path),
                  opener = QStandardPaths::findExecutable("xdg-open");
    if (opener.isEmpty())
        return failure(QString("Cannot show \"%1\": install xdg-utils and a file manager.").arg(folder));
    return startProgram(opener, {nativePath(folder)}).map([](qint64) {});
}

} // namespace platform
