#pragma once

#include "calibration/core/results/verifydata.h"

#include <vector>

// When a verified point passes.
namespace calibration {

// Those of a controller board, in percent, as VerSet.cfg keeps them.
struct TVerSet {
    double CPre = 0.02, VPre = 0.02, CPost = 0.02, VPost = 0.02, CSkip = 0.02, VSkip = 0.02;
};

// "Advanced Verify Settings"
struct AdvancedVerify {
    bool isUsed = false; // the next three count only with it
    bool AllowSkipCal = false, AllowRetryPoint = false;
    std::vector<TVerSet> VerSets; // by board
    bool TesterCmdFS = false;     // a channel's own current must agree with the command too
};

struct Criterion {
    enum Kind { OfFullScale, OfSetPoint, OfReading };
    Kind kind = OfFullScale;
    double percent = 0.02;
    bool TesterCmdFS = false;
};

Criterion criterionFor(const Tester &tester, const VerificationPoints &points, const AdvancedVerify &advanced,
                       VerifyType type, const Target &target);
// For what is found so good that it isn't calibrated; nothing when every channel is to be calibrated.
std::optional<Criterion> skipCriterionFor(const Tester &tester, const AdvancedVerify &advanced,
                                          const Target &target);

// No channel reads as exactly as these limits of full scale demand.
bool areTooStrict(const VerificationPoints &points);

// The largest deviation that passes.
double toleranceOf(const Criterion &criterion, double fullScale, const VerifyParam::Point &point);
// What is no number doesn't pass.
bool VerifyPointPasses(const Criterion &criterion, const Target &target, double fullScale,
                       const VerifyParam::Point &point);
bool passes(const Criterion &criterion, const Target &target, const VerifyParam &record);
// What the criterion is compared with.
double VerifyDeviation(const Criterion &criterion, const Target &target, const VerifyParam::Point &point);

} // namespace calibration
