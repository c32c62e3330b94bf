#pragma once

#include "platform/result.h"

// The PC and its operating system.
namespace platform {

struct SystemVersion {
    quint32 major = 0, minor = 0, build = 0; // of the kernel
    QString kernel;                          // "linux 6.1.0-18-amd64"
    QString description;                     // the product's name, and the kernel
};
SystemVersion systemVersion();

// In bytes; 0 for what the system doesn't tell.
struct MemoryStatus {
    quint64 total = 0, available = 0;
    quint64 swapTotal = 0, swapFree = 0;
    quint64 addressSpace = 0, addressSpaceFree = 0; // of this process
};
MemoryStatus memoryStatus();

// The program that the user has chosen as screen saver; empty when it is none of this system's.
QString screenSaverProgram();
// For this login only, and off at most until this process ends; waits up to two seconds for the X display,
// and for no desktop. Without any display there is nothing to do.
Result<void> setScreenSaverActive(bool active);

} // namespace platform
