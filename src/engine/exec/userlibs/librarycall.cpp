#include "engine/exec/userlibs/librarycall.h"

#include "platform/processes/plugin.h"

#include <QScopedValueRollback>

namespace engine::exec {
namespace {

struct Call {
    int channel = noChannel;
    CallKind kind = CallKind::Load;
};

constinit thread_local Call running;

} // namespace

int ChanInCall()
{
    return running.channel;
}

CallKind CallType()
{
    return running.kind;
}

std::optional<qint32> callLibrary(int channel, CallKind kind, const std::function<qint32()> &entry)
{
    // A service that waits for a board keeps the others polled, so calls can nest.
    const QScopedValueRollback call(running, Call{channel, kind});
    qint32 result = 0;
    if (!platform::callProtected([&] { result = entry(); }))
        return {};
    return result;
}

} // namespace engine::exec
