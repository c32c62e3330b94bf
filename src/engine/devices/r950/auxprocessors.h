#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

#include <optional>

// The auxiliary processor boards of the R950 system. `BoardNum` is the number of a channel's board.
// On another system, and before the first ProgramAuxBoards, nothing is done and the answer is false.
namespace engine::devices {

Unit &auxProcessorsUnit();

// Begins a pass that programs the boards which wait in their boot loader, unless one is under way.
void ProgramAuxBoards();
bool areAuxBoardsBeingProgrammed();
void FreeAuxBoardProgrammer();

// These wait for the board, 50 or 150 ms at most, and keep the tester's boards polled meanwhile.
// Without an answer the record stays as it was.
bool GetAuxPICReadings(int BoardNum, records::ETHERDATA_STRUCT_T &readings);
bool GetAuxPICAdjust(int BoardNum, records::ETHERCONFIG_STRUCT_T &config);
// `config` becomes what the board has afterwards.
bool SetAuxPICAdjust(int BoardNum, records::ETHERCONFIG_STRUCT_T &config);

// R950EtherConfig.cfg holds one record for all boards. Without the file it loads as zeros.
bool SaveAuxEtherConfig(int BoardNum, const records::ETHERCONFIG_STRUCT_T &config);
bool LoadAuxEtherConfig(int BoardNum, records::ETHERCONFIG_STRUCT_T &config);

// Degrees Celsius from the raw count of an input. Nothing without a thermistor, as when it has come off.
std::optional<float> AuxThermistorTemp(int panel, int input, int raw);

} // namespace engine::devices
