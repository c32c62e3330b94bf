/*
 * Evaluates a channel's compiled formulas and carries out what they ask for: set points,
 * conditions, assignments and the chamber temperature. The formulas draw their values from a
 * ChannelItems, at times through a small adapter that changes only the answer to whether a value
 * has arrived. Assignments end in setUserVariable or setGlobalFlag, which also mark the positions
 * concerned and see to the saving.
 */
#include "engine/exec/expressions/evaluation.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/positions.h"
#include "engine/base/timing/profiling.h"
#include "engine/exec/expressions/librarysetpoints.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/supervision/chambers.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"

namespace engine::exec {
namespace {

using base::shared;
using formats::ItemKind;
using formats::Section;

enum ProfileSlot { SecondPassSlot = 62, ExternalSlot = 63, FunctionSlot = 64, ConditionSlot = 65 };

constexpr int storeFlagsPlace = 391;

// The value is stored or sent as a single.
Result<std::optional<double>> singleValueOf(const formats::Expression &expression, ChannelItems &items)
{
    Result<std::optional<double>> value = expression.evaluateIfKnown(items);
    // A value that is still unknown passes as 0 here and is returned as unknown. An infinite one
    // fails.
    if (value && std::abs(value->value_or(0)) > std::numeric_limits<float>::max())
        return failure("The value is too large.");
    return value;
}

// For set points, what the channel lacks has no value, in place of 0.
class SetPointItems final : public formats::ItemSource
{
public:
    explicit SetPointItems(ChannelItems &items) : m_items(items) {}

    std::optional<double> valueOf(const formats::Item &item) override { return m_items.valueOf(item); }
    bool hasArrived(const formats::Item &item) override
    {
        // ChannelItems calls a lacking item arrived, because its 0 is final. Asking hasItem first
        // keeps that 0 from becoming a set point.
        return hasItem(m_items.channel(), item) && m_items.hasArrived(item);
    }

private:
    ChannelItems &m_items;
};

// Gives values as if all devices of the channel had told theirs.
class PresentItems final : public formats::ItemSource
{
public:
    explicit PresentItems(int channel) : m_items(channel, shared().status[channel]) {}

    std::optional<double> valueOf(const formats::Item &item) override { return m_items.valueOf(item); }
    // A silent device counts as present, so only what the channel lacks leaves a set point without
    // a value.
    bool hasArrived(const formats::Item &item) override { return hasItem(m_items.channel(), item); }

private:
    ChannelItems m_items;
};

void markVariablesChanged(records::VBPositionData &position)
{
    position.Flags |= records::variablesChangedFlag;
}

// With 4.15 held and 4.2 new, Maximum keeps 4.2 and Minimum 4.15; any other section takes the new
// value. If one of the two is not a number, fmax and fmin return the other.
double keptOf(Section section, double held, double value)
{
    if (section == Section::Maximum)
        return std::fmax(held, value);
    return section == Section::Minimum ? std::fmin(held, value) : value;
}

} // namespace

Calculation CalcExpression(const formats::SetPointFormula &formula, ChannelItems &items, bool inPulse)
{
    const base::ProfileBracket bracket(formula.isExternal() ? ExternalSlot : FunctionSlot);
    // The library is given only the channel; inPulse doesn't reach it.
    if (formula.isExternal())
        return askUserLibrary(items.channel());
    SetPointItems source(items);
    const Result<formats::SetPointValues> values = formula.evaluate(source, inPulse);
    if (!values)
        return {.verdict = Verdict::Failed};
    return {.verdict = formula.hasStatements() ? Verdict::GoOn : Verdict::NothingGiven, .values = *values};
}

Result<bool> CalcBoolExpression(const formats::Expression &condition, ChannelItems &items)
{
    const base::ProfileBracket bracket(ConditionSlot);
    // A condition whose value is still unknown doesn't hold. Any value other than 0 does, negative
    // ones included.
    return condition.evaluateIfKnown(items).map([](auto value) { return value.value_or(0) != 0; });
}

bool canFollow(int channel, const formats::SetPointFormula &formula)
{
    PresentItems source(channel);
    const Result<formats::SetPointValues> values = formula.evaluate(source, false);
    // A formula that fails to evaluate passes here; the failure shows up when CalcExpression runs
    // it.
    return !values || values->isComplete();
}

Result<bool> SetVar(const formats::Assignment &assignment, ChannelItems &items)
{
    const Result<std::optional<double>> value = singleValueOf(assignment.value, items);
    if (!value)
        return failure(value.error());
    // A variable has not arrived while a late assignment to it is pending. This keeps a later
    // assignment from overtaking an earlier one.
    if (!*value || (assignment.target && !items.hasArrived(*assignment.target)))
        return false;
    if (!assignment.target)
        return true;

    const int channel = items.channel();
    const int number = assignment.target->number;
    markVariablesChanged(shared().positions[channel]);
    if (assignment.target->kind == ItemKind::Flag) {
        // The flag goes off only for a literal 0. An expression that works out to 0 still turns it
        // on.
        setGlobalFlag(number, !assignment.isLiteralZero);
    } else if (assignment.target->kind == ItemKind::Variable) {
        // The held value is read through userVariable, so a maximum is compared at full precision
        // and not against the rounded single.
        const double kept = keptOf(assignment.section, userVariable(channel, number), **value);
        setUserVariable(channel, number, float(kept));
        // Must match the single just stored, or userVariable would ignore it. A caller that sets
        // only the single leaves an old double behind, which is passed over as soon as the two
        // differ.
        procData(channel).exactVariables[std::size_t(number - 1)] = kept;
    }
    return true;
}

void setUserVariable(int channel, int number, float value)
{
    // Saves only on a real change, whereas the mark below is set every time.
    if (std::exchange(shared().positionExts[channel].VarF[number - 1], value) != value)
        base::storeExtensionSoon(channel);
    markVariablesChanged(shared().positions[channel]);
}

void setGlobalFlag(int number, bool on)
{
    // The flags belong to all channels, so every position is marked, even if the flag already
    // stands as wanted.
    std::ranges::for_each(shared().positions, markVariablesChanged);
    quint32 &flags = base::arrays().globalFlags;
    // Flag 1 is the lowest bit and flag 3 has the value 4, so `number` must lie within 1 to 32.
    const quint32 bit = 1u << (number - 1);
    if (bool(flags & bit) == on)
        return;
    // The bit is known to differ from what is wanted, so flipping it sets or clears it as needed.
    flags ^= bit;
    base::guarded(storeFlagsPlace, base::StoreGlobalFlags);
}

Result<void> SetEVChamber(const formats::Expression &temperature, ChannelItems &items)
{
    return singleValueOf(temperature, items).and_then([&](std::optional<double> value) -> Result<void> {
        // Without a value the chamber is left as it is and the call still succeeds, so the caller
        // can try again later.
        if (value && link::SetChannelChamberValue(items.channel(), float(*value)) != 0)
            return failure("The channel has no chamber.");
        return {};
    });
}

QString ParseSecond(const formats::SetPointFormula &formula, ChannelItems &items)
{
    const base::ProfileBracket bracket(SecondPassSlot);
    return formula.ParseSecond(items);
}

} // namespace engine::exec
