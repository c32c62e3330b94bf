#pragma once

#include "engine/start/board/boardmemory.h"
#include "engine/start/waveform/waveformdata.h"
#include "records/procedures/compiled.h"

// One half of the ring on its way to a board.
namespace engine::start {

struct HalfImage {
    std::array<records::dlAlgParam, levelsPerBlock> steps{};
    std::array<LevelRecords, levelsPerBlock> records{};
};

// Of the level at `index` in the ring, counted from 0.
constexpr quint16 levelRecordsAddress(int index)
{
    return quint16(endAreaAddress + index * sizeof(LevelRecords));
}

// A byte of a record's work area that the board leaves alone, and that tells one download from another.
void setSequenceStamp(records::dlERParam &record, quint8 stamp);

enum class Delivery { Held, Differs, Unanswered };

// Sends, verifies and, if need be, sends twice more.
Delivery sendHalf(int channel, quint32 block, const HalfImage &image);

} // namespace engine::start
