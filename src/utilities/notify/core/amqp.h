#pragma once

#include <QByteArray>
#include <QtEndian>

#include <optional>

// The frames of AMQP 0-9, as far as a client that only publishes needs them.
namespace notify::amqp {

enum class FrameType : quint8 { Method = 1, Header = 2, Body = 3, Heartbeat = 8 };

struct Method {
    quint16 classId, methodId;
};

struct Frame {
    FrameType type{};
    quint16 channel = 0;
    QByteArray payload;

    bool is(Method method) const;
};

template<typename T>
QByteArray number(T value)
{
    QByteArray bytes(sizeof value, Qt::Uninitialized);
    qToBigEndian(value, bytes.data());
    return bytes;
}
QByteArray shortString(const QByteArray &text); // 255 bytes at most
QByteArray longString(const QByteArray &text);

QByteArray frame(FrameType type, quint16 channel, const QByteArray &payload);
QByteArray methodFrame(quint16 channel, Method method, const QByteArray &arguments = {});

// Takes the first frame from the bytes that have come; nothing while it isn't complete.
std::optional<Frame> takeFrame(QByteArray &received);

} // namespace notify::amqp
