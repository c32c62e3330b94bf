/*
 * Reads and writes registers of the controllers as Modbus RTU requests, and finds out which of two
 * register layouts a controller has. Reads ask for two registers, so that one reply size fits
 * words and floats alike. Failures of the link are passed on to the caller and never taken for an
 * answer.
 */
#include "chamber/drivers/mainlink/ezzone.h"

namespace chamber {

using namespace modbus;

namespace {

constexpr quint16 registersEach = 2;
// A read reply has address, function and byte count, then four data bytes and two of CRC: 3 + 4 +
// 2 = 9.
constexpr qsizetype readReplySize = 9, writeReplySize = 8, headerSize = 3;

QByteArray readRequest(int chamber, quint16 address)
{
    constexpr quint8 readRegisters = 3;
    return rtuRequest(quint8(chamber), readRegisters, address, registersEach);
}

} // namespace

Result<std::optional<quint16>> EzZoneDriver::askWord(int chamber, quint16 address)
{
    return PingController(chamber, readRequest(chamber, address))
        .and_then([&](const QByteArray &reply) -> Result<std::optional<quint16>> {
            // Checked before the size, as an exception reply is shorter and would otherwise count
            // as a broken one.
            if (isException(reply, quint8(chamber)))
                return std::nullopt;
            return rtuReply(reply, quint8(chamber), readReplySize).map([](const QByteArray &good) {
                return registerAt(good.sliced(headerSize), 0);
            });
        });
}

Result<float> EzZoneDriver::readFloat(int chamber, quint16 address)
{
    return ask(chamber, readRequest(chamber, address), readReplySize)
        .and_then([&](const QByteArray &reply) -> Result<float> {
            // The low half comes first: 25.0 is 0x41C80000 and arrives as 0x0000, 0x41C8.
            const auto value = floatAt(reply.sliced(headerSize), 0, FloatOrder::LowRegisterFirst);
            return value ? Result<float>(*value) : refusal(chamber);
        });
}

Result<void> EzZoneDriver::writeWord(int chamber, quint16 address, quint16 value)
{
    return ask(chamber, rtuRequest(quint8(chamber), writeFunction, address, value), writeReplySize)
        .map([](const QByteArray &) {});
}

Result<void> EzZoneDriver::writeFloat(int chamber, quint16 address, float value, Crc crc)
{
    const QByteArray data = floatBytes(value, FloatOrder::LowRegisterFirst);
    return ask(chamber, rtuWrite(quint8(chamber), address, data), writeReplySize, crc)
        .map([](const QByteArray &) {});
}

Result<EzZoneDriver::DataMap> EzZoneDriver::findDataMap(int chamber)
{
    constexpr quint16 kind = 4, onlyInSecond = 1008, lastOfFirst = 6;
    return askWord(chamber, kind).and_then([&](std::optional<quint16> value) -> Result<DataMap> {
        // A refusal counts as 0, so the second question is asked only for values from 7 up; it
        // must then yield more than 0 for the second map.
        if (value.value_or(0) <= lastOfFirst)
            return DataMap::First;
        return askWord(chamber, onlyInSecond).map([](std::optional<quint16> there) {
            return there.value_or(0) > 0 ? DataMap::Second : DataMap::First;
        });
    });
}

} // namespace chamber
