#include "engine/exec/userlibs/librarycall.h"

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

LibraryAnswer callLibrary(platform::Plugin &library, int channel, CallKind kind,
                          std::chrono::seconds patience, const std::function<qint32()> &entry)
{
    // A service that waits for a board keeps the others polled, so calls can nest.
    const QScopedValueRollback call(running, Call{channel, kind});
    qint32 result = 0;
    const platform::CallEnd end = library.call([&] { result = entry(); }, patience);
    if (end != platform::CallEnd::Returned)
        return tl::unexpected(end);
    return result;
}

} // namespace engine::exec
