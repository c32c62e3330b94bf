/*
 * Translates the fixed-width names in a step into codes, mostly by their position in a table or
 * string, so the order of those tables is part of the contract. Names that are not found become
 * Unknown for ends, Equal for operators and None for limit modes. The two battery checks at the
 * end build on these lookups.
 */
#include "engine/start/compiler/kinds.h"

#include "engine/link/vocabulary.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"

namespace engine::start {

namespace EndKind = records::EndKind;

namespace {

// Stops the build if the name table and the step kinds differ in length. It does not notice a
// changed order.
static_assert(StepKind::SmbRefresh + 1 == link::stepTypeNames.size());

using Name = std::array<char16_t, 8>;

// On the stack: a step has 25 names, and each is looked up more than once.
Name widened(const records::Text8<8> &field)
{
    Name name;
    // Through unsigned char, 0xE9 stays 0x00E9; a signed char would widen to 0xFFE9 and match
    // nothing.
    std::ranges::transform(field, name.begin(), [](unsigned char character) { return character; });
    return name;
}

} // namespace

int stepKindOf(const records::Text8<8> &name)
{
    return link::StepTypeCode(widened(name));
}

int endKindOf(const records::Text8<8> &name)
{
    const auto found = std::ranges::find(records::endTypeNames, QStringView(widened(name)));
    return isBlank(name) || found == records::endTypeNames.end() ? EndKind::Unknown
                                                                 : int(found - records::endTypeNames.begin());
}

int operatorOf(const records::EndParam &end)
{
    // Searched as a whole, not group by group: "=  " is found across the border of "<= " and counts as that.
    constexpr std::string_view operators = " = >= <=  +  - <pk>vy+d1-d1>* <* +d2-d2    < >d1<d1";
    // ">= " is found at 3 and gives 3 / 3 + 1 = 2, AtLeast; "=  " is found at 7 and gives 3,
    // AtMost.
    const std::size_t position = operators.find(textOf(end.Oper));
    return position == std::string_view::npos ? Operator::Equal : int(position / end.Oper.size()) + 1;
}

LimitMode LimitModeIndex(const records::Text8<8> &text)
{
    if (isBlank(text))
        return LimitMode::None;
    const QString name = platform::trimmedText(text);
    // Index 0 is skipped because it stands for None, the result when nothing matches.
    for (std::size_t index = 1; index < link::limitModeNames.size(); ++index) {
        if (name == link::limitModeNames[index].trimmed())
            return LimitMode(index);
    }
    return LimitMode::None;
}

bool awaitsBattery(const records::StepParam &step)
{
    // A mode text that is not recognized counts as None here, just like a blank one.
    return stepKindOf(step) == StepKind::SmbCharge && LimitModeIndex(step.Mode) == LimitMode::None;
}

bool endsByBatterysCurrent(const records::StepParam &step, int endKind, int oper)
{
    return link::isOneOf(endKind, EndKind::Current, EndKind::Power)
           && link::isOneOf(oper, Operator::AtMost, Operator::Plus, Operator::Minus) && awaitsBattery(step);
}

} // namespace engine::start
