#pragma once

#include "engine/base/unit.h"
#include "engine/link/wire/frame.h"
#include "records/forward.h"

// The boards of system type 1 hold one step at a time: at its end they stop and ask the PC for the next.
namespace engine::link {

Unit &type1StepsUnit();

// Takes the place of storing a status or a data point of such a board.
void StoreType1Status(int channel, records::VBchInfoType record, Outcome kind);

// Until its board has told that it stopped for the jump, what is known of the channel is older.
bool isAboutToJump(int channel);

// In ohms, from the voltage samples and the current that the record of a pulse carries in aux_data.
float PulseResistance(const records::VBchInfoType &record, int channel);

} // namespace engine::link
