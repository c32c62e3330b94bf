/*
 * When a step ends, works out a resistance from the last records of three steps, if they form a
 * pulse between two rests. take() calls leaveStep() before it overwrites the Last values, which
 * thus still belong to the step that has ended. checkPulsePattern() judges by the rows of the
 * procedure, not by measured currents.
 */
#include "formats/datafile/cycles/dcir.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/stepvalue.h"
#include "platform/messages.h"
#include "platform/texts/text.h"

namespace formats {

namespace {

constexpr double longestPulse = 60; // s
constexpr double noCurrent = 1e-9;

// The blank behind "Current" is part of the comparison.
bool isCurrentDischarge(const StepParamStr &row)
{
    return row.SType == u"Dischrge" && row.Mode == u"Current ";
}

} // namespace

void DcirFinder::leaveStep(quint32 RecNum, std::span<const StepParamStr> rows, const THeaderData &header)
{
    TDCIRData &d = DCIRData;
    // Each value moves back by one step, so that V2, I2 and T2 belong to the middle one. This has
    // to happen at the end of each step, also where no resistance follows.
    d.V1 = std::exchange(d.V2, std::exchange(d.V3, d.LastV));
    d.I2 = std::exchange(d.I3, d.LastI);
    d.T2 = std::exchange(d.T3, d.LastStepTime);
    d.DCIR = 0;

    const size_t left = d.LastStep;
    // Row 0 is never part of a pattern, so step 3 is the first that can complete one. The negated
    // comparison also turns away a time that is NaN.
    if (left < 3 || left >= rows.size() || !(d.T2 <= longestPulse)
        || !checkPulsePattern(RecNum, rows.subspan(left - 2).first<3>(), header))
        return;
    // The mean of both rests stands for the voltage without load: 4.0 and 3.8 around 3.7 at a
    // current of 2 give (3.9 - 3.7) / 2 = 0.1.
    d.LastDCIR = d.I2 == 0 ? 0 : float(((double(d.V1) + d.V3) / 2 - d.V2) / d.I2);
    d.DCIR = d.LastHCDCIR = d.LastDCIR;
    if (d.HCDCIRCount < std::numeric_limits<qint32>::max() && ++d.HCDCIRCount == 1)
        d.FirstHCDCIR = d.LastDCIR;
    d.HCDCIRSum += d.LastDCIR;
}

bool DcirFinder::checkPulsePattern(quint32 RecNum, std::span<const StepParamStr, 3> steps,
                                   const THeaderData &header)
{
    if (!std::ranges::all_of(steps, isCurrentDischarge))
        return false;
    for (size_t i = 0; i < steps.size(); ++i) {
        const std::optional<float> value = StepValueToNumber(steps[i].Value, header);
        if (!value && std::exchange(tellsOfBadValues, false)) {
            platform::notify(
                {QString("Exception while processing DCIR at record [%1]\r\n\"%2\" is not a number.")
                     .arg(RecNum)
                     .arg(platform::trim(steps[i].Value))});
        }
        // Turns away a middle step without current, and an outer step with one.
        if (!value || (std::abs(*value) < noCurrent) == (i == 1))
            return false;
    }
    return true;
}

} // namespace formats
