/*
 * Takes a kanban from StartLOT to EndLOT, with any number of test runs between them. StartTests
 * gives the cells their tracking numbers, names the summary and starts the channels. FinishTest
 * writes that summary, moves the data files into the kanban's folder and frees the channels for
 * the next run. All of them work on the one Station, and LotDataFolder is computed afresh from its
 * ActiveLOT, so the kanban has to stay in place until the files are put away.
 */
#include "engine/customer/vesk/cycle.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/customer/places.h"
#include "engine/customer/vesk/results.h"
#include "engine/customer/vesk/stores.h"
#include "engine/customer/vesk/testconfig.h"
#include "engine/dialogs/starts/channelstart.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/longwork.h"
#include "engine/start/channel/reset.h"
#include "engine/start/channel/underway.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <QScopedValueRollback>
#include <QTime>

namespace engine::customer::vesk {
namespace {

using enum records::ChannelState;
using platform::isOneOf;

Result<void> checkFitsInPath(const char *what, const QString &text)
{
    if (platform::isPlainFileName(text))
        return {};
    return failure(
        QString(
            R"(The %1 "%2" can't be part of a file name. It may hold none of the characters \ / : * ? " < > |.)")
            .arg(what, text));
}

// Looks for the channels' data files first, then for any file in the folder whose extension ends
// in a channel number, so that a name ending in ".003" counts for channel 3.
bool FilesStuckInActive()
{
    for (int channel = 0; channel < channelCount; ++channel) {
        if (!base::ActiveDataFileMask(channel).isEmpty())
            return true;
    }
    return std::ranges::any_of(
        platform::findFiles(base::systemFile(u"Active"), "*"), [](const QString &name) {
            const int number = platform::parseInt(platform::extensionOf(name).mid(1)).value_or(0);
            return number >= 1 && number <= channelCount;
        });
}

// Cells without a number are left out, or two empty places would count as equal. For A, B, A one
// duplicate is removed, and the result is true.
bool hasEqualTrackingNumbers(const Station &station)
{
    QStringList numbers;
    for (const TVESKTestData &cell : station.VESKTestData) {
        if (!cell.TrackingNo.isEmpty())
            numbers << cell.TrackingNo;
    }
    return numbers.removeDuplicates() > 0;
}

// The counter is on the disk first, so that no number is ever given twice.
Result<void> generateTrackingNumbers(Station &station)
{
    // The numbers are given only if the status was stored. With the source "A" and a count of 42,
    // the third channel gets "A0000423".
    return StoreStatus(station, 1).map([&] {
        for (int channel = 0; channel < channelCount; ++channel)
            station.VESKTestData[channel].TrackingNo =
                station.ActiveTestConfig.TrackSource
                + QString::asprintf("%06u%d", station.StatusData_StartCount, channel + 1);
    });
}

Result<void> prepareTrackingNumbers(Station &station)
{
    Result<void> outcome;
    // Equal numbers end the attempt by way of FinishTest, which frees the channels and clears the
    // test data before the operator reads the message.
    if (!station.scansTrackingNumbers())
        outcome = generateTrackingNumbers(station);
    else if (hasEqualTrackingNumbers(station)) {
        (void)FinishTest(station); // which has no summary to write
        return failure("The entered TRACKING #s are not unique.");
    }
    // Generated numbers are checked too, as they begin with the configured TrackSource. The first
    // failure is kept, and the cells after it are not looked at.
    for (const TVESKTestData &cell : station.VESKTestData) {
        if (outcome && cell.holdsCell())
            outcome = checkFitsInPath("TRACKING #", cell.TrackingNo);
    }
    return outcome;
}

void startCell(Station &station, int channel, platform::DateTime time)
{
    TVESKTestData &cell = station.VESKTestData[channel];
    // Everything but the tracking number falls back to its default, so no sums or failure of an
    // earlier test are carried over. The time stamp tells followDataPoint that the test was not
    // started from the main window.
    cell = {.TrackingNo = cell.TrackingNo, .Time_Stamp = time};
    const QString fileName =
        "T" + testerNumberText(station) + "_" + cell.TrackingNo + "." + base::FormatChannelNumber(channel);
    dialogs::startOneChannel(
        channel, {.kind = records::StartKind::Preset,
                  .PName = station.ActiveLOT.TestProc,
                  .TName = platform::baseNameOf(start::freePathIn(LotDataFolder(station), fileName))});
}

// The file leaves the active folder once it is in at least one other place.
Result<void> putDataFileAway(const Station &station, const QString &path)
{
    const QString name = platform::fileNameOf(path);
    // The copy to the archive comes first, while the file is still at its old path.
    return link::whilePolling([&, folder = LotDataFolder(station), copy = start::inArchive(name)] {
        const bool isCopied = !station.SetupData.NoArchiveFile && platform::copyFile(path, copy);
        const Result<void> moved = platform::makeFolders(folder).and_then(
            [&] { return platform::moveFile(path, start::freePathIn(folder, name)); });
        // If the move fails but the archive has its copy, the original is deleted instead and the
        // outcome is that of the deletion. Without a copy the file stays where it is, and the
        // failed move is returned.
        return !moved && isCopied ? platform::removeFile(path) : moved;
    });
}

void stopRunningChannels()
{
    for (int channel = 0; channel < channelCount; ++channel) {
        if (!isOneOf(stateOf(channel), Available, Suspended, Completed, Problem, Blocked, NotApplicable))
            link::stopChannel(channel, link::Until::NextStart);
    }
}

void freeChannels(const Station &station)
{
    const start::UnderWay underWay;
    for (int channel = 0; channel < channelCount; ++channel) {
        if (isOneOf(stateOf(channel), Blocked, NotApplicable))
            continue;
        // The reset is given putDataFileAway as the way to dispose of the channel's data file, so
        // that the file goes to the kanban's folder.
        base::guarded(Place::VeskClick, [&] {
            return start::resetChannel(channel,
                                       [&](const QString &path) { return putDataFileAway(station, path); });
        });
    }
}

} // namespace

Result<void> StartLOT(Station &station, Kanban kanban)
{
    // Both this check and the one of the name come before the station is touched, so a refused
    // kanban leaves the current one as it was.
    if (base::channelCount() < channelCount)
        return failure(QString("A KANBAN needs the channels 1 to 8, and this tester has only %1.")
                           .arg(base::channelCount()));
    if (platform::trim(kanban.KanbanName).isEmpty())
        kanban.KanbanName = noKanbanName;
    return checkFitsInPath("Kanban #", kanban.KanbanName).map([&] {
        // This time is part of the folder's name. It is set once, so all runs of the kanban share
        // one folder.
        kanban.StartLOTDateTime = platform::now();
        // For a part number without an entry the configuration that was active before stays.
        if (const TTestConfig *entry = findTestConfig(station, kanban.PartNo))
            station.ActiveTestConfig = *entry;
        station.ActiveLOT = kanban;
        if (AllChannelsAvailable()) // else tests go on from before a restart of the program
            ClearTestData(station);
    });
}

Result<void> EndLOT(Station &station)
{
    if (!AllChannelsAvailable())
        return failure("There are active tests running. Click OK to continue.");
    station.ActiveLOT = {};
    station.summaryName.clear();
    return {};
}

bool isLoading(const Station &station)
{
    return station.hasKanban() && AllChannelsAvailable();
}

Result<void> markChannels(Station &station, const std::vector<int> &channels, Mark mark)
{
    if (isLoading(station)) {
        for (const int channel : channels) {
            // Disabled sets both flags, Empty only the first, and Normal clears both.
            station.VESKTestData[channel].Empty = mark != Mark::Normal;
            station.VESKTestData[channel].Bad = mark == Mark::Disabled;
        }
    }
    return StoreStatus(station);
}

Result<void> StartTests(Station &station)
{
    if (FilesStuckInActive())
        return failure("There are files stuck in the Active folder.\r\nThe test cannot start.\r\n"
                       "The files must be manually cleared to proceed.");
    // Cleared before the numbers are prepared, because equal ones lead to FinishTest, which must
    // not find the name of an earlier summary.
    station.summaryName.clear();
    return prepareTrackingNumbers(station).map([&] {
        // One time serves the summary's name and all cells, so they can be matched later.
        const platform::DateTime time = platform::now();
        station.summaryName = "T" + testerNumberText(station) + "_" + stampText(time) + ".XML";
        (void)platform::makeFolders(LotDataFolder(station)); // it is tried again when the files are due
        for (int channel = 0; channel < channelCount; ++channel) {
            if (stateOf(channel) == Available && station.VESKTestData[channel].holdsCell())
                startCell(station, channel, time);
        }
    });
}

Result<void> FinishTest(Station &station)
{
    const QScopedValueRollback finishing(station.isFinishing, true); // a reset lets clicks and ticks through
    station.PendingStop = ticksAfterStop;
    // Nothing is freed until the summary is written. On a failure summaryName and the cells'
    // results are kept, so another click can try the same summary again.
    if (const Result<void> written = WriteSummaryXML(station); !written) {
        stopRunningChannels();
        return failure("The summary report could not be written. The channels are stopped and keep their "
                       "results: remove the cause and click again.\r\n"
                       + written.error());
    }
    findExchangeFolder(station.SetupData);
    // A failed copy doesn't hold up the clean-up below. It is only reported at the end, when the
    // channels are free again.
    const Result<void> copied = copySummaryForExchange(station, QTime::currentTime());
    station.summaryName.clear();
    freeChannels(station);
    ClearTestData(station);               // the channels' last points have been seen
    station.PendingStop = ticksAfterStop; // however long that took
    return copied.map_error([](const QString &reason) {
        return "The summary report is in the archive, but could not be copied to its exchange folder.\r\n"
               + reason;
    });
}

QString LotDataFolder(const Station &station)
{
    const Kanban &kanban = station.ActiveLOT;
    // Outside production, tester "07" and kanban "K1" give "engr_data\T07_K1_" and the time stamp,
    // below the archive.
    return start::inArchive((station.isInProduction() ? "T" : "engr_data\\T") + testerNumberText(station)
                            + "_" + kanban.KanbanName + "_" + stampText(kanban.StartLOTDateTime));
}

} // namespace engine::customer::vesk
