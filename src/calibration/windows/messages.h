#pragma once

#include "platform/messages.h"

namespace calibration {

inline void tell(const QString &text, platform::Severity severity = platform::Severity::Information)
{
    platform::ask({.text = text, .severity = severity});
}

inline void warn(const QString &text)
{
    tell(text, platform::Severity::Warning);
}

inline void tellError(const QString &text)
{
    tell(text, platform::Severity::Error);
}

inline bool confirm(const QString &text)
{
    using platform::Button;
    return platform::ask(
               {.text = text, .severity = platform::Severity::Question, .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

} // namespace calibration
