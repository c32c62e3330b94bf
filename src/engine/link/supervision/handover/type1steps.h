#pragma once

#include "engine/base/unit.h"
#include "engine/link/wire/frame.h"
#include "records/forward.h"

// The boards of system type 1 hold one step at a time: at its end they stop and ask the PC for the next.
namespace engine::link {

Unit &type1StepsUnit();

// Takes the place of storing a status or a data point of such a board.
void StoreType1Status(int channel, records::VBchInfoType record, Outcome kind);

// Whether the channel is to jump and its board has yet to tell that it stopped for that. Until then what is
// known of the channel is older.
bool isAboutToJump(int channel);

// The resistance in ohms, from the voltage samples and the current that the record of a pulse carries in
// aux_data.
float PulseResistance(const records::VBchInfoType &record, int channel);

} // namespace engine::link
