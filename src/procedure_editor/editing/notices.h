#pragma once

#include "platform/messages.h"

// The editor's message boxes. Each waits until it is answered.
namespace editor {

inline void inform(const QString &text)
{
    platform::ask({.text = text, .severity = platform::Severity::Information});
}

inline void warn(const QString &text)
{
    platform::ask({.text = text, .severity = platform::Severity::Warning});
}

inline void complain(const QString &text)
{
    platform::ask({.text = text, .severity = platform::Severity::Error});
}

// Something is lost by a Yes.
inline bool confirm(const QString &text, platform::Severity severity = platform::Severity::Warning,
                    platform::Button refusal = platform::Button::No)
{
    constexpr auto yes = platform::Button::Yes;
    return platform::ask({.text = text, .severity = severity, .buttons = {yes, refusal}, .careful = true})
           == yes;
}

} // namespace editor
