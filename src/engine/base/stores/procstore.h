#pragma once

#include "engine/api/base.h"
#include "engine/base/state/checked.h"
#include "engine/base/unit.h"
#include "formats/procedure/steprows.h"
#include "platform/files/file.h"
#include "platform/result.h"
#include "records/forward.h"

// Each channel's procedure as its data file holds it, so that a step can be looked up without asking the
// board. A Get returns 0 when it found the item; otherwise 1, and zeros in the destination. A Put grows the
// lists.
namespace engine::base {

Unit &procStoreUnit();

// Channels, steps and end conditions from 0
void ClearChanProc(int channel);
int PutCompiledStep(int channel, int step, const records::dlAlgParam &compiled);
int GetCompiledStep(int channel, int step, records::dlAlgParam &to) noexcept;
int PutCompiledEndCond(int channel, int step, int number, const records::dlERParam &condition);
int GetCompiledEndCond(int channel, int step, int number, records::dlERParam &to);
int GetEndCondCount(int channel, int step); // -1 without such a step

// The same from 1, like the export GetStep
void SetChannelCount(int count);
int SetStepCount(int channel, int count);
int SetEndCondCount(int channel, int step, int count);
int ClearChanProcVB(int channel);
int PutStepVB(int channel, int step, const records::dlAlgParamVB &compiled);
int PutEndCondVB(int channel, int step, int number, const records::dlERParamVB &condition);
int GetEndCondVB(int channel, int step, int number, records::dlERParamVB &to);
int GetEndCondCountVB(int channel, int step);

// The procedure as it was written; row 0 is its header.
struct ProcRows {
    Array<records::StepParam> legacy;
    Array<formats::StepParamStr> text; // ends with an empty row
};

void SizeProcRowLists();
ProcRows &procRows(int channel);

// Those of one section of a data file.
Result<ProcRows> readProcRows(const platform::File &file, const records::HeaderType &header);
// Fills procRows from the current section of the channel's data file; without a file they stay as they are.
Result<void> LoadProcFromActiveFile(int channel);

} // namespace engine::base
