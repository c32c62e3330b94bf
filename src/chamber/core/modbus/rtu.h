#pragma once

#include "chamber/core/modbus/registers.h"
#include "platform/result.h"

#include <QByteArray>

namespace chamber::modbus {

quint16 crcOf(QByteArrayView bytes);
// With the CRC behind it, low byte first.
QByteArray sealed(QByteArray frame);

// `value` is the number of registers to read, or what is written to the one register or coil.
QByteArray rtuRequest(quint8 unit, quint8 function, quint16 first, quint16 value);
QByteArray rtuWrite(quint8 unit, quint16 first, QByteArrayView data); // several registers

enum class Crc { Checked, Ignored };
inline constexpr char wrongCheckSum[] = "The check sum of the chamber's reply is wrong.";
// The reply when it has that length and comes from that unit. A shorter exception of that unit, with a right
// CRC, is a failure that names it: the chamber is there.
Result<QByteArray> rtuReply(const QByteArray &reply, quint8 unit, qsizetype length, Crc crc = Crc::Checked);
bool isException(const QByteArray &reply, quint8 unit);

} // namespace chamber::modbus
