/*
 * Walks a procedure and all that it calls, and turns the first step with a mail report into a
 * refusal. The visitor leaves the refusal in `result` and returns false, which ends the walk.
 */
#include "engine/start/preparation/supported.h"

#include "engine/start/compiler/events.h"
#include "engine/start/compiler/kinds.h"
#include "platform/text.h"

namespace engine::start {
namespace {

using namespace records;

QString named(const char *what, const Text8<8> &name)
{
    return QString("The %1 \"%2\"").arg(what, platform::trimmedText(name));
}

// Empty when all of the step is served.
QString unservedIn(const StepParam &step)
{
    for (const ReportParam &report : step.Report) {
        if (endKindOf(report.SType) == EndKind::SendMail)
            return named("report", report.SType);
    }
    return {};
}

} // namespace

Refusable<void> checkDevicesAreServed(const ProcedureFile &procedure)
{
    Refusable<void> result;
    const Result<TreeFindings> walked = walkCallTree(procedure, [&](const ProcedureFile &file, int row) {
        // Row 0 is the header, not a step, so it passes unchecked.
        if (const QString what = row > 0 ? unservedIn(file.rows[row]) : QString(); !what.isEmpty()) {
            const QString place = file.name == procedure.name ? QString() : " in " + file.name;
            result = tl::unexpected(Refusal{.events = {CompileEvent::CouldNotCompile},
                                            .step = row,
                                            .sentence = notSupported(what + place)});
        }
        return result.has_value();
    });
    // A walk that fails hasn't seen every step, so its error becomes a refusal instead of letting
    // the procedure through.
    return walked ? result : refusal(CompileEvent::CouldNotCompile, walked.error());
}

} // namespace engine::start
