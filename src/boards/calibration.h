#pragma once

#include "boards/frame.h"
#include "metrology/calblock.h"

#include <vector>

// How a channel's calibration and safe voltages reach its board.
namespace boards {

enum class CalMessageType : quint8 { Load = 0, ReadBack = 1, ReadMemory = 3 };

MsgType calibrationRequest(const metrology::CalibrationSource &source, CalMessageType type);
MsgType calTableRequest(const Place &place, const metrology::CalTable &table);

// Only some boards have a table, or take the outputs' constants apart: nothing for the others.
std::optional<MsgType> calTableRequest(const metrology::CalibrationSource &source);
std::optional<MsgType> calConstantsRequest(const metrology::CalibrationSource &source);

// All that the board needs, in this order.
std::vector<MsgType> calibrationRequests(const metrology::CalibrationSource &source);
// On system types 4 and 5 it needs this rest before the table.
inline constexpr int pauseBeforeTableMs = 50;

// Only boards of system type 0 are of two generations.
bool isSecondGeneration(int systemType, const records::TVBBrdTypeStruct &board);

} // namespace boards
