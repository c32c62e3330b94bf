#pragma once

#include "platform/processes/plugin.h"

// One call into a library, on any thread.
namespace engine::exec {

enum class CallKind { Load = 1, StepStart, Setpoint, Suspend, Resume, StepEnd, Unload };

inline constexpr int noChannel = -1;
inline constexpr qint32 libraryNotLoaded = qint32(0x8FFFFFFF);
inline constexpr int libraryNotLoadedEvent = 469;
inline constexpr int userLibraryPlace = 394; // of event 102

// How long a call may take before it is left. Nothing else goes on meanwhile.
inline constexpr std::chrono::seconds loadPatience(30), callPatience(10);

// The channel and the kind of the call that is running on this thread.
int ChanInCall();
CallKind CallType();

// Returns the entry's result, or how it has ended without one. The services act on `channel` meanwhile.
using LibraryAnswer = tl::expected<qint32, platform::CallEnd>;
LibraryAnswer callLibrary(platform::Plugin &library, int channel, CallKind kind,
                          std::chrono::seconds patience, const std::function<qint32()> &entry);

// What the libraries have taken of this thread's time since it began.
std::chrono::nanoseconds timeInLibraries();

// One of the engine's records under the type that libraries know it by.
template<typename Public, typename Record>
Public *asPublic(Record &record)
{
    static_assert(sizeof(Public) == sizeof(Record) && alignof(Public) == 1);
    return reinterpret_cast<Public *>(&record);
}

} // namespace engine::exec
