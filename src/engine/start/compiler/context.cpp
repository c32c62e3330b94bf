#include "engine/start/compiler/context.h"

#include "engine/link/vocabulary.h"

namespace engine::start {

int stepKindOf(const records::StepParam &step)
{
    return link::StepTypeCode(platform::fieldText(step.SType));
}

int endKindOf(const records::Text8<8> &name)
{
    return link::EndTypeCode(platform::fieldText(name));
}

int operatorOf(const records::EndParam &end)
{
    // Searched as a whole, not group by group: "=  " is found across the border of "<= " and counts as that.
    constexpr std::string_view operators = " = >= <=  +  - <pk>vy+d1-d1>* <* +d2-d2    < >d1<d1";
    const std::size_t position = operators.find(std::string_view(end.Oper.data(), end.Oper.size()));
    return position == std::string_view::npos ? Operator::Equal : int(position / end.Oper.size()) + 1;
}

} // namespace engine::start
