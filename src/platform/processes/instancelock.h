#pragma once

#include "platform/result.h"

#include <memory>
#include <optional>

namespace platform {

// A name that one holder at a time has among all programs of the system; letter case is ignored.
// It is free again when the last copy of the lock is gone or its process has ended, however it ended.
class InstanceLock
{
public:
    // Nothing when somebody has it, in this process or another.
    static Result<std::optional<InstanceLock>> tryAcquire(const QString &name);
    // The same for a file, which programs with other homes may reach too. It is made when it is missing and
    // stays.
    static Result<std::optional<InstanceLock>> tryAcquireFile(const QString &path);
    // The same for a network adapter, among all programs that reach it, whatever their homes.
    static Result<std::optional<InstanceLock>> tryAcquireAdapter(const QString &name);

    // Looks without taking: a program that starts at this moment still gets its lock.
    static bool isHeld(const QString &name);

private:
    static Result<std::optional<InstanceLock>> acquire(const QByteArray &path, const QString &subject);

    std::shared_ptr<void> m_descriptor;
};

} // namespace platform
