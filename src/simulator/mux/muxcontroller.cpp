/*
 * Answers two protocols and turns both into relay changes: receive() sends JSON calls to
 * carryOutCall() for ThirtyTwo and binary requests to carryOut() for the other kinds. Both change
 * relays through set(), which leaves them as they are when relaysStick, so a binary reply tells
 * the true relays and not the wanted ones.
 */
#include "simulator/mux/muxcontroller.h"

#include "platform/bytes.h"

#include <QJsonDocument>
#include <QJsonObject>

namespace simulator {
namespace {

constexpr quint16 narrowPort = 8888, widePort = 57580;
constexpr int muxCommandAt = 6, dataAt = 8;
enum Command : quint16 { Version, Position, BitMap };
constexpr int versionChannel = 255, resetChannel = 254;

} // namespace

MuxController::MuxController(quint32 address, Kind kind)
    : Peer(address, {{kind == Kind::ThirtyTwo ? widePort : narrowPort}}), m_kind(kind)
{}

QByteArray MuxController::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    return m_kind == Kind::ThirtyTwo ? carryOutCall(bytes) : carryOut(bytes);
}

QByteArray MuxController::carryOut(QByteArrayView request)
{
    if (!request.startsWith("TREVIK") || request.size() < dataAt + 2)
        return {};
    const auto reply = [&](const QByteArray &text) {
        return request.first(dataAt).toByteArray() + text + '\0';
    };
    const auto position = platform::valueAt<quint16>(request, dataAt);
    switch (platform::valueAt<quint16>(request, muxCommandAt)) {
    case Version:
        return reply("R250 1.4");
    case Position:
        // Positions 0 to 7 close one relay and open the rest: 3 gives 1 << 3, answered as 8. A
        // higher one opens them all.
        return reply(QByteArray::number(set(position < 8 ? 1 << position : 0)));
    case BitMap:
        return m_kind == Kind::Eight ? reply("0x" + QByteArray::number(set(quint8(position)), 16))
                                     : QByteArray();
    default:
        return {};
    }
}

QByteArray MuxController::carryOutCall(QByteArrayView request)
{
    QJsonObject call = QJsonDocument::fromJson(request.toByteArray()).object();
    // A missing channel becomes -1, which is refused below.
    const int channel = call.value("params")["channel"].toInt(-1);
    if (call.value("method") != "TvkR290M" || channel < 0)
        return {};
    // Channels add to the relays already closed: 3 sets bit 2. Only 0 and 254 open them.
    if (channel == versionChannel)
        call["params"] = QJsonObject{{"Dev. FVer", "R290 2.1"}};
    else
        set(channel == 0 || channel == resetChannel ? 0 : relays | 1u << (channel - 1) % 32);
    return QJsonDocument(call).toJson(QJsonDocument::Compact);
}

} // namespace simulator
