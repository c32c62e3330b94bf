#pragma once

#include "platform/messages.h"

// What the setup windows tell and ask.
namespace formation {

using platform::complain;
using platform::confirmCarefully; // for what reaches running trays or replaces a file
using platform::inform;

inline bool isAccepted(const QString &text)
{
    using platform::Button;
    return platform::ask({.text = text,
                          .severity = platform::Severity::Question,
                          .buttons = {Button::Ok, Button::Cancel},
                          .careful = true})
           == Button::Ok;
}

} // namespace formation
