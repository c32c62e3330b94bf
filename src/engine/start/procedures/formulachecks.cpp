#include "engine/start/procedures/formulachecks.h"

#include "engine/start/compiler/events.h"

namespace engine::start {
namespace {

bool isOwnCRate(const formats::Item &item)
{
    return item.kind == formats::ItemKind::Rate && item.rate == formats::RateKind::CRate && item.channel == 0;
}

tl::unexpected<Refusal> refusalOfStep(int step, QString sentence)
{
    return tl::unexpected(
        Refusal{.events = {CompileEvent::CouldNotCompile}, .step = step, .sentence = std::move(sentence)});
}

} // namespace

bool namesCRate(const StepFormula &formula)
{
    const Result<std::vector<formats::Item>> items = itemsOf(formula);
    return items && std::ranges::any_of(*items, isOwnCRate);
}

Refusable<void> checkLostParts(const ProcedureFile &procedure)
{
    Refusable<void> checked;
    const auto isWhole = [&](const ProcedureFile &file, int row) {
        if (const QString &lost = file.lostParts[row]; !lost.isEmpty())
            checked = refusalOfStep(row, QString("In %1 %2").arg(file.name, lost));
        return checked.has_value();
    };
    std::ignore = walkCallTree(procedure, isWhole); // the load itself tells of a file that can't be read
    return checked;
}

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

Refusable<void> checkCRate(const ProcedureFile &procedure, float rate)
{
    Refusable<void> checked;
    const auto hasItsRate = [&](const ProcedureFile &file, int row) {
        const auto formula = std::ranges::find_if(file.formulas[row], namesCRate);
        if (formula != file.formulas[row].end())
            checked = refusalOfStep(row, QString("\"%1\" in %2 needs a C-rate. Enter one at the start.")
                                             .arg(formula->text, file.name));
        return checked.has_value();
    };
    if (rate <= 0)
        std::ignore =
            walkCallTree(procedure, hasItsRate); // the load itself tells of a file that can't be read
    return checked;
}

} // namespace engine::start
