#include "engine/exec/userlibs/scanlibraries.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/exec/userlibs/librarycall.h"
#include "engine/exec/userlibs/services.h"
#include "engine/exec/userlibs/steplibrary.h"
#include "engine/exec/userlibs/workingcopy.h"
#include "engine/start/events.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/uithread.h"
#include "records/smartbattery/smb4fields.h"

#include <QFile>

namespace engine::exec {
namespace {

constexpr QStringView store = u"QSCI";
constexpr qint32 failed = 1, loadFailed = 2, scanFailed = 3;
constexpr int noPositionEvent = 1462, notFreedEvent = 1466, notDeletedEvent = 1467;

struct EntryRules {
    int error; // for a result above 0; 0 where the caller judges it
    int crashed, missing;
    bool displayed;
    std::chrono::seconds patience = callPatience;
};

// The scans of all batteries wait for the one that is converted.
constexpr EntryRules loadRules{0, 1451, 1452, true, loadPatience}, batteryListRules{1453, 1454, 1455, true},
    softwareListRules{1456, 1457, 1458, true}, unloadRules{1459, 1460, 1461, false},
    scanRules{1463, 1464, 1465, false, std::chrono::seconds(1)};

struct TQsciDllEntry {
    platform::Plugin module;
    TQsciLoadEntry *POnLoad = nullptr;
    TQsciUnloadEntry *POnUnload = nullptr;
    TQsciScanListEntryPoint *PGetBatteryScanList = nullptr, *PGetSoftwareScanList = nullptr;
    TQsciProcessEntry *PProcessScannedData = nullptr;
};

struct ScanLibraries {
    // The other thread holds this while it processes a scan, and the UI thread while it changes the tables.
    std::mutex mutex;
    std::map<int, TQsciDllEntry> QSCIList;
    std::map<std::pair<int, int>, int> channelOfPosition;
    TQsciDllEntry none;
};

constinit UnitOf<ScanLibraries> libraries;

TQsciDllEntry &libraryOf(int channel)
{
    const auto found = libraries->QSCIList.find(channel);
    return found == libraries->QSCIList.end() ? libraries->none : found->second;
}

void report(int channel, base::SysEvent event)
{
    event.SysEventType = base::EventType::Normal;
    const auto log = [=] {
        if (channel == noChannel)
            base::ReportSysEvent(event);
        else if (base::isBound())
            start::reportChannelEvent(channel, event);
    };
    if (platform::isUiThread())
        log();
    else
        platform::postToUi(log);
}

// Returns nothing when the entry is missing or has failed. The services act on `served`.
template<typename Entry, typename... Arguments>
std::optional<qint32> call(TQsciDllEntry &library, Entry *TQsciDllEntry::*member, int channel, int served,
                           const EntryRules &rules, Arguments... arguments)
{
    std::optional<qint32> result;
    Entry *const entry = library.*member;
    if (entry) {
        const LibraryAnswer answer = callLibrary(library.module, served, CallKind::Load, rules.patience, [&] {
            return entry(channel, arguments..., &qsciCallbacks());
        });
        result = answer ? std::optional(*answer) : std::nullopt;
    }
    if (!result)
        report(channel,
               {.SysEventID = entry ? rules.crashed : rules.missing, .DisplayedEvent = rules.displayed});
    else if (*result > 0 && rules.error != 0)
        report(channel, {.SysEventID = rules.error, .P1 = *result, .DisplayedEvent = rules.displayed});
    return result;
}

struct ScanList {
    quint8 NumFields = 0;
    std::array<TQsciScanListEntry, records::smbMaxFields> entries{};

    int count() const { return std::min<int>(NumFields, records::smbMaxFields); }

    void copyTo(records::TSMB4Setup &list, int fields) const
    {
        list.Settings.num_fields = quint8(count());
        for (int i = 0; i < fields; ++i) {
            const TQsciScanListEntry &entry = entries[i];
            records::TSMB4ScanEntry &hardware = list.Settings.ScanList[i];
            hardware.dev_addrs = entry.Dev_Addr;
            hardware.reg_addrs = entry.Address;
            hardware.storage_space = entry.Bytes;
            hardware.data_type = entry.Type;
            records::TSMB4SWEntry &software = list.SWSettings.ScanList[i];
            software.ErrorVal = entry.ErrorVal;
            std::ranges::copy(entry.Designator, std::begin(software.Designator));
            software.FormatType = entry.Format;
        }
    }
};

static_assert(sizeof(TQsciScanListEntry) == 36);

void deleteWorkingCopy(int channel)
{
    const QString folder = workingFolder(store, channel);
    const QStringList copies = platform::findFiles(folder, "*.dll");
    if (copies.isEmpty())
        return;
    if (const Result<void> removed = platform::removeFile(folder + u'\\' + copies.first()); !removed) {
        report(channel,
               {.SysEventID = notDeletedEvent, .WinErrorStr = removed.error(), .DisplayedEvent = true});
        base::showNextEvent();
    }
}

} // namespace

Unit &scanLibrariesUnit()
{
    return libraries;
}

void QSCIListInit()
{
    const std::scoped_lock lock(libraries->mutex);
    libraries->QSCIList.clear();
}

void QSCIFolderAllocation(int channel, const QString &DLLPath)
{
    const QString source = withLibraryExtension(DLLPath);
    if (!platform::fileExists(source))
        return;
    if (const Result<QString> copy = makeWorkingCopy(source, workingFolder(store, channel)); !copy)
        reportLibraryEvent(channel, libraryNotLoadedEvent, copy.error());
}

qint32 QSCICheckFile(int channel, const QString &DLLPath)
{
    const std::scoped_lock lock(libraries->mutex);
    libraries->QSCIList.erase(channel);
    const QString copy =
        workingFolder(store, channel) + u'\\' + platform::fileNameOf(withLibraryExtension(DLLPath));
    if (!platform::fileExists(copy))
        return libraryNotLoaded;

    TQsciDllEntry &library = libraries->QSCIList[channel];
    if (const Result<void> loaded = library.module.load(copy); !loaded) {
        reportLibraryEvent(channel, libraryNotLoadedEvent, loaded.error());
        return libraryNotLoaded;
    }
    library.POnLoad = library.module.find<TQsciLoadEntry>("OnLoad");
    library.POnUnload = library.module.find<TQsciUnloadEntry>("OnUnLoad");
    library.PGetBatteryScanList = library.module.find<TQsciScanListEntryPoint>("GetBatteryScanList");
    library.PGetSoftwareScanList = library.module.find<TQsciScanListEntryPoint>("GetSoftwareScanList");
    library.PProcessScannedData = library.module.find<TQsciProcessEntry>("ProcessScannedData");
    const bool isComplete = library.POnLoad && library.POnUnload && library.PGetBatteryScanList
                            && library.PGetSoftwareScanList && library.PProcessScannedData;
    return isComplete ? 0 : libraryNotLoaded;
}

qint32 QSCIOnLoad(int channel, const QString &ConfigComment, const QString &DLLPath)
{
    constexpr int longestPath = 250;
    std::array<char, 50> comment{};
    const QByteArray path = QFile::encodeName(platform::nativePath(DLLPath)).left(longestPath);
    platform::setField(std::span(comment).first(comment.size() - 1), ConfigComment, '\0');
    return call(libraryOf(channel), &TQsciDllEntry::POnLoad, channel, channel, loadRules, comment.data(),
                path.constData())
        .value_or(loadFailed);
}

qint32 QSCIGetBatteryScanlist(int channel, int board, int position, records::TSMB4Setup &list)
{
    ScanList given;
    TQsciDllEntry &library = libraryOf(channel);
    const auto result = call(library, &TQsciDllEntry::PGetBatteryScanList, channel, channel, batteryListRules,
                             &given.NumFields, given.entries.data());
    if (library.PGetBatteryScanList) {
        const std::scoped_lock lock(libraries->mutex);
        libraries->channelOfPosition[{board, position}] = channel;
        given.copyTo(list, given.count());
        records::computeOffsets(list);
    }
    return result.value_or(failed);
}

qint32 QSCIGetSoftwareScanlist(int channel, records::TSMB4Setup &list)
{
    ScanList given;
    TQsciDllEntry &library = libraryOf(channel);
    const auto result = call(library, &TQsciDllEntry::PGetSoftwareScanList, channel, channel,
                             softwareListRules, &given.NumFields, given.entries.data());
    if (library.PGetSoftwareScanList)
        given.copyTo(list, records::smbMaxFields);
    return result.value_or(failed);
}

qint32 QSCIProcessScannedData(int board, int position, TSMB4ScanDataRaw raw, TSMB4ScanDataRaw &processed)
{
    const std::scoped_lock lock(libraries->mutex);
    const auto assigned = libraries->channelOfPosition.find({board, position});
    if (assigned == libraries->channelOfPosition.end()) {
        report(noChannel, {.SysEventID = noPositionEvent, .P1 = board + 1, .P2 = position + 1});
        return scanFailed;
    }
    const int channel = assigned->second;
    TSMB4ScanDataRaw converted{};
    const auto result = call(libraryOf(channel), &TQsciDllEntry::PProcessScannedData, channel, noChannel,
                             scanRules, raw.data(), converted.data());
    if (result)
        processed = converted;
    return result.value_or(scanFailed);
}

qint32 QSCIOnUnLoad(int channel)
{
    std::unique_lock lock(libraries->mutex);
    // A library that is out of the table gets no further scan.
    auto leaving = libraryOf(channel).POnUnload ? libraries->QSCIList.extract(channel)
                                                : decltype(libraries->QSCIList)::node_type();
    lock.unlock();

    const qint32 result = call(leaving ? leaving.mapped() : libraries->none, &TQsciDllEntry::POnUnload,
                               channel, channel, unloadRules)
                              .value_or(failed);
    if (!leaving)
        return result;
    if (const Result<void> freed = leaving.mapped().module.unload(); !freed) {
        report(channel, {.SysEventID = notFreedEvent, .WinErrorStr = freed.error(), .DisplayedEvent = true});
        return failed;
    }
    deleteWorkingCopy(channel);
    return result;
}

} // namespace engine::exec
