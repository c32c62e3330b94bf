#pragma once

#include "platform/processes/programs.h"
#include "testing/support.h"

#include <QProcess>

namespace test {

// The program TvkTest32 itself, in the test's home. It is killed with this object.
class TesterProcess : public QProcess
{
public:
    explicit TesterProcess(const QProcessEnvironment &environment = QProcessEnvironment::systemEnvironment())
    {
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedChannels);
        start(platform::programPath("TvkTest32"), {});
    }

    ~TesterProcess() override
    {
        kill();
        waitForFinished();
    }

    bool ends()
    {
        return eventually([this] { return state() == NotRunning; }) && exitStatus() == NormalExit;
    }
};

} // namespace test
