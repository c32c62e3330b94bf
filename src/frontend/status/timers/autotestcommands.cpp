#include "frontend/status/timers/autotestcommands.h"

#include "frontend/startup/boards/autotestlibrary.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/remote/channelactions.h"
#include "platform/texts/text.h"

namespace frontend {
namespace {

enum AutoTestCommand { Stop = 1, Resume = 2, Reset = 3 };

void startRequestedTest(void (*StartAutoTest)(char *))
{
    std::array<char, 257> buffer{};
    StartAutoTest(buffer.data());
    const QStringList names = platform::fieldText(buffer).replace(u'\t', QChar(0)).split(QChar(0));
    const QString test = names.value(0).trimmed(), procedure = names.value(1).trimmed();
    if (!test.isEmpty() && !procedure.isEmpty())
        StartTest({.TName = test, .PName = procedure, .StartCycle = -1, .TotCycles = -1, .CANpos = -1});
}

} // namespace

AutoTestRequests AutoTestRequests::ofLibrary()
{
    return {autoTestEntry<void(char *)>("StartAutoTest"),
            autoTestEntry<void(qint16 *, qint16 *)>("AutoCommand")};
}

void serveAutoTestCommands(const AutoTestRequests &library)
{
    if (library.StartAutoTest)
        startRequestedTest(library.StartAutoTest);
    if (!library.AutoCommand)
        return;
    qint16 channel = 0, command = 0;
    do {
        library.AutoCommand(&channel, &command);
        if (command == Stop)
            suspendChannel(channel);
        else if (command == Resume)
            resumeRemotely(channel);
        else if (command == Reset)
            dll::ResetChan(channel);
    } while (command > 0);
}

} // namespace frontend
