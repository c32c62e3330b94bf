#include "utilities/notify/core/amqp.h"

namespace notify::amqp {
namespace {

constexpr char frameEnd = char(0xCE);
constexpr qsizetype headSize = 7;

} // namespace

bool Frame::is(Method method) const
{
    return type == FrameType::Method && payload.startsWith(number(method.classId) + number(method.methodId));
}

QByteArray shortString(const QByteArray &text)
{
    const QByteArray cut = text.left(255);
    return number(quint8(cut.size())) + cut;
}

QByteArray longString(const QByteArray &text)
{
    return number(quint32(text.size())) + text;
}

QByteArray frame(FrameType type, quint16 channel, const QByteArray &payload)
{
    return number(quint8(type)) + number(channel) + longString(payload) + frameEnd;
}

QByteArray methodFrame(quint16 channel, Method method, const QByteArray &arguments)
{
    return frame(FrameType::Method, channel, number(method.classId) + number(method.methodId) + arguments);
}

std::optional<Frame> takeFrame(QByteArray &received)
{
    if (received.size() < headSize)
        return {};
    const char *head = received.constData();
    const qsizetype size = qFromBigEndian<quint32>(head + 3);
    if (received.size() < headSize + size + 1)
        return {};
    const Frame frame{FrameType(head[0]), qFromBigEndian<quint16>(head + 1), received.mid(headSize, size)};
    received.remove(0, headSize + size + 1);
    return frame;
}

} // namespace notify::amqp
