#include "engine/remote/requests/files/folders.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

namespace engine::remote {
namespace {

using enum FileKind;

QStringList activeFolders()
{
    QStringList folders;
    for (int channel = 0; channel < base::channelCount(); ++channel)
        folders << base::activeDataFolder(channel);
    folders.removeDuplicates();
    return folders;
}

QString pathOf(FileKind kind, const QString &name)
{
    if (!platform::isPlainFileName(name))
        return {};
    if (kind == ActiveData)
        return base::ActiveDataFilePath(name);
    const QStringList folders = foldersOf(kind);
    return folders.isEmpty() ? QString() : folders.front() + u'\\' + name;
}

} // namespace

QStringList foldersOf(FileKind kind)
{
    const base::TSystemSettings1 &paths = base::shared().paths;
    switch (kind) {
    case ActiveData:
        return activeFolders();
    case ArchivedData:
        return {start::archiveFolder()};
    case Procedure:
        return {paths.ProcPath};
    case UserFunction:
        return {base::systemFile(u"TvkUserFunctions")};
    case CanProfile:
        return {paths.TrevikPath + "\\CAN"};
    case FraSetup:
        return {paths.TrevikPath + "\\FRA"};
    case Waveform:
        return {paths.TrevikPath + "\\Waveforms"};
    default:
        return {};
    }
}

bool isListed(FileKind kind, const QString &name)
{
    const QString extension = platform::extensionOf(name).mid(1).toUpper();
    switch (kind) {
    case Procedure:
        return extension == u"000" || extension == u"999";
    case UserFunction:
        return extension == u"DLL";
    case CanProfile:
        return extension == u"CAN" || extension == u"DBC";
    case FraSetup:
        return extension == u"FRA" || extension == u"MODULAB";
    case Waveform:
        return extension == u"QWF";
    default:
        return platform::parseInt(extension).has_value();
    }
}

QString pathToGet(FileKind kind, const QString &name)
{
    return kind == SystemEventLog ? base::systemFile(u"SysEvent.log") : pathOf(kind, name);
}

QString pathToSend(FileKind kind, const QString &name)
{
    return platform::isOneOf(kind, ActiveData, ArchivedData) ? QString() : pathOf(kind, name);
}

} // namespace engine::remote
