#pragma once

#include "platform/result.h"

#include <memory>

namespace platform {

// Keeps the machine from suspending until the last copy is gone or the process has ended.
class SleepInhibitor
{
public:
    // `who` and `why` are shown to whoever asks for the sleep. Fails where no logind runs or it refuses.
    static Result<SleepInhibitor> acquire(const QString &who, const QString &why);

private:
    std::shared_ptr<void> m_lock;
};

} // namespace platform
