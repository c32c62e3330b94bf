#pragma once

#include "platform/messages.h"

#include <exception>

namespace printing {

using platform::tell;

inline void tellFailure(const QString &reason)
{
    platform::complain("Error: " + reason);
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
