#include "engine/exec/userlibs/librarycall.h"

#include "platform/time/clock.h"

#include <QScopedValueRollback>

namespace engine::exec {
namespace {

struct Call {
    int channel = noChannel;
    CallKind kind = CallKind::Load;
    int depth = 0;
};

constinit thread_local Call running;
constinit thread_local qint64 taken = 0;

} // namespace

int ChanInCall()
{
    return running.channel;
}

CallKind CallType()
{
    return running.kind;
}

LibraryAnswer callLibrary(platform::Plugin &library, int channel, CallKind kind,
                          std::chrono::seconds patience, const std::function<qint32()> &entry)
{
    // A service that waits for a board keeps the others polled, so calls can nest.
    const QScopedValueRollback call(running, Call{channel, kind, running.depth + 1});
    const qint64 start = platform::counter();
    qint32 result = 0;
    const platform::CallEnd end = library.call([&] { result = entry(); }, patience);
    if (running.depth == 1)
        taken += platform::counter() - start;
    if (end != platform::CallEnd::Returned)
        return tl::unexpected(end);
    return result;
}

std::chrono::nanoseconds timeInLibraries()
{
    return std::chrono::nanoseconds(taken);
}

} // namespace engine::exec
