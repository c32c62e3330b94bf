/*
 * Builds Modbus RTU requests and checks the replies to them. Both kinds of request end in
 * sealed(), which appends the CRC; hasSoundCrc() seals a reply's body anew and compares the two.
 * rtuReply() tries the exception first, because that has a length of its own, and then length,
 * sender and CRC in this order.
 */
#include "chamber/core/modbus/rtu.h"

namespace chamber::modbus {
namespace {

constexpr qsizetype crcSize = 2, exceptionSize = 5;
constexpr quint8 writeSeveral = 16, exceptionBit = 0x80;

bool hasSoundCrc(const QByteArray &frame)
{
    // The size is tested first, as chopped() must not be asked to remove more bytes than there
    // are.
    return frame.size() > crcSize && sealed(frame.chopped(crcSize)) == frame;
}

} // namespace

quint16 crcOf(QByteArrayView bytes)
{
    constexpr quint16 polynomial = 0xA001;
    quint16 crc = 0xFFFF;
    for (const char byte : bytes) {
        crc ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = quint16(crc & 1 ? crc >> 1 ^ polynomial : crc >> 1);
    }
    return crc;
}

QByteArray sealed(QByteArray frame)
{
    const quint16 crc = crcOf(frame);
    return frame.append(char(crc)).append(char(crc >> 8));
}

QByteArray rtuRequest(quint8 unit, quint8 function, quint16 first, quint16 value)
{
    return sealed(QByteArray().append(char(unit)).append(char(function)) + registerBytes(first)
                  + registerBytes(value));
}

QByteArray rtuWrite(quint8 unit, quint16 first, QByteArrayView data)
{
    const auto count = quint16(data.size() / qsizetype(sizeof(quint16)));
    // Six bytes of data give a register count of 3 in two bytes and a byte count of 6 in one, so
    // `data` can't be longer than 255 bytes.
    return sealed(QByteArray().append(char(unit)).append(char(writeSeveral)) + registerBytes(first)
                  + registerBytes(count) + char(data.size()) + data.toByteArray());
}

bool isException(const QByteArray &reply, quint8 unit)
{
    return reply.size() == exceptionSize && quint8(reply[0]) == unit && (quint8(reply[1]) & exceptionBit)
           && hasSoundCrc(reply);
}

Result<QByteArray> rtuReply(const QByteArray &reply, quint8 unit, qsizetype length, Crc crc)
{
    if (isException(reply, unit))
        return failure(QString("The chamber refuses a request: Modbus exception %1.").arg(quint8(reply[2])));
    // An empty reply fails on its length, before reply[0] is read, as long as `length` is at least
    // 1.
    if (reply.size() != length || quint8(reply[0]) != unit)
        return failure("The chamber's reply has another length or sender than expected.");
    if (crc == Crc::Checked && !hasSoundCrc(reply))
        return failure(wrongCheckSum);
    return reply;
}

} // namespace chamber::modbus
