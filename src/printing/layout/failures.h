#pragma once

#include "platform/messages.h"

#include <exception>

namespace printing {

inline void tell(const QString &text)
{
    platform::ask({text});
}

inline void tellFailure(const QString &reason)
{
    platform::ask({.text = "Error: " + reason, .severity = platform::Severity::Error});
}

// For work that runs a program's event handlers: whatever they throw, the job comes to its end.
template<typename Work>
void tellingOfExceptions(const char *message, Work &&work)
{
    try {
        work();
    } catch (const std::exception &exception) {
        tell(message ? message : exception.what());
    }
}

} // namespace printing
