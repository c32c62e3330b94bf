/*
 * Decides whether a start or jump may go ahead, and finds out what the operator could be warned
 * of. checkStart chains its checks with and_then, so the first refusal ends them and is the one
 * that is shown. The chosen name becomes a list of procedures on the way, the lines of a regime or
 * just itself, and the first of them is the result. The functions behind it that return findings
 * refuse nothing and examine the procedures anew at each call. Settings and channel states are
 * read from the shared state.
 */
#include "frontend/start/rules/checks.h"

#include "formats/procedurename.h"
#include "frontend/maintenance/users/rights.h"
#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/folders.h"
#include "frontend/start/rules/pagechecks.h"
#include "frontend/start/rules/startrights.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/files/procedurechecks.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/status.h"

namespace frontend::start {
namespace {

using Procedures = tl::expected<QStringList, Refusal>;

constexpr int systemWithMinimumVoltage = 7;
constexpr qsizetype maxRegimeLines = 254;

// The engine takes a text as the address of a pointer to 8-bit characters.
template<typename Export>
int askEngine(Export &question, const QString &procedure)
{
    // The bytes need a name of their own: `characters` points into them and must stay valid until
    // the engine has answered.
    const QByteArray name = platform::toAnsi(procedure.trimmed());
    const char *const characters = name.constData();
    return question(&characters);
}

Verdict checkNumbers(const StartEntries &entries)
{
    for (const TypedNumber &typed : entries.numbers) {
        if (const Result<void> checked = checkAmount(typed.text, typed.unit); !checked)
            return refusal(checked.error(), typed.field);
    }
    return {};
}

Verdict checkCanProfile(const StartOptions &options)
{
    // Positions count from 0, so 0 is a real choice and only a negative value means none.
    if (options.canPosition >= 0 && options.canProfile.isEmpty())
        return refusal("You must select a CAN profile.", "CanProfCombo");
    return {};
}

// The lowest reading stands for minV and for everything below it.
Verdict checkVoltages()
{
    // The system type stands in the loop's condition, so on other systems not even one channel is
    // looked at.
    for (int channel = 0; settings().SystemType == systemWithMinimumVoltage && channel < channelCount();
         ++channel) {
        if (stateOf(channel) == ChannelState::Selected && state().status[channel].voltage == 0
            && state().chParms[channel].minV > 0)
            return refusal("Channel voltage is below system minimum.");
    }
    return {};
}

// Of a regime all of its lines.
QStringList namesOfProcedures(const QString &chosen)
{
    // A regime file that can't be read gives an empty list. The functions that only report then
    // find nothing, while proceduresOfRegime reads the file itself and refuses.
    return isRegime(chosen) ? platform::readLines(inRegimeFolder(chosen)).value_or(QStringList())
                            : QStringList(chosen);
}

// A life test may have the same one in hundreds of lines, and the boards wait while they are read.
QStringList differentProcedures(const QString &chosen)
{
    QStringList names = namesOfProcedures(chosen);
    names.removeDuplicates();
    return names;
}

Verdict checkFileName(const QString &fileName)
{
    if (!platform::canStore(fileName)) // the engine would be asked about another file
        return refusal(QString("The tester has no place for a letter of \"%1\". Save it under another name.")
                           .arg(fileName),
                       "ProcGrid");
    const Result<void> checked = formats::checkOuterBlanks(fileName);
    return checked ? Verdict() : refusal(checked.error(), "ProcGrid");
}

Verdict checkRegimeLine(const StartEntries &entries, const QString &line)
{
    const QString named = "The procedure " + line + " refered to in ";
    if (!platform::fileExists(inProcedureFolder(line)))
        return refusal(named + "     " + entries.procedure + " does not exist.");
    const ProcedureFindings found = examineProcedure(withoutExtension(line));
    if (found.deepest > 1)
        return refusal(named + entries.procedure
                       + " calls a subroutine. This is not compatiple with regime files.");
    // The page needs a chamber only for a line whose procedure uses one; other lines pass without
    // it.
    return found.usesChamber ? checkChamberIsChosen(entries.page) : Verdict();
}

Procedures proceduresOfRegime(const StartEntries &entries)
{
    // The channel and the right to start are checked before the disk is touched. A regime runs on
    // exactly one channel.
    if (CountSelected() == 0)
        return refusal("No channel selected");
    if (CountSelected() > 1)
        return refusal("Cannot start regimes with more than one channel selected.");
    if (!IsAllowed(Right::StartTests, SelectedChan()))
        return refusal({});
    if (const Verdict named = checkFileName(entries.procedure); !named)
        return tl::unexpected(named.error());

    const Result<QStringList> lines = platform::readLines(inRegimeFolder(entries.procedure));
    if (!lines)
        return refusal(lines.error());
    // Each line means reading a procedure, so no more than maxRegimeLines are examined. A bad line
    // among them is reported before the length of the file is.
    for (const QString &line : lines->mid(0, maxRegimeLines)) {
        if (const Verdict checked = checkRegimeLine(entries, line); !checked)
            return tl::unexpected(checked.error());
    }
    if (lines->size() > maxRegimeLines)
        return refusal("More than 255 lines in the regime file");
    // An empty regime becomes one empty name. checkStart takes the first element without asking
    // whether there is one, and checkProcedure refuses the empty name as a missing choice.
    return lines->isEmpty() ? QStringList(QString()) : *lines;
}

Verdict checkProcedure(const StartEntries &entries, const QString &procedure)
{
    if (procedure.trimmed().isEmpty())
        return refusal("You must select a test procedure.", "ProcGrid");
    // A jump goes on despite a name that would be refused for a new start.
    if (const Verdict named = checkFileName(procedure); !named && !entries.advanced.JumpStart)
        return named;
    if (askEngine(dll::HasInfiniteSubLoop, procedure))
        return refusal("Sub routines cause an infinite loop. ");
    // The engine answers with a channel, counted from 0, so a negative number means that none
    // lacks an FRA.
    if (const int channel = askEngine(dll::HasUnassignedFRA, procedure); channel >= 0)
        return refusal("No FRA assigned to channel " + signedText(shownNumber(channel)));

    // A jump, a suspended channel and a test appended to its archive do without a typed C-rate.
    // For them, and where a rate was typed, the engine isn't asked at all.
    const bool hasRate = entries.options.cRate > 0 || entries.advanced.JumpStart
                         || entries.options.suspendedChannel || entries.advanced.AppendToArchive;
    if (!hasRate && askEngine(dll::HasCRateSteps, procedure))
        return refusal("You must enter a valid C-rate.", "CrateEdit");
    return {};
}

Verdict checkProcedures(const StartEntries &entries, QStringList procedures)
{
    // Works on a copy, so the caller keeps its list. The order stays, and the earliest faulty line
    // is the one reported.
    procedures.removeDuplicates();
    Verdict checked;
    for (const QString &procedure : procedures)
        checked = checked.and_then([&] { return checkProcedure(entries, procedure); });
    return checked;
}

Verdict checkCycles(const StartOptions &options)
{
    if (!platform::roundTo<qint16>(options.startCycle))
        return refusal("The starting cycle must not be more than 32767.", "StartCycleEdit");
    // Asked separately because 16 bits hold negative numbers too: -5 would pass the range check
    // below.
    if (options.cycles < 0)
        return refusal("The number of cycles must not be less than 0.", "CyclesEdit");
    // 32767 is the largest value that 16 bits hold; 40000 has no such value and is refused.
    if (!platform::roundTo<qint16>(options.cycles))
        return refusal("The number of cycles must not be more than 32767.", "CyclesEdit");
    return {};
}

Verdict checkStartStep(const StartEntries &entries)
{
    // The step matters only for an advanced start; otherwise both flags are ignored.
    if (entries.advanced.AdvStart && entries.atPauseStep)
        return refusal("You cannot start a procedure at a pause step.");
    if (entries.advanced.AdvStart && entries.lacksStep)
        return refusal(QString("The procedure has no step %1.").arg(entries.advanced.Step), "StepSpinEdit");
    return {};
}

} // namespace

tl::expected<QString, Refusal> checkStart(const StartEntries &entries, const ArchiveSearch &search)
{
    // What was typed is checked first, as that needs no files. The procedures are read only once
    // the fields and voltages have passed.
    return checkNumbers(entries)
        .and_then([&] { return checkStartStep(entries); })
        .and_then([&] { return checkCanProfile(entries.options); })
        .and_then(checkVoltages)
        .and_then([&] {
            // Both branches give at least one element, which the calls of first() below rely on.
            return isRegime(entries.procedure) ? proceduresOfRegime(entries)
                                               : Procedures(QStringList(entries.procedure));
        })
        .and_then([&](const QStringList &procedures) {
            return checkProcedures(entries, procedures)
                .and_then([&] { return checkPage(entries, procedures.first(), search); })
                .and_then([&] { return checkCycles(entries.options); })
                .map([&] { return procedures.first(); });
        });
}

Result<void> checkCanPosition(const StartEntries &entries)
{
    const std::size_t count = channelsStartedBy(entries).size();
    if (entries.options.canPosition >= 0 && count > 1)
        return failure(
            QString("The CAN position is for one channel, but %1 are marked. Unmark the others, or "
                    "start without a CAN position.")
                .arg(count));
    return {};
}

Result<void> checkPlaysNoWaveform(int channel)
{
    const records::VBPositionData &position = state().positions[channel];
    // Either flag is enough: the waveform runs, or its return is still to come. The channel is
    // used as an index without a check, so it must exist.
    if (position.Flags & (records::waveformRunsFlag | records::waveformReturnFlag))
        return failure(
            QString("The test is in \"%1\", which its procedure has called. Jump once it has returned "
                    "from there.")
                .arg(platform::trimmedText(position.ProcName)));
    return {};
}

bool lacksCanProfile(const StartEntries &entries)
{
    // A running test keeps its choice of CAN, and with a position chosen nothing is lacking.
    if (entries.isOfRunningTest() || entries.options.canPosition >= 0)
        return false;
    return std::ranges::any_of(differentProcedures(entries.procedure),
                               [](const QString &name) { return usesCanBus(withoutExtension(name)); });
}

QStringList missingCalls(const StartEntries &entries)
{
    QStringList missing;
    if (entries.isOfRunningTest())
        return missing;
    for (const QString &name : differentProcedures(entries.procedure))
        missing << missingSubroutines(withoutExtension(name));
    // Two procedures may call the same missing subroutine, which is to be named once.
    missing.removeDuplicates();
    return missing;
}

bool lacksChamber(const StartEntries &entries)
{
    // What counts is whether the page has a field for a chamber, not whether one is chosen in it.
    if (entries.isOfRunningTest() || !entries.page.chamber.field.isEmpty())
        return false;
    return std::ranges::any_of(differentProcedures(entries.procedure), [](const QString &name) {
        return examineProcedure(withoutExtension(name)).usesChamber;
    });
}

std::optional<double> hottestChamber(const StartEntries &entries)
{
    std::optional<double> hottest;
    if (settings().Environmental_Chamber == records::NoChambers || entries.advanced.JumpStart)
        return hottest;
    for (const QString &name : differentProcedures(entries.procedure))
        hottest = std::max(hottest, hottestSetPoint(withoutExtension(name)));
    return hottest;
}

int cyclesOfAllProcedures(const StartEntries &entries)
{
    // Counts the lines with their repeats: a regime that runs one procedure twice has several,
    // though differentProcedures would give one.
    const bool hasSeveral = namesOfProcedures(entries.procedure).size() > 1;
    // Cycles that don't fit into 16 bits, such as 40000, become 0, and so do negative ones.
    return hasSeveral ? std::max<int>(platform::roundTo<qint16>(entries.options.cycles).value_or(0), 0) : 0;
}

} // namespace frontend::start
