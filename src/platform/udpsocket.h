#pragma once

#include "platform/result.h"

#include <QByteArrayView>

#include <chrono>
#include <optional>
#include <span>

namespace platform {

struct Endpoint {
    quint32 address = 0; // IPv4 as a number: 192.168.126.100 is 0xC0A87E64; 0 is every local address
    quint16 port = 0;
    bool operator==(const Endpoint &) const = default;
};

// Four decimal numbers; leading zeros don't make them octal.
std::optional<quint32> parseAddress(QStringView dotted);
QString addressText(quint32 address);
QString endpointText(Endpoint endpoint); // "192.168.126.100:5000"

// An IPv4 datagram socket that never blocks longer than it is told to and allocates nothing.
class UdpSocket
{
public:
    struct Datagram {
        qsizetype size = 0; // of what was put into the buffer
        Endpoint from;
    };

    static Result<UdpSocket> open(Endpoint local = {});

    UdpSocket(UdpSocket &&other) noexcept;
    UdpSocket &operator=(UdpSocket &&other) noexcept;
    ~UdpSocket();

    Endpoint localEndpoint() const;
    Result<void> sendTo(Endpoint to, QByteArrayView bytes);
    // Nothing when no datagram came within `wait`.
    Result<std::optional<Datagram>> receive(std::span<char> buffer, std::chrono::microseconds wait);

private:
    explicit UdpSocket(int descriptor) : m_descriptor(descriptor) {}

    int m_descriptor = -1;
};

} // namespace platform
