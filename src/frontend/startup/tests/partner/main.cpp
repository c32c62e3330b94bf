// A partner program for the tests: shell_partner CHANNEL REQUEST COMMAND STATE [TEXT1 TEXT2]
// Leaves the request, prints a line once the channel is in STATE, and runs until it is killed.
#include "memshare/memshare.h"
#include "platform/time/clock.h"

#include <QCoreApplication>

#include <cstdio>

int main(int argc, char **argv)
{
    using namespace memshare;
    const QCoreApplication application(argc, argv);
    const auto argument = [](int index) { return QCoreApplication::arguments().value(index).toLatin1(); };
    const int channel = argument(1).toInt();

    TMemShareData handle{};
    InitMemShare(&handle, channel);
    ShellRemoteRequest request{channel, RemoteRequest(argument(2).toInt()),
                               RemoteCommand(argument(3).toInt())};
    std::ranges::copy(argument(5), request.Text1);
    std::ranges::copy(argument(6), request.Text2);
    SetRemoteInfo(&handle, channel, &request);
    const quint32 flags = RemoteRequests;
    SetFlagsInfo(&handle, &flags);

    for (quint8 state = 0xFF; state != argument(4).toInt(); platform::sleepMs(10))
        GetStateInfo(&handle, channel, &state);
    std::puts("seen");
    std::fflush(stdout);
    platform::sleepMs(60'000);
}
