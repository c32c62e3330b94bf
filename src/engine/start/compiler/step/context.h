#pragma once

#include "engine/link/vocabulary.h"
#include "engine/start/compiler/compiler.h"
#include "engine/start/compiler/events.h"
#include "platform/bytes.h"
#include "platform/texts/text.h"
#include "records/procedures/compiled.h"
#include "records/procedures/stepkind.h"
#include "records/procedures/stepparam.h"

namespace engine::start {

// What the phases of one step's compilation share.
struct StepCompileContext {
    const CompileTarget &target;
    records::StepParam Step; // a copy: some phases rewrite it
    int StepNumber = 0;
    bool WaveformMode = false;
    int LeastRange = 0; // for what formulas will set; 0: none does

    records::dlAlgParam StepAlg{};
    QByteArray EndArea; // this step's part of it

    int StepType = StepKind::None;
    int RangeCode = fullRangeCode;
    double StepRangeRatio = 1;
    float TickLength = 0;                 // hundredths of a second
    LimitMode ModeKind = LimitMode::None; // of a pulse, until its low level is encoded
    bool AmpsKMode = false;
    bool VoltageGeEnd = false;

    bool AutoRange() const { return RangeCode == autoRangeCode; }
    bool is(auto... kinds) const { return link::isOneOf(StepType, kinds...); }
    bool isComputed() const { return LeastRange != 0; } // by a formula, once the step runs
    LimitMode mode() const { return LimitModeIndex(Step.Mode); }
    double fullScale(Side side) const { return target.parameters(side).Imax / StepRangeRatio; }

    Refusable<double> value(std::span<const char> field) const
    {
        return isBlank(field) ? 0.0 : ParseStepValue(platform::fieldText(field), target.rates);
    }

    template<platform::Record T>
    void AppendToEndArea(const T &record)
    {
        EndArea.append(platform::bytesOf(record));
    }
};

inline double numberIn(std::span<const char> field)
{
    return isBlank(field) ? 0 : ParseLeadingNumber(platform::fieldText(field));
}

inline double timeIn(std::span<const char> field)
{
    return ParseHmsTime(platform::fieldText(field));
}

inline Refusable<void> refuseIf(bool broken, int event)
{
    return broken ? Refusable<void>(refusal(event)) : Refusable<void>();
}

// A rule as one line of a list.
struct Rule {
    bool broken;
    int event;
};

inline Refusable<void> firstBroken(std::initializer_list<Rule> rules)
{
    const auto rule = std::ranges::find(rules, true, &Rule::broken);
    return rule == rules.end() ? Refusable<void>() : refusal(rule->event);
}

} // namespace engine::start
