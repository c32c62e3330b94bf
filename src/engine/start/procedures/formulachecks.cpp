/*
 * Turns texts that can't work into refusals that name the step. Apart from checkFormulas, which
 * reads only the given procedure, the checks walk the call tree with a visitor that returns false
 * at the first complaint. Those that look at single formulas share checkTree and only supply the
 * sentence, in which %1 becomes the formula and %2 the file.
 */
#include "engine/start/procedures/formulachecks.h"

#include "engine/base/state/shared.h"
#include "engine/start/compiler/conditions/pulse.h"
#include "engine/start/compiler/events.h"
#include "engine/start/preparation/channeltarget.h"
#include "platform/texts/text.h"
#include "records/system.h"

namespace engine::start {
namespace {

using formats::RateKind;

// Channel 0 in an item stands for the channel that runs the test; a rate of a channel named by its
// number isn't checked here.
bool isOwnRate(const formats::Item &item)
{
    return item.kind == formats::ItemKind::Rate && item.channel == 0;
}

bool isOwnCRate(const formats::Item &item)
{
    return isOwnRate(item) && item.rate == RateKind::CRate;
}

tl::unexpected<Refusal> refusalOfStep(int step, QString sentence)
{
    return tl::unexpected(
        Refusal{.events = {CompileEvent::CouldNotCompile}, .step = step, .sentence = std::move(sentence)});
}

// Checks the formulas of the procedure and of all that it calls. `complaintAbout` says what is wrong with a
// formula, or nothing.
Refusable<void> checkTree(const ProcedureFile &procedure, const auto &complaintAbout)
{
    Refusable<void> checked;
    const auto isFine = [&](const ProcedureFile &file, int row) {
        for (const StepFormula &formula : file.formulas[row]) {
            const QString complaint = complaintAbout(file.rows[row], formula);
            // The rest of the row's formulas are still asked, but the first complaint is kept.
            // Both texts go in with one call, so that a percent sign in the formula isn't taken
            // for a place to fill.
            if (!complaint.isEmpty() && checked)
                checked = refusalOfStep(row, complaint.arg(formula.text, file.name));
        }
        return checked.has_value();
    };
    std::ignore = walkCallTree(procedure, isFine); // the load itself tells of a file that can't be read
    return checked;
}

// True only if nothing is left that could end the pulse: it has a second level, its first own end
// is blank, no limit is a voltage, and it has no interval. A single one of these, such as a
// voltage limit, is enough to let it pass.
bool isEndless(const CompileTarget &target, const records::StepParam &step)
{
    constexpr std::size_t onTime = 1, firstOwnEnd = 5;
    const bool hasTwoLevels = isPulse(stepKindOf(step)) && !isBlank(step.Ends[onTime].SType);
    const auto isVoltageEnd = [](const records::LimitParam &limit) {
        return LimitModeIndex(limit.Mode) == LimitMode::Voltage;
    };
    return hasTwoLevels && isBlank(step.Ends[firstOwnEnd].SType)
           && std::ranges::none_of(step.Limit, isVoltageEnd)
           && lacksInterval({.target = target, .Step = step});
}

// Levels can follow a formula only where SystemType is 0, and there only as a current or a power.
bool followsFormula(const records::StepParam &pulse)
{
    const LimitMode mode = LimitModeIndex(pulse.Mode);
    return base::settings().SystemType == 0 && (mode == LimitMode::Current || mode == LimitMode::Power);
}

} // namespace

bool namesCRate(const StepFormula &formula)
{
    // A formula that can't be read counts as naming none; checkFormulas is the one that complains
    // of it.
    const Result<std::vector<formats::Item>> items = itemsOf(formula);
    return items && std::ranges::any_of(*items, isOwnCRate);
}

Refusable<void> checkLostParts(const ProcedureFile &procedure)
{
    Refusable<void> checked;
    const auto isWhole = [&](const ProcedureFile &file, int row) {
        // The visitor returns false right after this, so a later row can't replace the refusal.
        if (const QString &lost = file.lostParts[row]; !lost.isEmpty())
            checked = refusalOfStep(row, QString("In %1 %2").arg(file.name, lost));
        return checked.has_value();
    };
    std::ignore = walkCallTree(procedure, isWhole); // the load itself tells of a file that can't be read
    return checked;
}

Refusable<void> checkFormulas(const ProcedureFile &procedure)
{
    // Starts behind the header in row 0.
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
    // A rate of 0 means that none was entered; with one, no formula needs to be looked at.
    if (rate > 0)
        return {};
    return checkTree(procedure, [](const records::StepParam &, const StepFormula &formula) {
        return namesCRate(formula) ? QString("\"%1\" in %2 needs a C-rate. Enter one at the start.")
                                   : QString();
    });
}

Refusable<void> checkEnteredValues(int channel, const ProcedureFile &procedure, bool hasEnteredMass)
{
    // A C-rate is left to checkCRate, which knows the entered rate. Without hasEnteredMass a mass
    // of 0 is passed over, but any other own rate of 0 still counts as missing.
    const auto isMissing = [=](const formats::Item &item) {
        return isOwnRate(item) && item.rate != RateKind::CRate
               && (hasEnteredMass || item.rate != RateKind::Mass) && enteredValue(channel, item.rate) == 0;
    };
    return checkTree(procedure, [&](const records::StepParam &, const StepFormula &formula) {
        // An unreadable formula gives an empty list and so no complaint here.
        const auto items = itemsOf(formula).value_or(std::vector<formats::Item>());
        const auto missing = std::ranges::find_if(items, isMissing);
        if (missing == items.end())
            return QString();
        if (missing->rate == RateKind::Mass)
            return QString("\"%1\" in %2 needs the mass of the cell. Enter it at the start (\"Use specific "
                           "capacity\", in a start list \"Weight\").");
        return "\"%1\" in %2 needs " + missing->text
               + ", which no start enters. Write the number in its place.";
    });
}

Refusable<void> checkPulseEnds(const CompileTarget &target, const ProcedureFile &procedure)
{
    Refusable<void> checked;
    const auto ends = [&](const ProcedureFile &file, int row) {
        // The header is no pulse, whatever its fields hold.
        if (row != 0 && isEndless(target, file.rows[row]))
            checked = refusalOfStep(row, "Without a Report Interval nothing ends this pulse");
        return checked.has_value();
    };
    std::ignore = walkCallTree(procedure, ends); // the load itself tells of a file that can't be read
    return checked;
}

Refusable<void> checkPulseFormulas(const ProcedureFile &procedure)
{
    return checkTree(procedure, [](const records::StepParam &step, const StepFormula &formula) {
        // Concerns set points only; formulas of other uses in the same pulse pass. Where
        // SystemType is 0, a formula for a current pulse is accepted and one for a voltage pulse
        // refused; on other types both are refused.
        const bool isIgnored =
            formula.use == StepFormula::SetPoints && isPulse(stepKindOf(step)) && !followsFormula(step);
        return isIgnored ? QString("The pulse in %2 can't follow \"%1\" on this tester. Enter numbers.")
                         : QString();
    });
}

Refusable<void> checkFunctions(const ProcedureFile &procedure)
{
    // Other system types skip the walk, as the restriction to currents holds for type 5 alone.
    if (base::settings().SystemType != 5)
        return {};
    return checkTree(procedure, [](const records::StepParam &, const StepFormula &formula) {
        return formula.setsMoreThanCurrent
                   ? QString("On this tester only a current can follow a function, but not all of \"%1\" in "
                             "%2. Enter a number for the rest, and the same one as its initial value.")
                   : QString();
    });
}

} // namespace engine::start
