#pragma once

#include "platform/result.h"

#include <QByteArray>

// A channel's memory on its board.
namespace engine::start {

inline constexpr quint16 boardStatusAddress = 18; // the board's own copy of the status point
inline constexpr quint16 stepTableAddress = 960;  // the empty records before step 1
inline constexpr quint16 firstStepAddress = 1024;
inline constexpr quint16 endAreaAddress = 3072;
inline constexpr quint16 powerSafetyAddress = 32704;

inline constexpr int maxSegmentRead = 506;

// One request. A failure is logged as well.
Result<QByteArray> TransferBoardSegment(int channel, quint16 address, int count);

// As many requests as it takes.
Result<QByteArray> readBoardMemory(int channel, quint16 address, qsizetype count);
Result<void> writeBoardMemory(int channel, quint16 address, QByteArrayView bytes);

} // namespace engine::start
