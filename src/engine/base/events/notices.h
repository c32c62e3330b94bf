#pragma once

#include "platform/messages.h"
#include "platform/result.h"

// What the windows tell the operator. Nobody waits for the answer.
namespace engine::base {

inline void inform(const QString &text)
{
    platform::notify({.text = text, .severity = platform::Severity::Information});
}

inline void warn(const QString &text)
{
    platform::notify({.text = text, .severity = platform::Severity::Warning});
}

// Returns whether it went well, or else tells why not.
template<typename T>
bool orWarn(const Result<T> &outcome)
{
    if (!outcome)
        warn(outcome.error());
    return outcome.has_value();
}

} // namespace engine::base
