#pragma once

#include "platform/network/udpsocket.h"
#include "platform/result.h"

namespace simulator {

// Carries a board's frames, from the first tag byte on.
class Wire
{
public:
    virtual ~Wire() = default;

    // Valid until the next call; empty when nothing came.
    virtual Result<QByteArrayView> receive(std::chrono::microseconds wait) = 0;
    // To whoever sent the last frame.
    virtual Result<void> send(QByteArrayView frame) = 0;
};

Result<std::unique_ptr<Wire>> openUdpWire(platform::Endpoint local);
Result<std::unique_ptr<Wire>> openEthernetWire(const QString &adapter);

} // namespace simulator
