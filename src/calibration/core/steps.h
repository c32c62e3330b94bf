#pragma once

#include "platform/question.h"
#include "platform/result.h"
#include "platform/time/sequence.h"

// What a run waits for, as steps of its one sequence. Clearing that ends the run at once, whatever it waits
// for: a pause, a device or the operator, whose question disappears. Nobody is told any more.
namespace calibration {

using platform::Sequence;

template<typename Value>
using Take = std::function<void(const Value &)>;
using Done = Take<Result<void>>;

// Goes on when what `start` has begun reports its outcome. `take` runs as a step: it may add more of them, or
// clear the sequence.
template<typename Value>
void await(Sequence &steps, std::function<void(Take<Value>)> start, Take<Value> take)
{
    const auto outcome = std::make_shared<std::optional<Value>>();
    steps.then([=, start = std::move(start)] { start([=](const Value &value) { *outcome = value; }); });
    steps.until([=] { return outcome->has_value(); });
    steps.then([=, take = std::move(take)] { take(**outcome); });
}

inline void ask(Sequence &steps, const platform::Message &message, Take<platform::Answer> take = {})
{
    const auto question = std::make_shared<platform::Question>(); // the steps own it
    await<platform::Answer>(
        steps, [=](const auto &answered) { question->ask(message, answered); },
        [question, take = std::move(take)](const platform::Answer &answer) {
            if (take)
                take(answer);
        });
}

} // namespace calibration
