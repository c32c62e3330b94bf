#pragma once

#include "platform/result.h"

#include <chrono>
#include <functional>
#include <memory>

// A named request with two integers to the one program that serves it.
namespace platform {

// Whether it was carried out within `limit`. From any thread. A late answer never serves a later request.
bool askProgram(const QString &name, qint64 wParam, qint64 lParam, std::chrono::milliseconds limit);

// Calls its handler on a thread of its own, one request after the other, for as long as it lives.
class RequestServer
{
public:
    using Handler = std::function<void(qint64 wParam, qint64 lParam)>;

    // Takes the name over from whoever had it.
    static Result<RequestServer> serve(const QString &name, Handler handler);

private:
    std::shared_ptr<void> m_thread;
};

} // namespace platform
