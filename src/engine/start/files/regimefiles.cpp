/*
 * Keeps a channel's own copies of a regime list and of the procedures that its lines name.
 * `CopyRegimeProcedures` makes them and checks the later lines ahead of their start,
 * `regimeEntryPath` finds the copy for the channel's present line, and `DeleteRegimeEntryFiles`
 * clears them by their ending. They agree only through the name that `regimeFilePath` builds from
 * test, entry and channel.
 */
#include "engine/start/files/regimefiles.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/procedures/formulachecks.h"
#include "engine/start/request/names.h"
#include "engine/start/request/pendingstart.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace engine::start {
namespace {

QString activeRegimeFolder()
{
    return base::systemFile(u"Active\\RegimeFiles");
}

// Test names may hold dots, so an extension is always appended and never put in the place of another.
QString regimeFilePath(int channel, const QString &testName, const QString &entry)
{
    return inActiveRegimeFolder(base::withoutLineNumber(testName) + "." + entry + "."
                                + channelDigits(channel));
}

QString lineDigits(int line)
{
    return QString::asprintf("%04d", line);
}

Result<void> copyEntry(const QString &name, const QString &target)
{
    // The name comes from a line of text, so it is checked before it becomes part of a path.
    if (const Checked named = checkProcedureName(name); !named)
        return failure(named.error().text);
    return platform::copyFile(inProcedureFolder(name), target);
}

// Checks what the tester would lose, and the values that only the start can enter. The regime would stand
// before that line, perhaps days later.
Result<void> checkLine(int channel, const ProcedureFile &procedure)
{
    const Refusable<void> checked =
        checkLostParts(procedure)
            .and_then([&] { return checkCRate(procedure, base::shared().positions[channel].CrateVal); })
            .and_then([&] { return checkEnteredValues(channel, procedure); });
    return checked ? Result<void>() : failure(checked.error().sentence);
}

} // namespace

QString inActiveRegimeFolder(const QString &name)
{
    return activeRegimeFolder() + "\\" + name;
}

Result<void> CopyRegimeProcedures(int channel, const QString &regime, const QString &testName)
{
    const QString list = regimeFilePath(channel, testName, "QRF");
    // The lines are read from the copy, so the numbers below fit the list that stays with the
    // test.
    const Result<QStringList> lines =
        platform::makeFolders(activeRegimeFolder())
            .and_then([&] { return platform::copyFile(inProcedureFolder("RegimeFiles\\" + regime), list); })
            .and_then([&] { return platform::readLines(list); });
    if (!lines)
        return failure(lines.error());

    // Holds the first failure. The loop goes on after it, so the remaining lines are still copied.
    Result<void> outcome;
    for (int number = 1; number <= lines->size(); ++number) {
        const QString line = platform::trim(lines->at(number - 1));
        link::pollDueBoards(); // each copy waits for the disk
        if (line.isEmpty())
            continue;
        const QString entry = regimeFilePath(channel, testName, lineDigits(number));
        const QString name = line.endsWith(procedureExtension) ? line : line + procedureExtension;
        Result<void> checked = copyEntry(name, entry);
        if (Result<ProcedureFile> procedure = readProcedureFile(entry)) {
            completeCalledFiles(channel, *procedure);
            procedure->name = name;
            if (checked && number > 1) // the first one's own start tells
                checked = checkLine(channel, *procedure);
        }
        if (outcome)
            outcome = checked;
    }
    // The called files are kept once for all lines: many may play the same long waveform.
    const Result<void> kept = keepCalledFiles(channel, pendingStart(channel).calledFiles);
    // The called files are kept even if a line has failed, but the line's error is the one
    // returned.
    return outcome ? kept : outcome;
}

QString regimeEntryPath(int channel)
{
    // Gives the path that the copy loop used for line `RegimePos`, counted from 1. This holds as
    // long as the data file's name, without extension and line number, is the test name that was
    // given there.
    const records::VBPositionData &position = base::shared().positions[channel];
    return regimeFilePath(channel, withoutExtension(platform::trimmedText(position.DataFileName)),
                          lineDigits(position.RegimePos));
}

void replaceRegimeEntry(int channel, const QByteArray &procedure)
{
    if (const Result<void> replaced = platform::replaceFile(regimeEntryPath(channel), procedure); !replaced)
        qCWarning(lcStart).noquote() << replaced.error();
}

void DeleteRegimeEntryFiles(int channel)
{
    // The pattern takes in the lists and entries of all tests on this channel, whatever their
    // names.
    removeFiles(activeRegimeFolder(),
                platform::findFiles(activeRegimeFolder(), "*." + channelDigits(channel)));
}

} // namespace engine::start
