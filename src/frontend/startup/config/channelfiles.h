#pragma once

#include "platform/result.h"

// The binary configuration files, which the calibration program writes.
namespace frontend {

// A missing file is created. What a short one lacks gets its default, in memory only.
Result<void> LoadChannelData();
Result<void> LoadAuxInputBoards();
Result<void> LoadCombinedChannels();
// These two tell the operator of their failure, and keep what they had read until then.
bool LoadExtChannelParams();
bool LoadBoardTypes(); // after LoadExtChannelParams

// The channel's records in chData.cfg and Ext.cfg; a current slope of 0 becomes 1 first.
Result<void> SaveChannelSpecRecords(int channel);

// chData.cfg, Ext.cfg and combCh.cfg, as they are in memory.
Result<void> storeAllChannels();

} // namespace frontend
