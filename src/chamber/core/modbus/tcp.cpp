/*
 * Exchanges Modbus requests and replies over a TCP link. ask() encodes the request under a number,
 * and the function from replyTo() cuts frames out of the bytes that have arrived until one bears
 * that number. contentOf() then turns the frame into register data, the echo of a write or a
 * failure. A reply that arrives late is thus not taken for the answer to a newer request.
 */
#include "chamber/core/modbus/tcp.h"

#include "platform/bytes.h"

#include <QRandomGenerator>

namespace chamber::modbus {
namespace {

constexpr qsizetype lengthAt = 4, unitAt = 6, functionAt = 7, dataAt = 9;
constexpr int longestFrame = 300;
constexpr quint8 exceptionBit = 0x80;

#pragma pack(push, 1)
// Packed, because its bytes go out as they lie in memory; the numbers must be in big-endian order
// before they are put in.
struct Header {
    quint16 id, protocol, length; // of all behind it
    quint8 unit, function;
    quint16 first, count;
};
#pragma pack(pop)
static_assert(sizeof(Header) == 12 && offsetof(Header, function) == functionAt);

} // namespace

quint16 newId()
{
    constexpr int numbers = 65335;
    return quint16(QRandomGenerator::global()->bounded(numbers));
}

QByteArray encode(const Request &request, quint16 id)
{
    QByteArray data;
    if (request.function == WriteSeveral)
        data = char(request.byteCount.value_or(int(request.data.size()))) + request.data;
    // Counts from `unit` on: 12 - 6 = 6 for a read, and 11 for a write of two registers, whose
    // data is a count byte and four more.
    const auto length = quint16(sizeof(Header) - unitAt + data.size());
    const Header header{qToBigEndian(id),           0,
                        qToBigEndian(length),       request.unit,
                        request.function,           qToBigEndian(request.first),
                        qToBigEndian(request.count)};
    return platform::bytesOf(header).toByteArray() + data;
}

TakeReply replyTo(quint16 id)
{
    return [id](QByteArray &arrived) -> std::optional<QByteArray> {
        while (arrived.size() > functionAt) {
            const auto length = qFromBigEndian<quint16>(arrived.constData() + lengthAt);
            const qsizetype size = unitAt + length;
            // A length of 0 or 1 leaves no room for the function that contentOf() reads, and one
            // above 294 passes the longest frame.
            if (size <= functionAt || size > longestFrame) {
                arrived.clear(); // no frame begins here, and none can be found behind it
                return std::nullopt;
            }
            // The piece stays in `arrived`, to be completed by the bytes of a later call.
            if (arrived.size() < size)
                return std::nullopt;
            const QByteArray frame = arrived.first(size);
            arrived.remove(0, size);
            if (qFromBigEndian<quint16>(frame.constData()) == id)
                return frame;
        }
        return std::nullopt;
    };
}

Result<QByteArray> contentOf(const QByteArray &frame)
{
    const auto function = quint8(frame.at(functionAt));
    if (function & exceptionBit) {
        const int code = frame.size() > functionAt + 1 ? quint8(frame.at(functionAt + 1)) : 0;
        return failure(QString("The chamber refuses a request: Modbus exception %1.").arg(code));
    }
    // Of a write's reply, all that follows the function is given back.
    if (function != ReadHolding && function != ReadInput)
        return frame.sliced(functionAt + 1);
    // The count byte lies at 8, so the frame needs 9 bytes before it can be read. With a count of
    // 4 the registers are bytes 9 to 12, and anything behind them is left out.
    if (frame.size() < dataAt || frame.size() - dataAt < quint8(frame.at(dataAt - 1)))
        return failure("The chamber answers with fewer registers than it says.");
    return frame.sliced(dataAt, quint8(frame.at(dataAt - 1)));
}

Result<QByteArray> ask(TcpLink &link, const Request &request, std::optional<quint16> id,
                       std::chrono::milliseconds limit)
{
    const quint16 number = id.value_or(newId());
    return link.ask(encode(request, number), replyTo(number), limit).and_then(contentOf);
}

} // namespace chamber::modbus
