/*
 * Speaks Modbus as a slave, over TCP or a serial line, on a map of registers. `answer` gathers the
 * bytes, `takeRequest` cuts whole requests off their front, and `carryOut` works on the registers
 * and builds the reply, which then gets its envelope back. The callbacks join the registers to a
 * device: `onRead` runs before registers are read out, `onWrite` after they were stored.
 */
#include "simulator/chamber/modbusunit.h"

#include <QtEndian>

#include <bit>

namespace simulator {
namespace {

constexpr qsizetype headerSize = 6; // of Modbus TCP: number, protocol, length
constexpr qsizetype crcSize = 2, shortRequest = 6, countedRequest = 7;
constexpr quint8 writeCoil = 5, writeOne = 6, writeSeveral = 16, exceptionBit = 0x80, busy = 6;

quint16 wordAt(QByteArrayView bytes, qsizetype at)
{
    // Reads 0 past the end, so short requests need no test of their own.
    return at + 2 <= bytes.size() ? qFromBigEndian<quint16>(bytes.data() + at) : 0;
}

QByteArray word(quint16 value)
{
    return QByteArray().append(char(value >> 8)).append(char(value));
}

QByteArray withCrc(QByteArray frame)
{
    quint16 crc = 0xFFFF;
    for (const char byte : std::as_const(frame)) {
        crc ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = quint16(crc % 2 ? crc / 2 ^ 0xA001 : crc / 2);
    }
    // The check goes out low byte first, unlike the other words of Modbus.
    return frame.append(char(crc)).append(char(crc >> 8));
}

} // namespace

float ModbusUnit::floatAt(quint16 address) const
{
    const auto at = [&](int index) {
        // A lookup rather than an index, so that reading a float adds no registers; missing ones
        // count as 0.
        const auto found = registers.find(quint16(address + index));
        return quint32(found == registers.end() ? 0 : found->second);
    };
    return std::bit_cast<float>(at(1) << 16 | at(0));
}

void ModbusUnit::setFloat(quint16 address, float value)
{
    const auto bits = std::bit_cast<quint32>(value);
    registers[address] = quint16(bits);
    registers[quint16(address + 1)] = quint16(bits >> 16);
}

// A whole request without its envelope: unit, function and what follows. Rubbish is dropped.
std::optional<QByteArray> ModbusUnit::takeRequest(QByteArray &frame)
{
    const bool isTcp = m_framing == Framing::Tcp;
    const qsizetype start = isTcp ? headerSize : 0;
    if (m_begun.size() < start + shortRequest)
        return std::nullopt;
    qsizetype size = shortRequest;
    // The length stands in the header's last two bytes and counts from the unit on: a length of 6
    // makes 12 bytes in all.
    if (isTcp)
        size = wordAt(m_begun, headerSize - 2);
    else if (quint8(m_begun[1]) == writeSeveral)
        size = countedRequest + (m_begun.size() > shortRequest ? quint8(m_begun[shortRequest]) : 0);
    const qsizetype whole = start + size + (isTcp ? 0 : crcSize);
    if (m_begun.size() < whole)
        return std::nullopt;
    frame = m_begun.first(whole);
    m_begun.remove(0, whole);
    const QByteArray request = frame.sliced(start, size);
    if (!isTcp && withCrc(request) != frame) {
        // A serial line has no mark where a request starts, so after a wrong check all that was
        // gathered goes.
        m_begun.clear();
        return std::nullopt;
    }
    return request;
}

QByteArray ModbusUnit::answer(QByteArrayView bytes)
{
    m_begun.append(bytes);
    QByteArray replies, frame;
    while (const auto request = takeRequest(frame)) {
        // The request is already off the buffer, so skipping it without a reply leads on to the
        // next one.
        if (ownUnit && *ownUnit != quint8(request->at(0)))
            continue;
        heard << frame;
        units.push_back(quint8(request->at(0)));
        const QByteArray reply = request->first(1) + carryOut(QByteArrayView(*request).sliced(1));
        replies += m_framing == Framing::Tcp
                       ? frame.first(headerSize - 2) + word(quint16(reply.size())) + reply
                       : withCrc(reply);
    }
    return replies;
}

QByteArray ModbusUnit::carryOut(QByteArrayView request)
{
    const auto function = quint8(request[0]);
    const quint16 first = wordAt(request, 1), count = wordAt(request, 3);
    // Refuses before anything is stored or called: function 6 is answered with 0x86 and the busy
    // code.
    if (useUp(refusals))
        return QByteArray().append(char(function | exceptionBit)).append(char(busy));
    if (function == writeCoil) {
        if (onCoil)
            onCoil(first);
        return request.first(shortRequest - 1).toByteArray();
    }
    if (function == writeOne || function == writeSeveral) {
        // Data starts behind function and address, or, for several registers, also behind their
        // count and the byte count.
        const QByteArrayView data = request.sliced(function == writeOne ? 3 : shortRequest);
        for (qsizetype at = 0; at + 1 < data.size(); at += 2)
            registers[quint16(first + at / 2)] = wordAt(data, at);
        // Called once per request with the first address, however many registers were written.
        if (onWrite)
            onWrite(first);
        if (function == writeSeveral)
            return request.first(shortRequest - 1).toByteArray();
        // Read anew, because `onWrite` may have changed the register.
        return request.first(3).toByteArray() + word(registers[first]); // as corrected
    }
    // Functions other than the writes above are all answered as a reading of registers.
    if (onRead)
        onRead(first);
    QByteArray data;
    for (int index = 0; index < count; ++index)
        data += word(registers[quint16(first + index)]);
    return QByteArray().append(char(function)).append(char(data.size())) + data;
}

} // namespace simulator
