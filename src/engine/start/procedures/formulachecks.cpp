#include "engine/start/procedures/formulachecks.h"

#include "engine/start/compiler/events.h"

namespace engine::start {
namespace {

tl::unexpected<Refusal> refusalOfStep(int step, QString sentence)
{
    return tl::unexpected(
        Refusal{.events = {CompileEvent::CouldNotCompile}, .step = step, .sentence = std::move(sentence)});
}

} // namespace

Refusable<void> checkFormulas(const ProcedureFile &procedure)
{
    for (int row = 1; row < std::ssize(procedure.rows); ++row) {
        for (const StepFormula &formula : procedure.formulas[row]) {
            if (const Result<QString> read = readFormula(formula); !read)
                return refusalOfStep(row, read.error());
        }
    }
    return {};
}

} // namespace engine::start
