/*
 * Finds the EMLP step of a procedure, reads its pulse profile file and checks it or brings it to
 * the channel's board. CheckEmlpSteps works on a procedure file before it runs, while the other
 * two work on the channel's procedure rows, which must be in place by then. Both go through
 * prepareProfile, which also keeps the profile per channel for emlpProfileOf; LoadEmlpProfile
 * alone writes the table to the board.
 */
#include "engine/start/pulses/channelprofile.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/channelmemory.h"
#include "engine/start/compiler/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/pulses/emlpsteps.h"
#include "platform/files/files.h"

#include <map>

namespace engine::start {
namespace {

using namespace records;
using Lines = std::optional<QStringList>;

constinit UnitOf<std::map<int, EmlpProfile>> profiles;

// Nothing when there is no such file.
Result<Lines> readProfile(std::optional<int> channel, const QString &name)
{
    return calledFile(channel, platform::trim(name) + pulseProfileExtension)
        .map([](const std::optional<QByteArray> &content) {
            // Keeps a file that doesn't exist apart from an empty one, which gives a list.
            return content ? Lines(platform::decodeLines(*content)) : Lines();
        });
}

// Keeps the profile and returns the board's table of it; nothing without such a step or its file.
Result<std::optional<QByteArray>> prepareProfile(int channel)
{
    if (base::settings().SystemType != 0 || !link::isPulseBoard(link::boardOf(channel)))
        return std::nullopt;
    const base::ProcRows &rows = base::procRows(channel);
    int row = 1;
    while (rows.legacy.has(row) && !isBlank(rows.legacy[row].SType) && !isEmlp(stepKindOf(rows.legacy[row])))
        ++row;
    // The search may have ended at the last row, at a blank one or at an EMLP step, so the row has
    // to be tested again.
    if (!rows.legacy.has(row) || !isEmlp(stepKindOf(rows.legacy[row])))
        return std::nullopt;

    return readProfile(channel, rows.text[row].Value)
        .map([&](const Lines &lines) -> std::optional<QByteArray> {
            // Returns before the kept profile is touched, so it goes on matching what the board
            // holds.
            if (!lines)
                return std::nullopt;
            // An end voltage that can't be read counts as 0.
            const double endVoltage = platform::parseFloat(rows.text[row].Ends[0].Value).value_or(0);
            const EmlpOutput output(base::shared().chParms[channel], rows.legacy[row]);
            PreparedProfile prepared = prepareEmlpProfile(*lines, output, endVoltage);
            (*profiles)[channel] = std::move(prepared.profile);
            return prepared.table;
        });
}

} // namespace

Unit &emlpProfilesUnit()
{
    return profiles;
}

const EmlpProfile &emlpProfileOf(int channel)
{
    // A channel without a profile gets an empty one. The reference stays good, but its content
    // changes with the next load.
    return (*profiles)[channel];
}

Refusable<void> CheckEmlpSteps(const CompileTarget &target, const ProcedureFile &procedure)
{
    if (!target.isSystem(0))
        return {};
    Refusable<void> result;
    const Result<TreeFindings> walked = walkCallTree(procedure, [&](const ProcedureFile &file, int row) {
        if (!isEmlp(stepKindOf(file.rows[row])))
            return true;
        // The channel is that of the root procedure, even for a step in a called one.
        const Result<Lines> profile = readProfile(procedure.channel, file.pulseProfiles[row]);
        result = profile ? checkEmlpStep(target, StepImage(file.steps(), file.pulseProfiles), row, *profile)
                         : refusal(CompileEvent::CouldNotCompile, profile.error());
        // Ends the walk, so later EMLP steps go unchecked. The walk counts as successful all the
        // same, and the step's verdict is in result.
        return false;
    });
    return walked ? result : refusal(CompileEvent::CouldNotCompile, walked.error());
}

Result<void> LoadEmlpProfile(int channel)
{
    return prepareProfile(channel).and_then([&](const std::optional<QByteArray> &table) {
        return table ? WriteChannelMemory(channel, *table, MemoryArea::PulseProfile) : Result<void>();
    });
}

Result<void> takeUpEmlpProfile(int channel)
{
    return prepareProfile(channel).map([](const std::optional<QByteArray> &) {});
}

} // namespace engine::start
