#pragma once

#include "platform/result.h"

// What a step sends to its battery when it begins or ends. A text is a section such as "ATEND:" and fields
// between bars, in capitals. A channel without the CAN or smart-battery position sends nothing.
namespace engine::exec {

// NORMM or another word for an extended frame | identifier | length | up to eight bytes
Result<void> SendStepCanMessage(int channel, const QString &text);

// device × 256 + register | W or B | B for the high byte first | number of the variable
Result<void> WriteSmbVariable(int channel, const QString &text);

// device | register | SA for one address | count | up to 16 × (byte or VARn | HIGH) | I2CWR, SMBWR or STDWR
Result<void> WriteSmbGeneric(int channel, const QString &text);

// The hexadecimal number with which the text begins, with or without "0x".
qint32 HexTextToInt(QStringView text);

} // namespace engine::exec
