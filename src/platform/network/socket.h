#pragma once

#include "platform/result.h"

#include <QByteArrayView>

#include <chrono>
#include <optional>
#include <span>
#include <vector>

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

struct SocketError {
    int native = 0;

    int number() const; // as the system's logs and texts count them (10061 is "Connection refused"), or -1
    QString reason() const;
};

template<typename T>
using SocketResult = tl::expected<T, SocketError>;

// A bare IPv4 socket; src/net builds clients and servers from it. No call raises a signal or blocks longer
// than it is told to. Several threads may use one socket, but it must outlive all their calls.
class Socket
{
public:
    enum class Kind { Tcp, Udp };
    struct Received {
        qsizetype size = 0; // 0: an empty datagram, or the peer has closed the connection
        Endpoint from;      // of a datagram
    };

    static SocketResult<Socket> open(Kind kind);

    explicit Socket(int descriptor) : m_descriptor(descriptor) {}
    Socket(Socket &&other) noexcept;
    Socket &operator=(Socket &&other) noexcept;
    ~Socket();

    void allowBroadcast();
    int setReceiveBuffer(int bytes); // returns what the system granted
    SocketResult<void> bind(Endpoint local);
    SocketResult<void> listen(Endpoint local, int backlog); // also on a port that was given up a moment ago
    SocketResult<Socket> accept();
    SocketResult<void> connect(Endpoint peer, std::chrono::milliseconds limit);
    // Ends the connection and every wait on this socket.
    void shutDown();

    SocketResult<Endpoint> localEndpoint() const;
    SocketResult<Endpoint> peerEndpoint() const;

    bool canRead(std::chrono::microseconds wait) const;
    bool canWrite(std::chrono::microseconds wait) const;
    SocketResult<qsizetype> bytesWaiting() const;

    // All of the bytes; fails when the peer hasn't made room for them within `limit`.
    SocketResult<void> send(QByteArrayView bytes, std::chrono::milliseconds limit);
    SocketResult<void> sendTo(Endpoint to, QByteArrayView bytes);
    // Nothing when nothing came within `wait`.
    SocketResult<std::optional<Received>> receive(std::span<char> buffer,
                                                  std::chrono::microseconds wait = {});

private:
    friend class SocketWatch;

    int m_descriptor = -1;
};

// Lets one thread wait for any number of sockets, and others end its wait.
class SocketWatch
{
public:
    SocketWatch();
    ~SocketWatch();
    Q_DISABLE_COPY_MOVE(SocketWatch)

    // The ascending indexes of the sockets that can be read. Null entries are passed over.
    std::vector<size_t> wait(std::span<const Socket *const> sockets, std::chrono::milliseconds limit);
    // Ends the wait that is under way, or else the next one.
    void wake();

private:
    int m_signal = -1;
};

} // namespace platform
