/*
 * Answers whether a test could be started on a channel, without starting it. CheckRemoteStartFile
 * goes from the channel and the names to a trial compilation of the procedure and those it calls,
 * then to the chamber and the archive, and gives the first obstacle it meets. The compiled tables
 * are dropped afterwards; what stays is the `Crate` value in the channel's position.
 */
#include "engine/start/remote/remotecheck.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/start/compiler/compiler.h"
#include "engine/start/compiler/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/loading/download.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/procedures/calltree.h"
#include "engine/start/procedures/formulachecks.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/names.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"

namespace engine::start {
namespace {

using base::shared;
using enum RemoteCheckResult;

// The defaults mean failure: if the call tree can't be walked, `compiles` stays false and the
// answer is DoesNotCompile.
struct TreeCheck {
    bool compiles = false;
    bool complete = false;
    bool usesChamber = false;
};

Refusable<void> checkTextsOf(int channel, const CompileTarget &target, const ProcedureFile &file)
{
    if (file.steps().empty())
        return refusal(CompileEvent::CouldNotCompile, "The procedure has no steps.");
    return checkLostParts(file)
        .and_then([&] { return checkFormulas(file); })
        .and_then([&] { return checkPulseFormulas(file); })
        .and_then([&] { return checkFunctions(file); })
        .and_then([&] { return checkPulseEnds(target, file); })
        .and_then([&] { return checkCRate(file, target.rates.C); })
        .and_then([&] { return checkEnteredValues(channel, file, false); });
}

TreeCheck CheckProcedureTree(int channel, const QString &procedure)
{
    TreeCheck check;
    const CompileTarget target = compileTarget(channel);
    std::map<const ProcedureFile *, CompiledProcedure> tables;
    // Row 0 stands for the file as a whole and gets the text checks. Further rows are compiled one
    // by one into the table of their file, whose size is checked after each, so the table has to
    // outlive the single call and is kept by the file's address.
    const auto compile = [&](const ProcedureFile &file, int row) {
        const int kind = stepKindOf(file.rows[row]);
        if (row != 0 && (kind == StepKind::Subroutine || isBlank(file.rows[row].SType)))
            return true;
        check.usesChamber |= kind == StepKind::Chamber;
        CompiledProcedure &table = tables[&file];
        const Refusable<void> compiled =
            row == 0
                ? checkTextsOf(channel, target, file)
                : BuildBoardStepTable(target, file.rows[row], row, table,
                                      leastRangeOf(target, file.steps(), file.formulaTargetsOfSteps(), row))
                      .and_then([&] { return checkTableSize(target, table, row); });
        if (!compiled)
            logRefusal(channel, compiled.error(), true);
        return compiled.has_value();
    };
    if (const Result<TreeFindings> found = walkCallTree(procedure, compile)) {
        check.compiles = !found->stopped;
        check.complete = !found->incomplete;
    }
    return check;
}

// With CAN chambers the number asked for is ignored and the channel's own is taken: channel 4 gets
// chamber 5. A chamber that another position holds isn't free, and 0 or less means that there is
// none.
bool hasFreeChamber(int channel, int chamber)
{
    if (hasCANChambers())
        chamber = channel + 1;
    for (int other = 0; other < base::channelCount(); ++other) {
        if (other != channel && shared().positions[other].EVchamber == chamber)
            return false;
    }
    return chamber > 0;
}

// A file of that name makes it taken, whatever its extension. A request for a random name isn't
// looked up.
RemoteCheckResult checkName(const QString &name)
{
    if (!checkTestName(name))
        return InvalidName;
    return asksForRandomName(name) || findFilesPolling(archiveFolder(), name + ".*").isEmpty() ? Possible
                                                                                               : NameTaken;
}

} // namespace

RemoteCheckResult CheckRemoteStartFile(int channel, const QString &testName, const QString &procedure,
                                       int chamber, float Crate)
{
    if (!shared().positions.has(channel))
        return NoSuchChannel;
    records::VBPositionData &position = shared().positions[channel];
    if (position.Stat != records::ChannelState::Available || base::isUnderMaintenance(channel))
        return ChannelBusy;
    const QString name = platform::trim(testName);
    const QString file = platform::trim(procedure);
    // Has to be asked before the names are used to look for files. Empty ones pass here.
    const auto leadsAstray = [](const QString &each) {
        return !each.isEmpty() && !platform::isPlainFileName(each);
    };
    if (leadsAstray(name) || leadsAstray(file))
        return InvalidName;
    if (!platform::fileExists(inProcedureFolder(file)))
        return NoProcedure;

    // Stored before the tree is compiled, as CheckProcedureTree gets only the channel to build its
    // target from. It stays whatever the answer is, and a value not above 0 becomes 0.
    position.CrateVal = Crate > 0 ? Crate : 0;
    const TreeCheck tree = CheckProcedureTree(channel, file);
    if (!tree.compiles)
        return DoesNotCompile;
    if (!tree.complete)
        return MissingCall;
    if (tree.usesChamber && !hasFreeChamber(channel, chamber))
        return NoChamber;
    return checkName(name);
}

} // namespace engine::start
