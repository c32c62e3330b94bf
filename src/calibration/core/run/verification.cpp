/*
 * Scores the points of one target against its criterion and fills two things side by side: the
 * record that is stored and the row that the summary shows. enter() takes a reading, while
 * skipPoint() and failPoint() stand in for a missing one, and the verdicts gather in m_passes.
 * finish() has to come last, since it turns them into the Verdict and hands the record to the run.
 */
#include "calibration/core/run/verification.h"

#include "calibration/core/results/calactivity.h"
#include "calibration/core/session.h"
#include "platform/texts/numbers.h"

namespace calibration {

Verification::Verification(Run &run, VerifyType type, const Target &target, double fullScale,
                           const AdvancedVerify &advanced)
    : m_run(run),
      m_type(type),
      m_target(target),
      m_criterion(
          criterionFor(run.session.tester, run.session.settings.verification, advanced, type, target)),
      m_retriesPoints(advanced.isUsed && advanced.AllowRetryPoint),
      m_record(newVerification(run.session.settings, fullScale)),
      m_row(run.begin(target, phaseOf(type)))
{
    // Without this criterion finish() can't skip the calibration, so a target whose last one was
    // rejected isn't left as it was found.
    if (type == VerifyType::PreCal && !isOfBadCalibration())
        m_skipCriterion = skipCriterionFor(run.session.tester, advanced, target);
}

bool Verification::isOfBadCalibration() const
{
    return m_run.session.failedCalibrations.contains(m_target);
}

// With three cells, a current's point 0 is cell 2 and its point 2 is cell 0, while a voltage keeps
// its index.
SummaryRow::Point &Verification::cellsOf(std::size_t index)
{
    // Currents count from the low point, and the summary from the high one.
    return m_row.points.at(m_target.isVoltage() ? index : m_row.points.size() - 1 - index);
}

// Points without a verdict yet count as passed, and a repeated reading replaces the verdict of its
// point.
void Verification::grade(std::size_t index, bool passes)
{
    m_isMeasured = true;
    m_passes.at(index) = passes;
    m_row.passed = std::ranges::all_of(m_passes, std::identity());
}

void Verification::nameShunt(std::size_t index, const std::optional<RunShunt> &shunt)
{
    m_record.shunts.at(index) = usedShunt(m_run.session.settings.equipment, shunt);
}

void Verification::nameNoMeter()
{
    m_record.MeterSerialNumber.clear();
    m_record.MeterCalibrationDueDate.clear();
    m_record.MeterComment1.clear();
}

void Verification::skipPoint(std::size_t index)
{
    m_record.points.at(index) = {.ChVal = 0};
}

void Verification::failPoint(std::size_t index, double command)
{
    m_record.points.at(index) = {.SetVal = command};
    cellsOf(index) = {"1", "1", "100%"};
    m_isGross = m_isGoodEnough = false;
    grade(index, false);
    m_run.changed();
}

bool Verification::enter(std::size_t index, const VerifyParam::Point &point)
{
    // At a tolerance of 0.02, a deviation below 0.1 may be read again and one of 10 or more is
    // gross.
    constexpr double slight = 5, gross = 500; // times the tolerance
    m_record.points.at(index) = point;
    // Counts the readings of one point in a row: with 3 retries the first three may ask for
    // another, and the fourth is final.
    m_readings = std::exchange(m_lastPoint, index) == index ? m_readings + 1 : 1;

    const double fullScale = m_record.MaxVal;
    const double tolerance = toleranceOf(m_criterion, fullScale, point);
    const double deviation = VerifyDeviation(m_criterion, m_target, point);
    // A current may be read as negative, so magnitudes are compared: 2.5 set and -2.49 measured at
    // a full scale of 5 give 0.2%.
    const double error =
        (m_target.isVoltage() ? deviation : std::abs(point.SetVal - std::abs(point.MeasVal))) / fullScale;
    const QStringView mask =
        m_target.isVoltage() || m_criterion.kind == Criterion::OfFullScale ? u"0.000E+00" : u"0.000###";
    cellsOf(index) = {platform::shownNumber(mask, tolerance), platform::shownNumber(mask, deviation),
                      platform::shownNumber(error * 100, 3) + u'%'};

    const bool passes = VerifyPointPasses(m_criterion, m_target, fullScale, point);
    grade(index, passes);
    // Only voltages have a criterion of their own for this.
    if (m_skipCriterion && m_target.isVoltage())
        m_isGoodEnough &= VerifyPointPasses(*m_skipCriterion, m_target, fullScale, point);
    m_isGross = !passes && deviation >= gross * tolerance;
    if (m_isGross) {
        // The step holds the run and the text but not this object, so it doesn't need the
        // verification to live on.
        if (const auto logged = LogVerifyProblem(m_run.session.tester, m_target, cellsOf(index).percentError);
            !logged)
            m_run.steps.then([&run = m_run, reason = logged.error()] { run.fail(reason); });
    }
    m_run.changed();
    return !passes && m_retriesPoints && m_readings <= m_run.session.settings.prompts.retries
           && deviation < slight * tolerance;
}

Verdict Verification::finish()
{
    const bool passes = std::ranges::all_of(m_passes, std::identity());
    const bool skips = m_skipCriterion && (m_isGross || (passes && m_isGoodEnough));
    m_row.isDone = true;
    m_row.passed = m_isMeasured ? std::optional(passes) : std::nullopt;
    m_run.store(m_type, m_target, m_record);
    // No calibration will follow, so the same record also serves as the result after it.
    if (skips)
        m_run.store(VerifyType::PostCal, m_target, m_record);
    m_run.changed();
    // There is nothing to gain from another look at what is still to be calibrated again.
    const bool isSettled = m_type == VerifyType::PreCal && isOfBadCalibration();
    return {.passed = passes || isSettled, .skipsCalibration = skips};
}

} // namespace calibration
