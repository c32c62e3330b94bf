/*
 * Refuses, by fixed lists of kinds, what lies outside the supported set. One checkSupported judges
 * the channel's system and board, the other a single step. For a step, its kind decides how much
 * is read: an End step passes at once, a Rest step has only its conditions checked, and a charge
 * or discharge step has its set point and limits checked first. A refusal names the first thing
 * found.
 */
#include "engine/start/compiler/supported.h"

#include "engine/start/compiler/context.h"
#include "engine/start/compiler/ranges.h"

namespace engine::start {
namespace {

using namespace records;

// A kind added to one of these lists passes the gate at once, so the compiler must be able to
// encode it beforehand.
constexpr int stepKinds[] = {StepKind::Charge, StepKind::Discharge, StepKind::Rest, StepKind::End};
constexpr int endKinds[] = {EndKind::StepTime, EndKind::TestTime, EndKind::Current, EndKind::Voltage};
constexpr int reportKinds[] = {EndKind::StepTime, EndKind::TestTime, EndKind::Current, EndKind::Voltage,
                               EndKind::NoReport};
constexpr int boardTypes[] = {0, 1, 2, 3, 4, 6, 7};

bool isAmong(int value, std::span<const int> values)
{
    return std::ranges::find(values, value) != values.end();
}

tl::unexpected<Refusal> unsupported(const QString &what)
{
    return refusal(notSupported(what));
}

tl::unexpected<Refusal> unsupported(const char *what, std::span<const char> name)
{
    return unsupported(QString("The %1 \"%2\"").arg(what, platform::trimmedText(name)));
}

// An unused row may be blank or may name the None kind.
bool isUnused(const Text8<8> &type)
{
    return isBlank(type) || endKindOf(type) == EndKind::None;
}

Refusable<void> checkSetpoints(const StepParam &step)
{
    if (LimitModeIndex(step.Mode) == LimitMode::None)
        return unsupported("mode", step.Mode);
    // A leading "~" is refused before the limits are looked at.
    if (step.Value[0] == '~')
        return unsupported("set point", step.Value);
    for (const LimitParam &limit : step.Limit) {
        // Both texts must be blank for a row to be skipped. A value without a mode goes on and is
        // refused as an unknown limit type.
        if (isBlank(limit.Mode) && isBlank(limit.Value))
            continue;
        if (LimitModeIndex(limit.Mode) == LimitMode::None)
            return unsupported("limit type", limit.Mode);
        // Compares addresses, so it is the place that counts and not the number of limits: a
        // filled last row is refused even when the rows before it are blank.
        if (&limit == &step.Limit.back())
            return unsupported("A fourth limit");
    }
    return {};
}

// A user library decides when such a rest ends.
bool isExternalRest(const StepParam &step)
{
    const QString texts = platform::fieldText(step.Mode) + platform::fieldText(step.Value);
    return texts.contains(u"EXTERNAL", Qt::CaseInsensitive) || texts.contains(u'|');
}

Refusable<void> checkConditions(const StepParam &step)
{
    for (const EndParam &end : step.Ends) {
        // Tested before the type, so this bit is refused even in a row that is otherwise unused.
        if (end.aiId & 1)
            return unsupported("An end condition on a CAN signal");
        // Goes on to the next row, unlike checkTexts, which stops at a blank one. An unsupported
        // end behind a gap is still found.
        if (isUnused(end.SType))
            continue;
        if (!isAmong(endKindOf(end.SType), endKinds))
            return unsupported("end condition", end.SType);
        // Relies on the order of the Operator values: whatever comes after Minus is refused.
        if (operatorOf(end) > Operator::Minus)
            return unsupported("operator", end.Oper);
    }
    for (const ReportParam &report : step.Report) {
        if (!isUnused(report.SType) && !isAmong(endKindOf(report.SType), reportKinds))
            return unsupported("report", report.SType);
    }
    return {};
}

} // namespace

Refusable<void> checkSupported(const CompileTarget &target)
{
    if (target.settings.SystemType != 0)
        return unsupported(QString("System type %1").arg(target.settings.SystemType));
    if (!isAmong(target.board.brdType, boardTypes))
        return unsupported(QString("Board type %1").arg(target.board.brdType));
    if (target.board.SpecialRange == SpecialRange::HyperSwitching)
        return unsupported("Hyper switching");
    return {};
}

Refusable<void> checkSupported(const StepParam &step)
{
    const int kind = stepKindOf(step);
    if (!isAmong(kind, stepKinds))
        return unsupported("step type", step.SType);
    // The conditions of an End step aren't read, so nothing in them can cause a refusal.
    if (kind == StepKind::End)
        return {};
    if (kind == StepKind::Rest)
        return isExternalRest(step) ? unsupported("An external rest step") : checkConditions(step);
    // The conditions are checked only if the set points pass.
    return checkSetpoints(step).and_then([&] { return checkConditions(step); });
}

} // namespace engine::start
