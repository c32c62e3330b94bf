#pragma once

#include "platform/result.h"

// The DSP program of the EDA board, which the board takes in nine pieces.
namespace engine::devices::eda {

inline constexpr int segmentCount = 9;

QString bootProgramPath();
QString segmentPath(int segment); // from 1

Result<void> SplitDSPImage();
void DeleteDSPSegments();

} // namespace engine::devices::eda
