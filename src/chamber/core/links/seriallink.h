#pragma once

#include "chamber/core/links/wire.h"
#include "platform/serial/serialport.h"

namespace chamber {

// A serial port, for the thread that made it.
class SerialLink
{
public:
    // When a reply has ended.
    struct Ending {
        std::chrono::milliseconds firstWithin{2000}; // since the request began
        std::chrono::milliseconds quiet{200};        // no more came for so long
        std::chrono::milliseconds atMost{2000};      // since its first bytes
        std::function<bool(QByteArrayView soFar)> isWhole = [](QByteArrayView) { return false; };
    };

    explicit SerialLink(Wire wire) : m_wire(std::move(wire)) {}

    // Nothing to do while this very port is open.
    Result<void> open(int portNumber, platform::SerialSettings settings);
    void close() { m_port.reset(); }
    bool isOpen() const { return m_port != nullptr; }

    // Drops what came before.
    Result<void> send(QByteArrayView bytes);
    Result<QByteArray> await(const Ending &ending);
    Result<QByteArray> ask(QByteArrayView request, const Ending &ending);

private:
    Result<void> receive(std::chrono::milliseconds limit, QByteArray &into);

    Wire m_wire;
    int m_portNumber = 0;
    std::unique_ptr<platform::SerialPort> m_port;
};

} // namespace chamber
