/*
 * Decides whether a verified point is good enough. criterionFor or skipCriterionFor first settles
 * the kind and the percentage, from the typed criteria or the board's set; passes then checks each
 * point of a record, with toleranceOf giving the limit and VerifyDeviation what is held against
 * it. Nothing here keeps any state.
 */
#include "calibration/core/results/criteria.h"

namespace calibration {
namespace {

const TVerSet *setOf(const Tester &tester, const AdvancedVerify &advanced, const Target &target)
{
    const auto board = std::size_t(tester.boardOf(target.channel));
    // The pointer leads into advanced.VerSets and holds only as long as that does. A negative
    // board turns into a huge index and finds no set.
    return advanced.isUsed && board < advanced.VerSets.size() ? &advanced.VerSets[board] : nullptr;
}

} // namespace

Criterion criterionFor(const Tester &tester, const VerificationPoints &points, const AdvancedVerify &advanced,
                       VerifyType type, const Target &target)
{
    const VerificationPoints::Criteria &typed = target.isVoltage() ? points.voltageCriteria : points.current;
    // The clamp keeps a stray number within the three kinds. A limit that can't be read becomes 0
    // percent, which only exact agreement passes.
    Criterion criterion{.kind = Criterion::Kind(std::clamp(typed.type, 0, 2)),
                        .percent = numberIn(typed.limit).value_or(0),
                        .TesterCmdFS = advanced.TesterCmdFS};
    if (const TVerSet *set = setOf(tester, advanced, target)) {
        const bool isBefore = type == VerifyType::PreCal;
        // The board's set replaces the percentage only; the kind remains the typed one.
        criterion.percent =
            target.isVoltage() ? (isBefore ? set->VPre : set->VPost) : (isBefore ? set->CPre : set->CPost);
    }
    return criterion;
}

std::optional<Criterion> skipCriterionFor(const Tester &tester, const AdvancedVerify &advanced,
                                          const Target &target)
{
    const TVerSet *set = setOf(tester, advanced, target);
    if (!set || !advanced.AllowSkipCal)
        return std::nullopt;
    return Criterion{.percent = target.isVoltage() ? set->VSkip : set->CSkip,
                     .TesterCmdFS = advanced.TesterCmdFS};
}

bool areTooStrict(const VerificationPoints &points)
{
    constexpr double smallest = 0.02;
    const auto isBelow = [](const VerificationPoints::Criteria &criteria) {
        const auto limit = numberIn(criteria.limit);
        return limit && *limit < smallest;
    };
    // Both kinds must be of full scale, but one low limit is enough: 0.01 and 0.02 are too strict,
    // 0.02 and 0.02 aren't.
    return points.current.type == Criterion::OfFullScale
           && points.voltageCriteria.type == Criterion::OfFullScale
           && (isBelow(points.current) || isBelow(points.voltageCriteria));
}

double VerifyDeviation(const Criterion &criterion, const Target &target, const VerifyParam::Point &point)
{
    // A current is judged by its command against the meter, except for a criterion of the reading;
    // a voltage by the channel's own value.
    const bool isOfCommand = !target.isVoltage() && criterion.kind != Criterion::OfReading;
    return std::abs((isOfCommand ? point.SetVal : point.ChVal) - point.MeasVal);
}

double toleranceOf(const Criterion &criterion, double fullScale, const VerifyParam::Point &point)
{
    const double reference = criterion.kind == Criterion::OfFullScale  ? fullScale
                             : criterion.kind == Criterion::OfSetPoint ? point.SetVal
                                                                       : point.MeasVal;
    // 0.02 percent of a full scale of 5 allows 0.001. The absolute value keeps the limit positive
    // for negative references.
    return criterion.percent / 100 * std::abs(reference);
}

bool VerifyPointPasses(const Criterion &criterion, const Target &target, double fullScale,
                       const VerifyParam::Point &point)
{
    const double tolerance = toleranceOf(criterion, fullScale, point);
    const bool agrees = VerifyDeviation(criterion, target, point) <= tolerance;
    if (!agrees || !criterion.TesterCmdFS || target.isVoltage() || criterion.kind != Criterion::OfFullScale)
        return agrees;
    // With a tolerance of 0.001, a command of 2, a meter at 2.0005 and a channel at 2.002 pass the
    // first check and fail this one, as 0.002 is too much.
    return std::abs(point.SetVal - point.ChVal) <= tolerance;
}

bool passes(const Criterion &criterion, const Target &target, const VerifyParam &record)
{
    return std::ranges::all_of(record.points, [&](const VerifyParam::Point &point) {
        return VerifyPointPasses(criterion, target, record.MaxVal, point);
    });
}

} // namespace calibration
