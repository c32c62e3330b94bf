#pragma once

#include "platform/result.h"

#include <QByteArray>

// The areas of a board's memory that serve a channel's multi-level pulses.
namespace engine::start {

enum class MemoryArea : quint16 { PulseProfile = 0x9000, PulseSamples = 0xB000 };
enum class WriteForm : quint8 { First = 2, Second = 3 };

// Both end at the first block that the board doesn't answer.
Result<void> WriteChannelMemory(int channel, QByteArrayView data, MemoryArea area, quint16 address = 0,
                                WriteForm form = WriteForm::First);
Result<QByteArray> UploadChannelMemory(int channel, MemoryArea area, quint16 address, qsizetype length);

} // namespace engine::start
