#pragma once

#include "engine/start/compiler/kinds.h"
#include "engine/start/request/refusal.h"
#include "formats/procedure/fixedrows.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/stepparam.h"

namespace engine::start {

// A procedure's steps by their numbers. One that it doesn't have reads as empty.
class StepImage
{
public:
    // `profiles` are the pulse profiles as ProcedureFile has them: a record may hold only the beginning.
    explicit StepImage(std::span<const records::StepParam> steps, std::span<const QString> profiles = {})
        : m_steps(steps), m_profiles(profiles)
    {}

    int count() const { return int(m_steps.size()); }
    int kind(int number) const { return stepKindOf((*this)[number]); }

    const records::StepParam &operator[](int number) const
    {
        static constexpr records::StepParam empty{};
        return number >= 1 && number <= count() ? m_steps[number - 1] : empty;
    }

    QString profileOf(int number) const
    {
        return m_profiles.empty() ? formats::fileNameIn((*this)[number]) : m_profiles[number];
    }

private:
    std::span<const records::StepParam> m_steps;
    std::span<const QString> m_profiles;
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
