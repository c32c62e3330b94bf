/*
 * Loads an installation into the shared state() as one chain of steps: the root configuration
 * gives the paths, the settings then give the sizes of the arrays, and the binary files fill those
 * arrays. Each step builds on what earlier ones left in state(), so their order matters. Up to the
 * binary files an error can end the chain with a sentence for the operator; after that, errors are
 * shown or logged and the start goes on. A separate repair later releases blocked channels that
 * have no combination in front of them.
 */
#include "frontend/startup/config/systemsetup.h"

#include "formats/config/defaults.h"
#include "formats/config/fileset.h"
#include "formats/config/serialsettings.h"
#include "formats/rootconfig.h"
#include "frontend/startup/boards/type18.h"
#include "frontend/startup/config/channelfiles.h"
#include "frontend/startup/config/quickviewsettings.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/remote/requestfolder.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/values/conversions.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/sharedtable.h"

#include <QDir>

namespace frontend {
namespace {

Q_LOGGING_CATEGORY(lcSetup, "trevik.frontend.setup")

void logIfFailed(const Result<void> &outcome)
{
    if (!outcome)
        qCWarning(lcSetup).noquote() << outcome.error();
}

// The start goes on, since nobody may be there after a power failure.
void tellIfFailed(const Result<void> &outcome)
{
    if (!outcome)
        postAlert(outcome.error());
}

// Meant for map_error: the detailed reason goes to the log, and the general sentence takes its
// place as the error.
QString notConfigured(const QString &reason)
{
    qCWarning(lcSetup).noquote() << reason;
    return "The System is not configured correctly!";
}

QString inRoot(const char *name)
{
    return paths().TrevikPath + u'\\' + name;
}

Result<void> findSystem()
{
    const auto root = formats::readRootConfig();
    if (!root)
        return failure(notConfigured(root.error()));
    // With root folder D:\Trevik and system name Lab1 this gives D:\Trevik\system\Lab1, and
    // section(-1) below takes Lab1, the part after the last backslash.
    const QString SysPath = root->rootFolder + "\\system\\" + root->systemName;
    state().paths = {root->rootFolder, SysPath, SysPath.section(u'\\', -1)};
    // The paths must already be in state() here, since systemFile gets no more than a file name. A
    // missing System.ini keeps its own sentence, while the other two errors of this function
    // become the general one.
    if (!platform::fileExists(systemFile(u"System.ini")))
        return failure(noSystemFound);
    return formats::finishReplacing(SysPath).map_error(notConfigured);
}

// Runs before the settings are loaded, so none of these folders may depend on them. The first one
// that can't be made ends the start.
Result<void> makeNeededFolders()
{
    for (const QString &folder : {inRoot("RAMdir\\Temp"), inRoot("RAMdir\\Test"), inRoot("RAMdir\\End"),
                                  inRoot("Procedur\\RegimeFiles"), systemFile(u"Active\\RegimeFiles"),
                                  inRoot("Waveforms"), systemFile(u"LogFiles")}) {
        if (const auto made = platform::makeFolders(folder); !made)
            return made;
    }
    // This holds for the whole process: from here on relative file names are resolved against the
    // root folder.
    if (!QDir::setCurrent(platform::nativePath(paths().TrevikPath)))
        return failure(paths().TrevikPath + " can't be entered.");
    return {};
}

// Needs the loaded settings and the channel count. A folder that can't be made is logged and the
// next one is still tried.
void makeFurtherFolders()
{
    QStringList folders = {systemFile(u"Active\\testpro"), systemFile(u"Archive\\testpro"), inRoot("CAN")};
    if (settings().SystemType == 0)
        folders << inRoot("EMLP");
    // One folder for each group of channels: with 24 channels and 8 per group, first takes the
    // values 0, 8 and 16. ChannelsPerGroup must be positive, or the loop would not advance.
    for (int first = 0; settings().hasWideBoards() && first < channelCount();
         first += settings().ChannelsPerGroup)
        folders << systemFile(u"Active\\") + ChannelBlockFolder(first);
    if (settings().FileRemCtrl)
        folders << inRoot("RemoteCtrl");
    for (const QString &folder : folders)
        logIfFailed(platform::makeFolders(folder));
}

void moveLogFiles()
{
    for (const char *mask : {"ProfileData*.txt", "FileWriteTimeLog*.BinLog"}) {
        for (const QString &name : platform::findFiles(paths().SysPath, mask)) {
            // The original is removed only after a successful copy, so a log file that can't be
            // copied stays where it is and is tried again at the next start.
            logIfFailed(platform::copyFile(systemFile(name), systemFile(u"LogFiles\\") + name).and_then([&] {
                return platform::removeFile(systemFile(name));
            }));
        }
    }
}

// bindEngine later passes the addresses of these arrays to the engine, so they must get their
// final size here. Resizing one afterwards could move it away from the address the engine was
// given.
void allocateArrays()
{
    State &all = state();
    const auto allocate = [](int count, auto &...arrays) { (arrays.resize(std::size_t(count)), ...); };
    allocate(channelCount(), all.positions, all.positionExts, all.status, all.chParms, all.extParams,
             all.combinedChannels, all.RemoteStartNames, all.voltageDividers, all.QuickTraces, all.cells);
    allocate(settings().Auxiliary_Input_Boards, all.auxBoards, all.rawAuxReadings);
    allocate(autoDisplayBoards, all.AutoDisplayTable);
    allocate(records::chamberTableSize, all.EVChamberStatus);
    allocate(settings().Type18MaxChamber, all.type18Chambers);
    for (records::TRegimeSlot &names : all.RemoteStartNames) {
        platform::setField(names.RegimeEntryName, {});
        platform::setField(names.RegimeDataName, {});
    }
    ClearAdvancedStartData();
}

// Whether it is known on which kind of board each channel lies.
Result<bool> loadBinaryFiles()
{
    // An error from the first two loaders or from LoadCombinedChannels fails the whole step. The
    // two loaders in between merely answer false, and both are called before the answers are
    // combined, so the second runs even if the first one failed.
    return LoadChannelData().and_then(LoadAuxInputBoards).and_then([] {
        const bool knowsPlaces = LoadExtChannelParams();
        const bool knowsBoards = LoadBoardTypes();
        return LoadCombinedChannels().map([&] { return knowsPlaces && knowsBoards; });
    });
}

// Every channel is set right in memory, also after one that could not be stored.
Result<void> NormalizeRangeRatios()
{
    // Keeps the first storing error. Once it is set, the test below stops further saving while the
    // loop goes on correcting memory.
    Result<void> stored;
    for (int channel = 0; channel < channelCount(); ++channel) {
        // The board number is checked first, because boardOf must not be asked about a board that
        // isn't in the list.
        if (!state().boards.has(state().extParams[channel].BrdNr) || !hasOneRange(boardOf(channel).brdType))
            continue;
        records::TVBChParm &parm = state().chParms[channel];
        // The copy is compared byte by byte afterwards, so that channels whose ranges were already
        // equal are not written again.
        const records::TVBChParm before = parm;
        parm.chg = formats::withEqualRanges(parm.chg);
        parm.dis = formats::withEqualRanges(parm.dis);
        if (stored && platform::bytesOf(parm) != platform::bytesOf(before))
            stored = SaveChannelSpecRecords(channel);
    }
    return stored;
}

void loadTheRest(bool knowsBoards)
{
    // Here and for the chambers, writing back follows only a successful load, so a file that
    // couldn't be read is not overwritten with empty data.
    tellIfFailed(LoadQuickViewData().map([] { logIfFailed(StoreQuickViewData()); }));
    tellIfFailed(LoadType18ChamberConfig().and_then([] { return SaveType18ChamberConfig(allChambers); }));
    // A board that could not be read looks like one with a single range, and would lose its calibration.
    if (knowsBoards)
        tellIfFailed(NormalizeRangeRatios());
    tellIfFailed(LoadServedRequests());
    noteOutdatedStarts();
    makeFurtherFolders();
}

} // namespace

Result<void> InitSystemSetup()
{
    // Replaces everything in state(), so this must not run after bindEngine has given addresses in
    // it to the engine. In the chain, and_then marks the steps that can end the start and map
    // those that can't.
    state() = {};
    return findSystem()
        .and_then([] { return makeNeededFolders().map_error(notConfigured); })
        .map(moveLogFiles)
        .map([] { logIfFailed(formats::CreatePBcommFile(paths().SysPath)); })
        .and_then(LoadSystemSettings)
        .map(allocateArrays)
        .and_then([] { return loadBinaryFiles().map_error(notConfigured); })
        .map(loadTheRest);
}

void RepairCombinedChannels()
{
    // Starts at 1 because each channel is judged by the one before it. Going upwards matters: if 4
    // and 5 are blocked and no NumBlocked from 3 on is set, freeing 4 makes 5 the next to be
    // freed.
    for (int channel = 1; channel < channelCount(); ++channel) {
        if (stateOf(channel) != ChannelState::Blocked || stateOf(channel - 1) == ChannelState::Blocked
            || state().combinedChannels[channel - 1].NumBlocked != 0)
            continue;
        changeState(channel, ChannelState::Available);
        // BrdPos is the channel's place on its board, so channel 10 at place 2 gives 8, the first
        // channel of that board.
        const int first = channel - state().extParams[channel].BrdPos;
        const QString advice = QString("The current specification on channels %1 to %2 must be checked.")
                                   .arg(shownNumber(first))
                                   .arg(shownNumber(channel));
        // No board is polled yet, and nobody may be there after a power failure.
        platform::notify({.text = QString("Corrupted combined channel setting on channel %1 has been fixed.")
                                      .arg(shownNumber(channel))},
                         [advice] { platform::notify({.text = advice}); });
    }
}

} // namespace frontend
