/*
 * Verifies a calibrated current range at three currents by comparing what the channel reports with
 * what a meter, or the operator, says flowed. verifyCurrent queues the points as steps that share
 * one Work. A point that has to be measured connects its shunt, holds the current, then reads the
 * meter and after it the tester. The pair goes to the Verification, which can ask for another
 * reading of the same point. The verdict is taken in the last step, when the points are through.
 */
#include "calibration/core/run/verification.h"

#include "calibration/core/current/currents.h"
#include "calibration/core/current/measurements.h"
#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/run/uncertaintyinputs.h"
#include "calibration/core/session.h"
#include "metrology/twopoint.h"
#include "platform/oneof.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::Statistics;
using platform::isOneOf;

// Held by a shared pointer because the steps outlive verifyCurrent, and because what one point
// changes here must be seen by the next.
struct Work {
    Measurement measurement;
    double fullScale;
    Verification verification;
    std::optional<Meter::Quantity> connected; // what the operator was told to connect the meter for

    // Only the first target is verified, so the measurement's list must not be empty.
    const Target &target() const { return measurement.targets.front(); }
};
using Shared = std::shared_ptr<Work>;

// Without their sign, and with an uncertainty in an ISO calibration.
struct Amperes {
    double value = 0, uncertainty = 0;
};

// Types 1 and 2 get no extra wait here, unlike in the quality tests.
std::chrono::milliseconds settleTime(int systemType)
{
    return systemType == 0 ? 50ms : isOneOf(systemType, 1, 2) ? 0ms : systemType == 3 ? 3000ms : 1000ms;
}

// Fails when the meter's or the shunt's uncertainty isn't known, since an ISO result can't do
// without it.
Result<Amperes> amperesOf(const Session &session, const Statistics &read, const MaybeShunt &shunt)
{
    const auto budget = uncertaintyBudgetOf(session);
    if (!shunt) {
        const auto uncertainty = budget.GetCombinedDirectCurrUnc(read);
        if (!uncertainty)
            return failure("The meter's uncertainty isn't known for currents of 3 A and more. Read the "
                           "voltage of a shunt in place of the current.");
        return Amperes{std::abs(read.average), *uncertainty};
    }
    const auto ppm = FetchShuntUncPPM(session.settings.equipment, *shunt);
    if (!ppm)
        return failure("The shunt that carries this current must have a valid uncertainty. Aborting "
                       "calibration...");
    // The offset has to go before the sign does. A reading of -0.0498 V with an offset of 0.0002 V
    // and 0.01 ohm is -0.05 / 0.01, so 5 A; dropping the sign first would give 4.96 A.
    const double amperes = std::abs((read.average - shunt->offset) / shunt->ohms);
    const auto uncertainty = budget.GetCombinedCurrUnc({shunt->ohms, *ppm}, read, amperes);
    if (!uncertainty)
        return failure("The meter's uncertainty isn't known for voltages of 1200 V and more.");
    return Amperes{amperes, *uncertainty};
}

// No shunt means that the meter carries the current itself. The value passed on has no sign in
// either case.
void readMeter(Run &run, const Shared &work, const MaybeShunt &shunt, Take<Amperes> take)
{
    Session &session = run.session;
    Meter &meter = session.meter;
    const Meter::Quantity quantity = shunt ? Meter::Quantity::Voltage : Meter::Quantity::Current;
    if (!shunt && session.settings.meter.model == MeterModel::FL8846A)
        return run.fail("The program is not set up to measure current directly to Fluke meter.\r\n"
                        "Please contact Trevik Customer Support for assistance.");
    // The exchange comes first in the condition, so the quantity is remembered even when the
    // prompts are off. The first reading differs from the empty start and prompts too; after that
    // only a change does.
    if (std::exchange(work->connected, quantity) != quantity && session.settings.prompts.meterModeChange)
        run.tell(shunt ? "Connect Meter to Read Voltage" : "Connect Meter to Read Current");
    meter.SetMeter(run.steps, quantity);
    meter.InitLabMeter(run.steps, quantity);
    // The uncertainty needs the statistics of several readings. Otherwise one value is enough, and
    // the uncertainty stays 0.
    if (session.isISO)
        return meter.ReadFMeter(run.steps, run.orFail<Statistics>([=, &run](const Statistics &read) {
            run.orFail<Amperes>(take)(amperesOf(run.session, read, shunt));
        }));
    meter.ReadLabMeter(run.steps, work->target().charges, run.orFail<double>([=](double read) {
        take({std::abs(shunt ? (read - shunt->offset) / shunt->ohms : read)});
    }));
}

// May call itself: the shunt stays connected and no new current is set, only the meter and the
// tester are read again.
void readPoint(Run &run, const Shared &work, std::size_t index, double amperes, const MaybeShunt &shunt)
{
    const Target target = work->target();
    const auto readTester = [=, &run](const Amperes &meter) {
        AverageRawReading(run, target.channel, Word::Current, [=, &run](const auto &counts) {
            // The average is rounded to whole counts, then scaled: half of the full word in a
            // range of 10 A is 5 A. A channel that doesn't report gives NaN.
            const double ofChannel =
                counts ? std::nearbyint(counts->average) / metrology::fullWord * work->fullScale : NAN;
            // Recorded before the check below, so the table also shows a point at which the
            // channel was silent.
            run.addReading({.target = target, .command = amperes, .meter = meter.value, .tester = ofChannel});
            if (!counts)
                return work->verification.failPoint(index, amperes);
            // True asks for a repetition, so enter() decides when the point is finished.
            if (work->verification.enter(index, {amperes, meter.value, ofChannel, meter.uncertainty}))
                readPoint(run, work, index, amperes, shunt);
        });
    };
    if (run.plan.isAutomatic)
        readMeter(run, work, shunt, readTester);
    else
        typeCurrent(run, target, int(index) + 1, amperes, shunt, [=](double typed) { readTester({typed}); });
}

void verifyPoint(Run &run, const Shared &work, std::size_t index)
{
    const Session &session = run.session;
    const Target target = work->target();
    const VerificationPoints &points = session.settings.verification;
    const auto amperes = GetVerifyPointCurrent(session.tester, points, target.channel, target.range,
                                               target.charges, VerifyPoint(index));
    // Ranges count from 1 and the list from 0. A range outside the list throws.
    const bool isSkipped = GetSkippedPoints(points.ranges.at(std::size_t(target.range - 1)))[index];
    // A current that can't be worked out matters only if the point is wanted. From here on the
    // current may be missing for a skipped point, so isSkipped must be tested before it is used.
    if (!isSkipped && !amperes)
        return run.fail(amperes.error());
    if (isSkipped || *amperes == 0 || work->verification.isOfBadCalibration()) {
        // A point that isn't measured still counts as a completed action.
        ++run.activity.ActionsComplete;
        if (isSkipped || *amperes == 0)
            return work->verification.skipPoint(index);
        run.showTarget(target, "Skip Bad Cals");
        // Once the calibration is known to be bad, the point fails without any current being
        // switched on.
        return work->verification.failPoint(index, *amperes);
    }
    connectShunt(run, target, work->measurement.position, *amperes, [=, &run](const MaybeShunt &shunt) {
        run.showPoint(int(index) + 1);
        work->verification.nameShunt(index, shunt);
        holdCurrent(run, target,
                    {.amperes = *amperes,
                     .attempt = work->measurement.attempt,
                     .range1Seconds = run.session.Range1VerifyOnTime,
                     .settleTime = settleTime(run.session.tester.settings.SystemType)});
        // Queued, so that the current is held and has settled before the first reading.
        run.steps.then([=, &run] { readPoint(run, work, index, *amperes, shunt); });
    });
}

} // namespace

void verifyCurrent(Run &run, const Measurement &measurement, VerifyType type, Take<Verdicts> take)
{
    const Target target = measurement.targets.front();
    const double fullScale = GetMaxCurrent(run.session.tester, target.channel, target.range, target.charges);
    run.SelectCalChannel(target.channel);
    // Full scale is worked out once here, as both the scaling of counts and the Verification need
    // it.
    const Shared work(
        new Work{measurement, fullScale, {run, type, target, fullScale, run.session.advancedVerify}});
    for (const VerifyPoint point : {VerifyPoint::High, VerifyPoint::Mid, VerifyPoint::Low})
        run.steps.then([=, &run] { verifyPoint(run, work, std::size_t(point)); });
    run.ReleaseCalChannel(target.channel);
    // finish() called directly would come before the queued points had been measured.
    run.steps.then([=] { take({work->verification.finish()}); });
}

} // namespace calibration
