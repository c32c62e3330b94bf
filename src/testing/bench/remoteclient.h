#pragma once

#include "platform/bytes.h"
#include "platform/network/socket.h"
#include "platform/uithread.h"
#include "testing/support.h"

#include <QDeadlineTimer>

namespace test {

// Requests are built, and replies read, by the numbers and offsets of the protocol and not through our
// records.
struct Packet {
    Packet(quint16 type, quint16 subType, quint16 channel = 0, quint16 length = 0)
        : bytes(platform::bytesOf(std::array{type, subType, channel, length}).toByteArray())
    {}
    explicit Packet(QByteArray received) : bytes(std::move(received)) {}

    // Offsets count from the start of the message.
    Packet &put(int offset, QByteArrayView content)
    {
        bytes = bytes.leftJustified(offset + content.size(), '\0').replace(offset, content.size(), content);
        return *this;
    }

    template<typename T>
    Packet &put(int offset, T number) requires std::is_arithmetic_v<T>
    {
        return put(offset, platform::bytesOf(number));
    }

    Packet &putNames(int offset, const QList<QByteArray> &names)
    {
        for (const QByteArray &name : names) {
            put(offset, char(name.size()) + name);
            offset += 1 + int(name.size());
        }
        return *this;
    }

    template<typename T>
    T at(int offset) const
    {
        return platform::valueAt<T>(bytes, offset);
    }

    int length() const { return at<quint16>(6); }
    int result() const { return at<quint16>(8); }
    QByteArray payload() const { return bytes.mid(8); }

    QByteArray bytes;
};

// An outside program on a bare socket. While it waits, the tester's events run.
class RemoteClient
{
public:
    enum Port : quint16 { Udp = 57550, Tcp = 57560, Json = 57570 };

    explicit RemoteClient(Port port = Udp, quint16 ownPort = 0)
        : m_socket(
            platform::Socket::open(port == Udp ? platform::Socket::Kind::Udp : platform::Socket::Kind::Tcp)
                .value())
    {
        EXPECT_TRUE(m_socket.bind({loopback, ownPort}));
        EXPECT_TRUE(m_socket.connect({loopback, port}, std::chrono::seconds(5)));
    }

    void send(QByteArrayView bytes) { EXPECT_TRUE(m_socket.send(bytes, std::chrono::seconds(5))); }
    bool hasReply() const { return m_socket.canRead({}); }

    // Empty when nothing came.
    QByteArray receive(std::chrono::milliseconds limit = std::chrono::seconds(30))
    {
        for (const QDeadlineTimer deadline(limit); !m_socket.canRead(std::chrono::microseconds(50));) {
            if (deadline.hasExpired())
                return {};
            platform::processPendingEvents();
        }
        QByteArray bytes(8192, '\0');
        const auto received = m_socket.receive(bytes);
        return received && *received ? bytes.first((*received)->size) : QByteArray();
    }

    QByteArray exchange(QByteArrayView bytes)
    {
        send(bytes);
        return receive();
    }

    Packet ask(const Packet &request) { return Packet(exchange(request.bytes)); }

    bool logIn(const QByteArray &user, const QByteArray &password)
    {
        return ask(Packet(8, 1).putNames(8, {user, password})).payload() == "\x01";
    }

    quint16 ownPort() const { return m_socket.localEndpoint().value().port; }

private:
    static constexpr quint32 loopback = 0x7F000001;

    platform::Socket m_socket;
};

} // namespace test
