#pragma once

#include "engine/base/stores/recordfiles.h"

#include <map>

// The binary configuration files in the system's folder. A file that is missing or short is no failure:
// what it lacks gets its default.
namespace engine::base {

// The front end has read the boards and the channels' places; each tells whether it could.
Result<void> checkBoardsWereRead();
Result<void> checkPlacesWereRead();
bool arePlacesKnown(); // else a test that goes on by itself may get another one's cell

// Each takes an index from 0, or allRecords.
Result<void> StoreBrdCfg(int board);
Result<void> StoreAIDataCfg(int auxBoard);
Result<void> StoreExtCfg(int channel);
Result<void> StoreChDataCfg(int channel);

Result<void> LoadVoltDivSpec();
Result<void> StoreVoltDivSpec();
Result<void> checkVoltDivSpecWasRead(); // else nobody knows whose limits are scaled

Result<void> LoadBinFooters();
Result<void> StoreBinFooters();

Result<void> LoadEVStatus();
// With these records in place of the present ones. Reports its own failure.
void StoreEVStatus(const std::map<int, records::TEVChamberStatus> &instead = {});

Result<void> LoadSWDigXref();
Result<void> StoreSWDigXref();

Result<void> LoadMaintDIO();
Result<void> StoreMaintDIO();

Unit &globalFlagsUnit();
Result<void> LoadGlobalFlags();
Result<void> StoreGlobalFlags();
void storeMissedGlobalFlags(); // behind an outage of the disk

Result<void> LoadSMBSetup();
Result<void> StoreSMBSetup(bool withPositions);

// A channel's list is in the order of kinds. An input on a board that the tester lacks stays in it, behind
// the others, but is not counted.
Result<void> LoadAuxAssignment();
Result<void> StoreAuxAssignment();
void CountAuxInputsByKind();

} // namespace engine::base
