#pragma once

#include "platform/messages.h"

// What the setup windows tell and ask.
namespace formation {

inline void tell(const QString &text, platform::Severity severity = platform::Severity::Information)
{
    platform::ask({.text = text, .severity = severity});
}

inline void tellError(const QString &text)
{
    tell(text, platform::Severity::Error);
}

inline bool confirm(const QString &text)
{
    using platform::Button;
    return platform::ask({.text = text,
                          .severity = platform::Severity::Question,
                          .buttons = {Button::Ok, Button::Cancel},
                          .careful = true})
           == Button::Ok;
}

// For what reaches running trays or replaces a file.
inline bool isSure(const QString &text)
{
    using platform::Button;
    return platform::ask({.text = text,
                          .severity = platform::Severity::Warning,
                          .buttons = {Button::Yes, Button::No},
                          .careful = true})
           == Button::Yes;
}

} // namespace formation
