#include "platform/folders.h"

#include "platform/paths.h"
#include "platform/processes/programs.h"

#include <QDir>
#include <QStandardPaths>

namespace platform {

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

Result<void> showInFileManager(const QString &folder)
{
    const QString opener = QStandardPaths::findExecutable("xdg-open");
    if (opener.isEmpty())
        return failure(QString("Cannot show \"%1\": install xdg-utils and a file manager.").arg(folder));
    return startProgram(opener, {nativePath(folder)}).map([](qint64) {});
}

} // namespace platform
