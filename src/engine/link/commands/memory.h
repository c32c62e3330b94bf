#pragma once

#include "platform/result.h"

#include <QByteArrayView>

// Writing into a channel's memory on its board, in segments.
namespace engine::link {

inline constexpr quint16 statusPointAddress = 8;
inline constexpr qsizetype maxSegmentSize = 1000;

// Waits for the board's reply to each segment, and ends at the first that gets none. The boards are polled
// for `pauseSeconds` after each; negative: there is no pause.
Result<void> SendChannelDataSegments(int channel, QByteArrayView data, quint16 address,
                                     float pauseSeconds = -1);

enum class FastFrame : quint8 { FirstGeneration = 0, SubCommand7 = 7, SubCommand16 = 16 };

// Waits for no reply, but `pauseUs` after each segment. Fails when a segment could not be sent.
Result<void> SendChannelDataFast(int channel, QByteArrayView data, quint16 address, qint32 pauseUs,
                                 FastFrame form);

} // namespace engine::link
