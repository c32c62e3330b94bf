#pragma once

#include "engine/start/files/datafile.h"

#include <QByteArray>

namespace engine::start {

// The board's step table begins with four empty records, in the file as in its memory.
inline constexpr int stepTablePrefix = 4;

// On system types 1 and 2 the engine keeps the procedure and sends it step by step.
bool boardsHoldOneStep();
// Bits of RF1. None is set while such a board has told nothing of a channel.
inline constexpr quint8 modeAndPowerFailBits = 0x3F;

// What the current section of a channel's data file holds for its board.
struct StoredProcedure {
    QByteArray stepTable; // with the empty records before step 1
    QByteArray endArea;

    QByteArrayView steps() const;
};

Result<StoredProcedure> readSectionProcedure(const DataFile &file, const FileSection &section);

// The channel's procedure, with what formulas have set for its steps since.
Result<StoredProcedure> readStoredProcedure(int channel);

// Makes it the channel's procedure in the engine's store.
void storeCompiledProcedure(int channel, const StoredProcedure &procedure);

} // namespace engine::start
