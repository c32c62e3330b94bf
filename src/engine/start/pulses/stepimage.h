#pragma once

#include "engine/start/compiler/kinds.h"
#include "engine/start/request/refusal.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/stepparam.h"

namespace engine::start {

// A procedure's steps by their numbers. One that it doesn't have reads as empty.
class StepImage
{
public:
    explicit StepImage(std::span<const records::StepParam> steps) : m_steps(steps) {}

    int count() const { return int(m_steps.size()); }
    int kind(int number) const { return stepKindOf((*this)[number]); }

    const records::StepParam &operator[](int number) const
    {
        static constexpr records::StepParam empty{};
        return number >= 1 && number <= count() ? m_steps[number - 1] : empty;
    }

private:
    std::span<const records::StepParam> m_steps;
};

// 0 unless the text is a whole number.
inline int gotoStepOf(const records::EndParam &end)
{
    return isBlank(end.Step) ? 0 : platform::parseInt(platform::trimmedText(end.Step)).value_or(0);
}

inline tl::unexpected<Refusal> refusalAt(int step, int event)
{
    return tl::unexpected(Refusal{.events = {event}, .step = step});
}

} // namespace engine::start
