#include "engine/exec/userlibs/workingcopy.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace engine::exec {

QString workingFolder(QStringView store, int channel)
{
    return base::systemFile(store) + u'\\' + QString::number(channel + 1).rightJustified(4, u'0');
}

QString withLibraryExtension(const QString &path)
{
    return path.chopped(platform::extensionOf(path).size()) + ".DLL";
}

Result<QString> makeWorkingCopy(const QString &source, const QString &folder)
{
    const QString copy = folder + u'\\' + platform::fileNameOf(source);
    // The source is read first: it may itself lie in the folder.
    return platform::readFile(source).and_then([&](const QByteArray &content) {
        for (const QString &name : platform::findFiles(folder, "*.dll"))
            (void)platform::removeFile(folder + u'\\' + name);
        return platform::makeFolders(folder)
            .and_then([&] { return platform::replaceFileUnsynced(copy, content); })
            .map([&] { return copy; });
    });
}

} // namespace engine::exec
