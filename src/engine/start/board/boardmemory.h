#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <optional>

// A channel's memory on its board.
namespace engine::start {

inline constexpr quint16 boardStatusAddress = 18; // the board's own copy of the status point
inline constexpr quint16 stepTableAddress = 960;  // the empty records before step 1
inline constexpr quint16 firstStepAddress = 1024;
inline constexpr quint16 endAreaAddress = 3072;
inline constexpr quint16 powerSafetyAddress = 32704;

inline constexpr int maxSegmentRead = 506;

// False on system types 1 to 4, where downloads are not read back.
bool boardsAreVerified();

struct ReadError {
    int code = 0;
    QString text;
};

// One request. A failure is logged as well.
tl::expected<QByteArray, ReadError> TransferBoardSegment(int channel, quint16 address, int count);

// The same with the request of the second generation, whatever the board is. Only on system type 0.
tl::expected<QByteArray, ReadError> ReadBoardSegmentDirect(int channel, quint16 address, int count);

// As many requests as it takes.
Result<QByteArray> readBoardMemory(int channel, quint16 address, qsizetype count);
tl::expected<QByteArray, ReadError> readBoardMemoryInPieces(int channel, quint16 address, qsizetype count,
                                                            int pieceSize);
Result<void> writeBoardMemory(int channel, quint16 address, QByteArrayView bytes, float pauseSeconds = 0.02f);

// What a board of the second generation adds up: `count` bytes, which in mode 2 lie a waveform level apart.
struct ChecksumArea {
    quint16 address = 0;
    quint16 count = 0;
    quint8 mode = 2;
};

enum class ChecksumResult { SecondRequestFailed = -2, RequestFailed = -1, Equal = 0, Different = 2 };

// Nothing when the board doesn't answer or is of the first generation.
std::optional<quint16> ReadBoardChecksum(int channel, ChecksumArea area);
// Asks a second time before it believes a difference.
ChecksumResult CheckBoardChecksum(int channel, ChecksumArea area, quint16 expected);

} // namespace engine::start
