#pragma once

#include "calibration/core/results/verifydata.h"

#include <span>

// TA.cfg: the single readings of each channel's ISO verifications.
namespace calibration {

#pragma pack(push, 1)
struct TypeAPoints {
    double resolution[3];
    float average[3];
    double deviation[3];
    float readings[3][100]; // 0 where there is none
};
struct TTypeAUnc {
    using Half = TypeAPoints[2][2][5]; // by verify type, discharge and charge, and range
    Half Tester, Meter;
};
#pragma pack(pop)
static_assert(sizeof(TypeAPoints) == 1260 && sizeof(TTypeAUnc) == 50400);

// In volts or amperes.
void enterTypeA(TypeAPoints &points, std::size_t index, double resolution, std::span<const double> readings);
Result<void> storeTypeA(const Tester &tester, VerifyType type, const Target &target,
                        const TypeAPoints &ofTester, const TypeAPoints &ofMeter);

// As two texts: `path` with " - Tester.txt" and with " - Meter.txt".
Result<void> exportTypeA(const Tester &tester, const QString &path);

} // namespace calibration
