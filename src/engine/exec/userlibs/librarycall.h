#pragma once

#include "platform/result.h"

#include <functional>

// One call into a library, on any thread.
namespace engine::exec {

enum class CallKind { Load = 1, StepStart, Setpoint, Suspend, Resume, StepEnd, Unload };

inline constexpr int noChannel = -1;
inline constexpr qint32 libraryNotLoaded = qint32(0x8FFFFFFF);
inline constexpr int libraryNotLoadedEvent = 469;
inline constexpr int userLibraryPlace = 394; // of event 102

// The channel and the kind of the call that is running on this thread.
int ChanInCall();
CallKind CallType();

// Returns the entry's result; nothing when it crashed. The services act on `channel` meanwhile.
std::optional<qint32> callLibrary(int channel, CallKind kind, const std::function<qint32()> &entry);

// One of the engine's records under the type that libraries know it by.
template<typename Public, typename Record>
Public *asPublic(Record &record)
{
    static_assert(sizeof(Public) == sizeof(Record) && alignof(Public) == 1);
    return reinterpret_cast<Public *>(&record);
}

} // namespace engine::exec
