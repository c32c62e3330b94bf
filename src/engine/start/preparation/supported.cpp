#include "engine/start/preparation/supported.h"

#include "engine/link/vocabulary.h"
#include "engine/start/compiler/events.h"
#include "engine/start/compiler/kinds.h"
#include "platform/text.h"

namespace engine::start {
namespace {

using namespace records;
using link::isOneOf;

QString named(const char *what, const Text8<8> &name)
{
    return QString("The %1 \"%2\"").arg(what, platform::trimmedText(name));
}

// Empty when all of the step is served.
QString unservedIn(const StepParam &step)
{
    if (isOneOf(stepKindOf(step), StepKind::Chamber, StepKind::Analyzer, StepKind::CellBalance)
        || textOf(step.SType) == analyzerAlias)
        return named("step type", step.SType);
    if (platform::trimmedText(step.Limit[0].Mode) == u"CAN")
        return "A limit from a CAN signal";
    if (std::ranges::any_of(step.Ends, isCanEnd))
        return "An end condition on a CAN signal";
    for (const ReportParam &report : step.Report) {
        if (isOneOf(endKindOf(report.SType), EndKind::SendCan, EndKind::SendMail,
                    EndKind::SetChamberTemperature))
            return named("report", report.SType);
    }
    return {};
}

} // namespace

Refusable<void> checkDevicesAreServed(const ProcedureFile &procedure)
{
    Refusable<void> result;
    const Result<TreeFindings> walked = walkCallTree(procedure, [&](const ProcedureFile &file, int row) {
        if (const QString what = row > 0 ? unservedIn(file.rows[row]) : QString(); !what.isEmpty()) {
            const QString place = file.name == procedure.name ? QString() : " in " + file.name;
            result = tl::unexpected(Refusal{.events = {CompileEvent::CouldNotCompile},
                                            .step = row,
                                            .sentence = notSupported(what + place)});
        }
        return result.has_value();
    });
    return walked ? result : refusal(CompileEvent::CouldNotCompile, walked.error());
}

} // namespace engine::start
