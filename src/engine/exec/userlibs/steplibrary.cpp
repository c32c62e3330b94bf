#include "engine/exec/userlibs/steplibrary.h"

#include "engine/base/state/shared.h"
#include "engine/exec/userlibs/librarycall.h"
#include "engine/exec/userlibs/workingcopy.h"
#include "engine/link/supervision/userfunctions.h"
#include "engine/start/events.h"
#include "formats/expression/statements.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/status.h"

namespace engine::exec {
namespace {

constexpr QStringView store = u"TvkUserFunctions";
constexpr int missingLibraryEvent = 466;

// Returns an empty text when the store has no such file. No name leads out of the store.
QString findInStore(QString name)
{
    const QStringList parts = name.replace(u'/', u'\\').split(u'\\');
    const QString path = base::systemFile(store) + u'\\' + name;
    return std::ranges::all_of(parts, platform::isPlainFileName) && platform::fileExists(path) ? path
                                                                                               : QString();
}

QString nameInProcedure(int channel)
{
    return formats::GetKeyString(platform::trimmedText(base::shared().positions[channel].ProcComment),
                                 u"DLL");
}

// A name may have a point of its own, as "Cells.v2" has.
QString findNamed(const QString &name)
{
    const QString whole = findInStore(name + ".DLL");
    return whole.isEmpty() ? findInStore(withLibraryExtension(name)) : whole;
}

tl::expected<QString, qint32> chooseFile(int channel)
{
    const QString named = nameInProcedure(channel);
    const auto &assignments = link::userFunctionNames();
    const QString assigned = channel < assignments.count() ? assignments[channel] : QString();
    if (named.isEmpty() && assigned.isEmpty())
        return tl::unexpected(0);

    QString path = named.isEmpty() ? findInStore(assigned) : findNamed(named);
    if (path.isEmpty())
        reportLibraryEvent(channel, missingLibraryEvent);
    if (path.isEmpty() && !named.isEmpty())
        path = findInStore(assigned);
    if (!path.isEmpty())
        return path;
    return tl::unexpected(assigned.isEmpty() ? 0 : libraryNotLoaded);
}

void resolveEntries(TUserDllEntry &library)
{
    library.OnLoad.resolve(library.module, "OnLoad");
    library.OnStepStart.resolve(library.module, "OnStepStart");
    library.GetSetpoint.resolve(library.module, "GetSetpoint");
    library.OnSuspend.resolve(library.module, "OnSuspend");
    library.OnResume.resolve(library.module, "OnResume");
    library.OnStepEnd.resolve(library.module, "OnStepEnd");
    library.OnUnLoad.resolve(library.module, "OnUnLoad");
}

} // namespace

QString missingLibrary(int channel)
{
    const QString name = nameInProcedure(channel);
    return findNamed(name).isEmpty() ? name : QString();
}

tl::expected<std::shared_ptr<TUserDllEntry>, qint32> loadStepLibrary(int channel)
{
    const auto source = chooseFile(channel);
    if (!source)
        return tl::unexpected(source.error());

    auto library = std::make_shared<TUserDllEntry>();
    library->source = *source;
    const Result<void> loaded =
        makeWorkingCopy(*source, workingFolder(store, channel)).and_then([&](const QString &copy) {
            library->copy = copy;
            return library->module.load(copy);
        });
    if (!loaded) {
        reportLibraryEvent(channel, libraryNotLoadedEvent, loaded.error());
        return tl::unexpected(libraryNotLoaded);
    }
    resolveEntries(*library);
    const QString comment = platform::trimmedText(base::shared().positions[channel].TestComment);
    library->DumpData = formats::GetKeyString(comment, u"DumpData") == u"1";
    return library;
}

bool hasBeenReplaced(const TUserDllEntry &library)
{
    const Result<QByteArray> present = platform::readFile(library.source);
    return present && present != platform::readFile(library.copy);
}

void reportLibraryEvent(int channel, int code, const QString &detail)
{
    start::reportChannelEvent(channel, {.SysEventType = base::EventType::Normal,
                                        .SysEventID = code,
                                        .P1 = base::shared().status[channel].Step + 1,
                                        .WinErrorStr = detail});
}

} // namespace engine::exec
