#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

#include <array>
#include <vector>

// The corrections for the multiplexer of the frequency response analyzer.
namespace engine::base {

#pragma pack(push, 1)
struct TCalPoint {
    float Freq; // Hz
    double PhaseRad;
    double InvGain;
};
#pragma pack(pop)

struct TCalInfo {
    std::array<std::array<TCalPoint, 80>, 8> MuxPos;
};
static_assert(sizeof(TCalInfo) == 12800);

Unit &fraCalibrationUnit();
const std::vector<TCalInfo> &fraCalibration(); // one table an analyzer

// From FRAData.cfg in `folder`, which is made from FraMuxData.txt when it is missing. False without either.
Result<bool> LoadFRACalInfo(const QString &folder, int count);

} // namespace engine::base
