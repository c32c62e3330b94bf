/*
 * Finds out whether a procedure, or one that it calls, has an FRA step, and refuses such a
 * procedure where the channel's analyzer can't be driven. Both functions walk the call tree with
 * isOtherStep, whose false ends the walk and shows as `stopped`.
 */
#include "engine/start/preparation/analyzersteps.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/start/compiler/events.h"
#include "engine/start/compiler/kinds.h"

namespace engine::start {
namespace {

bool isOtherStep(const ProcedureFile &file, int row)
{
    return row == 0 || textOf(file.rows[row].SType) != analyzerAlias;
}

} // namespace

Result<bool> hasAnalyzerStep(const QString &name)
{
    return walkCallTree(name, isOtherStep).map(&TreeFindings::stopped);
}

Refusable<void> checkAnalyzerIsDriven(int channel, const ProcedureFile &procedure)
{
    const QString reason = neighbours::instruments().whyNoAnalyzer(channel);
    if (reason.isEmpty())
        return {};
    // A tree that can't be walked is refused as well, with the walk's own error, since it can't be
    // shown to lack an FRA step.
    const Result<TreeFindings> walked = walkCallTree(procedure, isOtherStep);
    if (walked && !walked->stopped)
        return {};
    return refusal(CompileEvent::CouldNotCompile,
                   walked ? "The procedure has an FRA step. " + reason : walked.error());
}

} // namespace engine::start
