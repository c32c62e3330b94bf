#pragma once

#include "engine/remote/server/protocol.h"

namespace engine::remote {

// A request as a port has received it.
struct Arrival {
    const Protocol &protocol;
    Client client;
    int serverPort = 0;
    qint64 stamp = 0; // of platform::counter()
    QByteArray bytes;
    std::function<void(const QByteArray &)> sendReply;
};

// Answers and logs it. A failure is a system event.
void serve(const Arrival &arrival, Treatment treatment);

} // namespace engine::remote
