#pragma once

#include "platform/result.h"

#include <functional>
#include <memory>

// Named messages with two integers to every running program of the system, the sender included.
namespace platform {

// Never blocks, from any thread; a listener that has stopped reading misses the message.
void broadcast(const QString &name, qint64 wParam, qint64 lParam);

// Calls its handler on the UI thread for as long as it lives. Made and destroyed on that thread.
class BroadcastListener
{
public:
    using Handler = std::function<void(qint64 wParam, qint64 lParam)>;

    static Result<BroadcastListener> listen(const QString &name, Handler handler);

private:
    std::shared_ptr<void> m_inbox;
};

} // namespace platform
