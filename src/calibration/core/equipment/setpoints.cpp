/*
 * Works out the currents at which a range is verified and the fractions of full scale at which it
 * is calibrated, from the texts in the settings. A range that doesn't exist yields 0, while a text
 * that is no number yields a failure naming the range. Skipped points are sorted out before their
 * text is read as a number.
 */
#include "calibration/core/equipment/setpoints.h"

#include "calibration/core/channels/ranges.h"
#include "records/channel.h"

namespace calibration {
namespace {

constexpr int percentOfFullScale = 0;

std::array<const QString *, 3> textsOf(const VerificationPoints::Points &points)
{
    return {&points.low, &points.mid, &points.high};
}

bool isRange(int range)
{
    return range >= 1 && range <= fullRange;
}

} // namespace

double GetMaxCurrent(const Tester &tester, int channel, int range, bool charges)
{
    return isRange(range) ? rangeMaximum(tester.ChParms[channel], charges, range) : 0;
}

Result<double> GetVerifyPointCurrent(const Tester &tester, const VerificationPoints &points, int channel,
                                     int range, bool charges, VerifyPoint point)
{
    if (!isRange(range))
        return 0;
    const VerificationPoints::Points &row = points.ranges[std::size_t(range - 1)];
    if (GetSkippedPoints(row)[std::size_t(point)])
        return 0;
    // The order in textsOf must stay that of VerifyPoint, because the point is the index.
    const QString &text = *textsOf(row)[std::size_t(point)];
    const auto value = numberIn(text);
    if (!value)
        return failure(
            QString("\"%1\" is no number. Correct the verify points of range %2.").arg(text).arg(range));
    // As a percentage, 50 on a range of 5 A gives 2.5 A; with another value type the number is
    // taken as it is.
    return row.valueType == percentOfFullScale ? *value * GetMaxCurrent(tester, channel, range, charges) / 100
                                               : *value;
}

Result<double> GetCalPointFraction(const CalibrationPoints &points, int range, bool isHigh)
{
    if (!isRange(range))
        return 0;
    const QString &highText = points.high[std::size_t(range - 1)],
                  &lowText = points.low[std::size_t(range - 1)];
    const auto high = numberIn(highText), low = numberIn(lowText);
    // Both points are checked although one is returned: 90 and 10 give 0.9 or 0.1, but 50 and 50
    // fail for either.
    if (high && low && *high != *low)
        return (isHigh ? *high : *low) / 100;
    return failure(
        QString("Range %1 can't be calibrated at \"%2\" and \"%3\" %. Correct its calibration points.")
            .arg(QString::number(range), highText, lowText));
}

TSkipped GetSkippedPoints(const VerificationPoints::Points &points)
{
    TSkipped skipped{};
    std::ranges::transform(textsOf(points), skipped.begin(), [&](const QString *text) {
        // With percentages a "0" switches the point off, otherwise an empty text does.
        return text->trimmed() == (points.valueType == percentOfFullScale ? u"0" : u"");
    });
    return skipped;
}

} // namespace calibration
