#include "engine/exec/userlibs/hooks.h"

#include "engine/exec/supervision/procdata.h"

// No channel has a library: a test that asks for one is refused at its start.
namespace engine::exec {

void InitDLL() {}

void QSCIListInit() {}

bool hasUserLibrary(int)
{
    return false;
}

int TestStartEvent(int channel, int, qint64, int)
{
    THandleProcData &data = procData(channel);
    data.ResumeEventInfo.ResumeEvent = data.ResumeEventInfo.StepStartEvent = false;
    data.DLLStepExitInfo.ExitFlag = data.DLLStepExitInfo.TestResetFlag = false;
    return 0;
}

void StepStartEvent(int, int, qint64, int) {}

void TestSuspendEvent(int, int, qint64, int) {}

void TestResumeEvent(int channel, int step, qint64 testTime, int)
{
    constexpr int loadedAtResume = 3;
    TestStartEvent(channel, step, testTime, loadedAtResume);
}

void StepEndEvent(int, int, qint64, int) {}

void TestEndEvent(int) {}

tl::expected<LibrarySetpoints, SetpointFailure> callGetSetpoint(int, qint32)
{
    return tl::unexpected(SetpointFailure::NoEntry);
}

} // namespace engine::exec
