#pragma once

#include "platform/messages.h"
#include "platform/result.h"

// Message boxes with an OK button, for which the caller waits.
namespace viewer {

inline void tell(const QString &text, platform::Severity severity = platform::Severity::None)
{
    platform::ask({.text = text, .severity = severity});
}

inline void inform(const QString &text)
{
    tell(text, platform::Severity::Information);
}

// Tells why, when it has not.
template<typename T>
bool succeeded(const Result<T> &outcome)
{
    if (!outcome)
        tell(outcome.error(), platform::Severity::Error);
    return outcome.has_value();
}

} // namespace viewer
