#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// How the engine tells a channel's user library what happens to its test. No hook fails for its caller.
// `step` counts from 0; `source` names the caller, for the record only.
namespace engine::exec {

Unit &stepLibrariesUnit();
void InitDLL();

bool hasUserLibrary(int channel);

// Loads the channel's library. Returns a number above 0 when that refuses the test.
int TestStartEvent(int channel, int step, qint64 testTime, int source);
void StepStartEvent(int channel, int step, qint64 testTime, int source);
void TestSuspendEvent(int channel, int step, qint64 testTime, int source);
void TestResumeEvent(int channel, int step, qint64 testTime, int source);
void StepEndEvent(int channel, int step, qint64 testTime, int source);
void TestEndEvent(int channel);

// For this long after a channel's reset, its library hears of no step start or end.
inline constexpr qint64 quietAfterResetMs = 4000;

// What a set-point entry gets to fill in.
struct TUserSetpoints {
    float I = -1, V = -100, P = -1, R = -1;
    qint32 StepFlag = 0;
};

static_assert(sizeof(TUserSetpoints) == 20);

struct LibrarySetpoints {
    TUserSetpoints setpoints;
    quint32 Flag = 0;      // the entry's result
    bool DumpData = false; // the test asks for a record of these calls
};

enum class SetpointFailure { NoEntry, Crashed };

inline constexpr qint32 freshSmbDataFlag = 1;

// Calls the best revision of the library's set-point entry. The caller reports a failure.
tl::expected<LibrarySetpoints, SetpointFailure> callGetSetpoint(int channel, qint32 flags);

} // namespace engine::exec
