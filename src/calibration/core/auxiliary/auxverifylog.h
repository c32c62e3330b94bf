#pragma once

#include "calibration/core/link/commands.h"
#include "calibration/core/results/verifydata.h"
#include "records/devices/auxiliary.h"

namespace calibration {

// Makes "Auxiliary Verify Log.txt" with a line of zeros for each input, as found and as left, if it is
// missing. With uncertainties the titles of an existing one name them too.
Result<void> CreateAuxiliaryLog(const Tester &tester, bool withUncertainties);

// Whether it has a line for each input, or is missing.
Result<bool> AuxLogLayoutValid(const Tester &tester);
// Makes it anew. A copy is kept.
Result<void> renewAuxiliaryLog(const Tester &tester);

// Some inputs of a panel at 10, 50 and 90 % of their range.
struct AuxVerification {
    struct Input {
        int number = 0; // from 0
        std::array<double, 3> values{}, uncertainties{};
    };

    VerifyType type = VerifyType::PostCal;
    AuxPanel place;
    std::array<double, 3> references{};
    std::vector<Input> inputs;
    bool isISO = false;
};
// Replaces their lines, and keeps the constants that led to the values.
Result<void> logAuxVerification(const Tester &tester, const AuxVerification &verification);

// The constants with which each input was last verified as left.
class AuxVerifiedConstants
{
public:
    explicit AuxVerifiedConstants(const Tester &tester);

    // Whether the input of that line of the log still has them. The lines don't name the board.
    bool areInForce(qsizetype line, int panel, int input) const;

private:
    const Tester &m_tester;
    std::vector<records::AiBoardParam> m_boards; // that were ever verified
};

} // namespace calibration
