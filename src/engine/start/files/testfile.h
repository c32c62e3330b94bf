#pragma once

#include "engine/start/compiler/compiler.h"
#include "platform/result.h"
#include "records/dataheader.h"
#include "records/status.h"

// A channel's data file is the one source of what its board runs: written here, and downloaded from here.
namespace engine::start {

// The board's step table begins with four empty records, in the file as in its memory.
inline constexpr int stepTablePrefix = 4;

struct ProcedureSource {
    QByteArray content;                   // the file as it was read
    std::vector<records::StepParam> rows; // row 0 is its header
};

// Creates the channel's data file with its first section and sets HdrPtr. It fills in the channel's address
// in `startStatus`, which becomes the start record. After a failure there is no half-written file.
Result<void> MakeTestFile(int channel, const ProcedureSource &source, const CompiledProcedure &compiled,
                          records::chInfoType &startStatus);

} // namespace engine::start
