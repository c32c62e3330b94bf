#pragma once

#include <QtGlobal>

// One monotonic source in four shapes. Any thread may call; nothing locks or allocates.
namespace platform {

inline constexpr qint64 counterFrequency = 1'000'000'000;

qint64 counter(); // counterFrequency counts a second
qint64 counterUs();
quint64 tick64(); // milliseconds
quint32 tick32(); // the low half of tick64(), but never 0, which records use for "never"

void busyWaitUs(qint64 microseconds);
void sleepMs(qint64 milliseconds);

} // namespace platform
