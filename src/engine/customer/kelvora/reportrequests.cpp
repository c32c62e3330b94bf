#include "engine/customer/kelvora/reportrequests.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/customer/places.h"
#include "engine/dialogs/filestems.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"

#include <map>
#include <set>

namespace engine::customer {
namespace {

using enum records::ChannelState;

constexpr QLatin1String requestPrefix("KLReport_"), requestExtension(".KLR"), printerName("KLReportPrinter");

QString activeFolder()
{
    return base::systemFile(u"Active");
}

QString requestPath(const QString &group)
{
    return activeFolder() + "\\" + requestPrefix + group + requestExtension;
}

std::map<QString, bool> completionOfGroups()
{
    std::map<QString, bool> groups;
    for (const records::VBPositionData &position : base::shared().positions) {
        if (!platform::isOneOf(position.Stat, Active, Suspended, Completed, Problem, Start, PowerFail,
                               NoController, ShutDown, Starting))
            continue;
        const QString name = platform::trimmedText(position.DataFileName);
        if (const qsizetype dot = name.lastIndexOf(u'.'); dot > 0 && platform::isPlainFileName(name))
            groups.try_emplace(name.first(dot), true).first->second &= position.Stat == Completed;
    }
    return groups;
}

Result<void> RequestKelvoraReport(const QString &group)
{
    if (platform::fileExists(requestPath(group)))
        return {};
    return platform::replaceFileUnsynced(requestPath(group), "Print it\r\n").map([] {
        const QString printer = base::shared().paths.TrevikPath + "\\" + printerName + ".exe";
        if (!platform::InstanceLock::isHeld(printerName))
            (void)platform::startProgram(printer); // without it the request waits
    });
}

Result<void> CleanKelvoraRequests()
{
    const QStringList requests = platform::findFiles(activeFolder(), requestPrefix + "*" + requestExtension);
    if (requests.isEmpty())
        return {};
    std::set<QString> folders{activeFolder()};
    for (int channel = 0; channel < base::channelCount(); ++channel)
        folders.insert(base::activeDataFolder(channel));
    dialogs::FileStems active;
    for (const QString &folder : folders)
        active.add(platform::findFiles(folder, "*"));

    Result<void> outcome;
    for (const QString &request : requests) {
        const QString group = request.sliced(requestPrefix.size()).chopped(requestExtension.size());
        if (!active.contains(group))
            outcome = outcome.and_then([&] { return platform::removeFile(requestPath(group)); });
    }
    return outcome;
}

} // namespace

void CheckKelvoraReports()
{
    base::guarded(Place::KelvoraReports, [] {
        Result<void> outcome;
        for (const auto &[group, isComplete] : completionOfGroups()) {
            if (outcome && isComplete)
                outcome = RequestKelvoraReport(group);
        }
        return outcome.and_then(CleanKelvoraRequests);
    });
}

} // namespace engine::customer
