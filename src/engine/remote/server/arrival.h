#pragma once

#include "engine/remote/server/protocol.h"

namespace engine::remote {

// What a port has received at one go, which is one request.
struct Arrival {
    const Protocol &protocol;
    Client client;
    int serverPort = 0;
    qint64 stamp = 0; // of platform::counter()
    QByteArray bytes;
    std::function<void(const QByteArray &)> sendReply;
};

// Answers and logs it. A failure is a system event.
void serve(const Arrival &arrival);

} // namespace engine::remote
