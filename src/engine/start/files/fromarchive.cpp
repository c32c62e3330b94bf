/*
 * Brings an archived test back to a channel as a copy and settles later which of the two files
 * stays. `fetchFromArchive` leaves a note that names the archived file, makes and cuts the copy,
 * and enters the channel in `fetched`. Once the test runs, `leaveArchive` removes the archived
 * file, while `dropUnstartedCopy` deletes the copy if nothing was added to it. The notes outlive
 * the program and the set does not: `leaveArchive` goes by the set, `dropUnstartedCopy` by the
 * note.
 */
#include "engine/start/files/fromarchive.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/polling/polling.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/continuation.h"
#include "engine/start/files/datafile.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/position.h"

#include <set>

namespace engine::start {
namespace {

using base::shared;

constexpr QLatin1String noteExtension(".FromArchive");

constinit UnitOf<std::set<int>> fetched; // channels whose tests have yet to run

// Beside the copy of the procedure, so that the next run of the program knows it too.
QString notePath(const QString &copy)
{
    return activeProceduresFolder() + "\\" + copy + noteExtension;
}

QString archivedFileOf(const QString &copy)
{
    return QString::fromUtf8(presentContent(notePath(copy)));
}

bool isFetched(const QString &archived)
{
    const QStringList notes = platform::findFiles(activeProceduresFolder(), "*" + noteExtension);
    return std::ranges::any_of(notes, [&](const QString &note) {
        // The note `Test.001.FromArchive` belongs to the copy `Test.001`.
        const QString copy = note.chopped(noteExtension.size());
        return archivedFileOf(copy).compare(archived, Qt::CaseInsensitive) == 0
               && platform::fileExists(base::ActiveDataFilePath(copy)); // else a crash has left the note
    });
}

// Whether its file holds more than the archived one and the status that the test was to start with.
Result<bool> flushAndAskWhetherGoneOn(int channel)
{
    if (shared().positions[channel].HdrPtr == 0)
        return false;
    // Points that are still held must be in the file before it is judged, or a test that has gone
    // on could look unstarted.
    return base::writeHeldPoints(channel)
        .and_then([&] { return DataFile::ofChannel(channel); })
        .and_then([](const DataFile &file) {
            // The same comparison as in `DataFile::hasRecordOfProcedure`, but an error is passed
            // on and not turned into false, because false makes `dropUnstartedCopy` delete the
            // copy.
            return file.lastSection().and_then([&](const FileSection &section) {
                return file.lastRecord().map(
                    [&](const PlacedRecord &last) { return last.offset > section.firstRecord(); });
            });
        });
}

Result<platform::DateTime> beginOf(const QString &path)
{
    // The time of the very first record tells whether two files hold the same test. Cutting a copy
    // at its end leaves that record in place.
    return DataFile::open(path).and_then([](const DataFile &file) {
        return file.sectionAt(firstHeader).and_then([&](const FileSection &first) {
            return file.file().recordAt<records::dtType>(first.firstRecord()).map([](const auto &record) {
                return platform::DateTime(record.dt);
            });
        });
    });
}

// A crash may have left the note for a test that never came, and whose name another one has now.
Result<void> removeIfOfOneTest(const QString &archived, const QString &copy)
{
    const Result<platform::DateTime> begin = beginOf(copy);
    // An error equals no time, so an archived file that can't be read is not removed. Different
    // times count as success and remove nothing.
    return begin && begin == beginOf(archived) ? platform::removeFile(archived) : Result<void>();
}

void dropNote(int channel, const QString &copy)
{
    fetched->erase(channel);
    removeFiles(activeProceduresFolder(), {copy + noteExtension});
}

} // namespace

Unit &fetchedTestsUnit()
{
    return fetched;
}

Result<void> fetchFromArchive(int channel, const QString &archived, const QString &name, qint32 lastRecord)
{
    // Both refusals come before anything is written and need no clean-up.
    if (const QString active = base::ActiveDataFileMask(channel); !active.isEmpty())
        return failure(QString("%1 is active for channel %2.").arg(active).arg(base::shownNumber(channel)));
    if (isFetched(archived))
        return failure(QString("%1 is about to go on on another channel.").arg(archived));
    const QString source = inArchive(archived), path = base::activeDataFolder(channel) + "\\" + name;
    // The note comes before the copy. If the program ends between the two, `isFetched` ignores a
    // note without its file, whereas `dropUnstartedCopy` would leave a copy without a note alone.
    const Result<void> copied =
        platform::makeFolders(base::activeDataFolder(channel))
            .and_then([] { return platform::makeFolders(activeProceduresFolder()); })
            .and_then([&] { return platform::replaceFile(notePath(name), archived.toUtf8()); })
            .and_then([&] { return link::whilePolling([=] { return platform::copyFile(source, path); }); })
            .and_then([&] {
                // Only the copy is cut; the archived file keeps all its records.
                const Result<void> cut = TruncateDataFileAtRecord(path, lastRecord);
                if (!cut)
                    base::reportFailure(Place::TruncateDataFileAtRecord, cut.error(), channel);
                return cut;
            });
    if (copied) {
        fetched->insert(channel);
    } else {
        removeFiles(base::activeDataFolder(channel), {name});
        dropNote(channel, name);
    }
    return copied;
}

void leaveArchive(int channel)
{
    // While polling is under way the channel stays in the set, so a later call can still do the
    // work.
    if (!fetched->contains(channel) || link::isPolling())
        return;
    const QString copy = platform::trimmedText(shared().positions[channel].DataFileName);
    // The archived name stands only in the note and must be read before `dropNote` deletes it.
    const QString archived = inArchive(archivedFileOf(copy)), path = base::ActiveDataFilePath(copy);
    dropNote(channel, copy);
    // A failure is only logged. The note is gone by now, so no later call tries again.
    if (const Result<void> removed = link::whilePolling([=] { return removeIfOfOneTest(archived, path); });
        !removed)
        qCWarning(lcStart).noquote() << removed.error();
}

void dropUnstartedCopy(int channel)
{
    const QString copy = base::ActiveDataFileMask(channel);
    if (copy.isEmpty() || !platform::fileExists(notePath(copy)))
        return;
    const Result<bool> goneOn = flushAndAskWhetherGoneOn(channel); // without an answer both are kept
    if (goneOn && *goneOn) {
        // The test has gone on although its note is still there, so the archived file gives way
        // here as it does in `leaveArchive`.
        std::ignore = removeIfOfOneTest(inArchive(archivedFileOf(copy)), base::ActiveDataFilePath(copy));
    } else if (goneOn) {
        // The writer's handle has to be closed before the file is deleted.
        FlushCloseDataFile(qint16(channel), base::closeDataFile);
        removeFiles(base::activeDataFolder(channel), {copy});
        DeleteActiveProcedureCopies(channel); // which would replace the archived one
    }
    dropNote(channel, copy);
}

} // namespace engine::start
