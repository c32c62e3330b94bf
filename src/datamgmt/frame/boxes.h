#pragma once

#include "platform/messages.h"
#include "platform/result.h"

// Message boxes for which the caller waits.
namespace datamgmt {

inline void tell(const QString &text, platform::Severity severity = platform::Severity::None)
{
    platform::ask({.text = text, .severity = severity});
}

inline bool agreed(const QString &question)
{
    using platform::Button;
    return platform::ask({.text = question,
                          .severity = platform::Severity::Question,
                          .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

// Tells why, when it has not.
template<typename T>
bool succeeded(const Result<T> &outcome)
{
    if (!outcome)
        tell(outcome.error(), platform::Severity::Error);
    return outcome.has_value();
}

} // namespace datamgmt
