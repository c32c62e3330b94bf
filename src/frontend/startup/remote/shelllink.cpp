#include "frontend/startup/remote/shelllink.h"

#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/remote/shellrequests.h"
#include "frontend/startup/state/state.h"
#include "platform/oneof.h"
#include "records/status.h"

#include <future>

namespace frontend {
namespace {

using namespace memshare;

constexpr qint32 alarmOfTester = 1;
constexpr quint8 keptOutputFlags = 0x0E;

struct Link {
    TMemShareData handle{};
    bool stalled = false;
    std::future<qint32> flush;
    bool hasMissedOutputs = false; // a board's, which are sent again
};

Link &link()
{
    static Link theLink;
    return theLink;
}

// An output stays new until its board has it: the shell drives no cell before its contacts are closed.
void sendPendingOutputs()
{
    const int boards =
        std::min(settings().Channel_Controller_Boards + settings().Auxiliary_Input_Boards, 255);
    link().hasMissedOutputs = false;
    for (int board = 0; board < boards; ++board) {
        const auto number = quint8(board + 1);
        quint8 flag = 0, output = 0, blink = 0;
        GetOutByte(&link().handle, &number, &flag, &output, &blink);
        if (flag == 0)
            continue;
        if (SendDigitalOutputs(board, output, blink))
            AnswerOutByte(&link().handle, number, keptOutputFlags, flag, output, blink);
        else
            link().hasMissedOutputs = true;
    }
}

// Cells that are resumed together stand until all are loaded, and need their contacts then.
ChannelState shownState(int channel)
{
    using enum ChannelState;
    const ChannelState state = stateOf(channel);
    const bool stands = platform::isOneOf(state, Suspended, ShutDown, Problem);
    return stands && dll::IsBeingResumed(channel) ? Start : state;
}

} // namespace

TMemShareData &shellMemHandle()
{
    return link().handle;
}

void OpenShellMem(int channels)
{
    link().stalled = false;
    link().hasMissedOutputs = false;
    InitMemShare(&link().handle, channels);
    for (int board = 1; board <= std::min<int>(settings().Channel_Controller_Boards, 255); ++board)
        RenewOutByte(&link().handle, quint8(board)); // it may have been reset while no tester ran
}

void FlushShellMem()
{
    std::future<qint32> &flush = link().flush;
    if (flush.valid() && flush.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    flush = std::async(std::launch::async, [handle = link().handle] { return FlushToFile(&handle); });
}

void CloseShellMem()
{
    // The flush that is under way may have read the block before the last changes.
    if (std::future<qint32> &flush = link().flush; flush.valid()) {
        flush.get();
        FlushToFile(&link().handle);
    }
    CloseMemShare(&link().handle);
}

void RaiseShellAlarm(ShellAlarm alarm)
{
    SendAlarm(&link().handle, alarmOfTester, qint32(alarm));
}

bool shellHasStalled()
{
    const int limit = settings().Formation_WD_Timeout;
    if ((settings().SystemType != 1 && settings().SystemType != 2) || limit <= 0)
        return false;
    qint32 seconds = 0;
    ResetWDTester(&link().handle);
    IncrWDShell(&link().handle);
    GetWDShell(&link().handle, &seconds);
    const bool wasStalled = std::exchange(link().stalled, seconds > limit);
    return link().stalled && !wasStalled;
}

void PublishAllChannels()
{
    for (int channel = 0; channel < channelCount(); ++channel)
        PublishChannel(channel);
}

void PublishChannel(int channel)
{
    const auto code = quint8(shownState(channel));
    VBSetChInfo(&link().handle, channel + 1, &state().status[channel]);
    SetStateInfo(&link().handle, channel + 1, &code);
}

void serveShellFlags(const ShellActions &actions)
{
    const std::pair<Flag, std::function<void()>> inOrder[] = {
        {CombinedChannels, actions.updateCombined}, {RemoteRequests, HandleRemoteCommands},
        {DigitalOutputs, sendPendingOutputs},       {Acknowledge, {}},
        {HideTester, actions.hideWindows},          {ShowTester, actions.showWindows},
        {ShutDownTester, actions.shutDown},         {MinimiseTester, actions.minimise}};
    for (const auto &[flag, act] : inOrder) {
        quint32 flags = 0;
        GetFlagsInfo(&link().handle, &flags);
        const bool isDue = (flags & flag) || (flag == DigitalOutputs && link().hasMissedOutputs);
        // Cells come to rest before their contacts open, also those that a partner has stopped meanwhile.
        if (!isDue || (flag == DigitalOutputs && (flags & RemoteRequests)))
            continue;
        flags &= ~flag;
        SetFlagsInfo(&link().handle, &flags);
        if (act)
            act();
    }
}

} // namespace frontend
