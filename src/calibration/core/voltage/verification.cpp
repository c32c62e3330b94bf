/*
 * Verifies the voltage of channels by comparing the tester's readings with the meter's at up to
 * three points. verifyVoltage() works out the volts, makes a Verification for each target and
 * queues the points, either channel by channel or for a group at once. Each reading ends in
 * enter(), which passes or fails a point and, for single channels, can ask for it to be read
 * again. Under ISO the uncertainty is worked out too, and readings of single channels are kept for
 * the Type A evaluation. The last step finishes the verifications, stores those readings and only
 * then hands over the verdicts.
 */
#include "calibration/core/run/verification.h"

#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/results/typea.h"
#include "calibration/core/run/uncertaintyinputs.h"
#include "calibration/core/session.h"
#include "calibration/core/voltage/measurements.h"
#include "calibration/core/voltage/voltages.h"
#include "metrology/twopoint.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::Statistics;
using platform::isOneOf;

// From point 1; nothing for one that is switched off.
using Volts = std::array<std::optional<double>, 3>;

// Shared by the queued steps, which run after verifyVoltage() has returned.
struct Work {
    Measurement measurement;
    VerifyType type = VerifyType::PreCal;
    Volts volts; // the high one first
    // Steps keep references and plain pointers to these, so each has an address of its own that
    // stays when the vector grows. The last step holds the Work and thereby keeps them alive until
    // then.
    std::vector<std::unique_ptr<Verification>> targets{};
    std::map<Target, std::pair<TypeAPoints, TypeAPoints>> readings{}; // of tester and meter, with ISO
};
using Shared = std::shared_ptr<Work>;

// Gives the points in volts, or fails on the first that lies outside the range. An entry is taken
// as a percentage of the range or as volts, depending on valueType.
Result<Volts> voltsOf(const VerificationPoints::Points &points, const VoltageRange &range)
{
    constexpr int percent = 0;
    const TSkipped skipped = GetSkippedPoints(points);
    Volts volts;
    for (std::size_t index = 0; const auto &[text, point] : {std::pair(&points.high, VerifyPoint::High),
                                                             {&points.mid, VerifyPoint::Mid},
                                                             {&points.low, VerifyPoint::Low}}) {
        // An entry that is no number leaves its place empty, like a point that is switched off,
        // and the index moves on all the same.
        const auto value = skipped.at(std::size_t(point)) ? std::nullopt : numberIn(*text);
        if (value) {
            const double wanted = points.valueType == percent ? range.at(*value) : *value;
            // Written as a negation so that NAN, for which each comparison is false, is refused as
            // well.
            if (!(wanted >= range.min && wanted <= range.max))
                return failure(
                    QString("The verify point of %1 V lies beyond the channels' range, which is %2 to "
                            "%3 V. Correct it in the tab \"Verification Settings\".")
                        .arg(wanted)
                        .arg(range.min)
                        .arg(range.max));
            volts[index] = wanted;
        }
        ++index;
    }
    return volts;
}

// Whether it should be read again at once.
bool enter(Run &run, Verification &verification, std::size_t index, double volts, const Statistics &meter,
           const std::optional<Statistics> &counts)
{
    constexpr int fewestForISO = 3;
    const VoltageRange range = voltageRangeOf(run.session.tester, verification.target().channel);
    const bool isISO = run.session.isISO;
    // ISO needs a spread, so two readings fail the point just as none do, while three are enough.
    // Returning false means that it isn't tried again.
    if (!counts || (isISO && counts->count < fewestForISO)) {
        run.addReading({verification.target(), volts, meter.average, NAN});
        verification.failPoint(index);
        return false;
    }
    // The average goes through the whole conversion, but the deviation is only scaled: a spread of
    // 4 counts is 4 * span / fullWord volts wherever the range begins.
    const Statistics tester{range.ofCounts(counts->average),
                            counts->deviation * range.span() / metrology::fullWord, counts->count};
    run.addReading({verification.target(), volts, meter.average, tester.average});
    // The meter's average is also the set value, so the tester is judged against what was really
    // applied and not against the nominal volts. UncComb stays 0 without ISO.
    VerifyParam::Point point{
        .SetVal = meter.average, .MeasVal = meter.average, .ChVal = tester.average, .UncComb = 0};
    if (isISO) {
        const auto uncertainty =
            uncertaintyBudgetOf(run.session).GetCombinedVoltUnc(meter, tester, range.span());
        if (!uncertainty) {
            verification.failPoint(index); // beyond the meter's ranges
            return false;
        }
        point.UncComb = *uncertainty;
    }
    return verification.enter(index, point);
}

void readTester(Run &run, const Shared &work, const Target &target, std::size_t index,
                const Statistics &meter, TakeReadings take)
{
    // Without ISO the average is enough. With it the single readings are collected, because the
    // Type A evaluation needs them.
    if (!run.session.isISO)
        return AverageRawReading(run, target.channel, Word::Voltage, std::move(take));
    collectReadings(run, target.channel, Word::Voltage, run.session.TesterReads,
                    [=, &run](std::vector<double> counts) {
                        // Passing on nothing makes enter() fail the point, and no readings are
                        // kept for it.
                        if (counts.empty())
                            return take({});
                        // Taken before the loop below turns the counts into volts: enter()
                        // converts the statistics itself, and would otherwise convert them twice.
                        const Statistics statistics = metrology::statisticsOf(counts);
                        const VoltageRange range = voltageRangeOf(run.session.tester, target.channel);
                        for (double &each : counts)
                            each = range.ofCounts(each);
                        // Creates the entry with the target's first point. When a point is read
                        // again, the meter's values at this index are replaced.
                        auto &[ofTester, ofMeter] = work->readings[target];
                        enterTypeA(ofTester, index, range.span() / metrology::fullWord, counts);
                        ofMeter.average[index] = float(meter.average);
                        ofMeter.deviation[index] = meter.deviation;
                        take(statistics);
                    });
}

// Reads the meter, then the tester, and starts over while enter() asks for it; the channel stays
// switched on meanwhile. The point must have volts, which verifyInTurn() has checked.
void readPoint(Run &run, const Shared &work, Verification &verification, std::size_t index)
{
    const Target target = verification.target();
    const double volts = *work->volts[index];
    readVoltage(run, {target.channel, target.charges, fullRange}, int(index) + 1, volts,
                [=, &run, &verification](const Statistics &meter) {
                    readTester(run, work, target, index, meter, [=, &run, &verification](const auto &counts) {
                        if (enter(run, verification, index, volts, meter, counts))
                            readPoint(run, work, verification, index);
                    });
                });
}

void verifyInTurn(Run &run, const Shared &work, std::size_t index)
{
    // A point without volts is still reported to each verification, and the source is left alone.
    if (!work->volts[index]) {
        for (const auto &verification : work->targets)
            verification->skipPoint(index);
        return;
    }
    const double volts = *work->volts[index];
    const bool isByHand =
        run.session.tester.settings.SystemType == 7 && !run.session.equipment.isAutoCalibrator();
    setVoltageSource(run, work->measurement.position, volts,
                     isByHand ? "Apply " + platform::shownNumber(u"0.###", volts) + "V to Sense wires." : "");
    for (const auto &verification : work->targets) {
        // Captures the object itself by reference, since the unique_ptr in the list can't be
        // copied into a step.
        run.steps.then([=, &run, &verification = *verification] {
            const Target &target = verification.target();
            run.session.channel = target.channel;
            // Constants from a failed calibration aren't worth measuring, so the point fails at
            // once. No reading is made, and the action is counted as done here.
            if (verification.isOfBadCalibration()) {
                run.showTarget(target, "Skip Bad Cals");
                ++run.activity.ActionsComplete;
                return verification.failPoint(index);
            }
            run.showTarget(target, "Verifying");
            if (run.session.tester.settings.SystemType != 7)
                run.switchOff(target.channel);
            switchOnForVoltage(run, target);
            run.steps.then([=, &run, &verification] { readPoint(run, work, verification, index); });
            switchOffAfterVoltage(run, target);
        });
    }
}

// The meter is read once, under the last target, and the value serves the whole group, whose
// channels are all switched on at this point.
void readGroupPoint(Run &run, const std::vector<Verification *> &group, std::size_t index, double volts)
{
    const Target &last = group.back()->target();
    std::vector<int> channels;
    for (const Verification *verification : group)
        channels.push_back(verification->target().channel);
    readVoltage(run, last, int(index) + 1, volts, [=, &run](const Statistics &meter) {
        // Under ISO ten readings are asked for, of which enter() needs at least three for each
        // channel.
        constexpr int usualReadings = 3, readingsForISO = 10;
        readGroup(run, channels, Word::Voltage, run.session.isISO ? readingsForISO : usualReadings, 500ms,
                  [=, &run](const GroupReadings &readings) {
                      // The answer of enter() isn't used: a group isn't read again for the sake of
                      // one channel. One without readings fails alone.
                      for (Verification *verification : group) {
                          const auto found = readings.find(verification->target().channel);
                          enter(run, *verification, index, volts, meter,
                                found == readings.end()
                                    ? std::nullopt
                                    : std::optional(metrology::statisticsOf(found->second)));
                      }
                  });
    });
}

// Takes the group by value, because the targets of bad calibrations are removed from it for this
// point only.
void verifyGroupPoint(Run &run, const Shared &work, std::vector<Verification *> group, std::size_t index,
                      const std::optional<double> &volts)
{
    if (!volts) {
        for (Verification *verification : group)
            verification->skipPoint(index);
        return;
    }
    // They fail the point before they are dropped. If nobody is left, neither the source nor an
    // output is touched.
    std::erase_if(group, [=](Verification *verification) {
        if (verification->isOfBadCalibration())
            verification->failPoint(index);
        return verification->isOfBadCalibration();
    });
    if (group.empty())
        return;
    const int systemType = run.session.tester.settings.SystemType;
    setVoltageSource(run, work->measurement.position, *volts);
    for (const Verification *verification : group) {
        const Target target = verification->target();
        run.steps.then([=, &run] { run.showTarget(target, "Verifying"); });
        run.SetChannelOutput(target.channel, {.charges = target.charges});
        run.steps.pause(100ms);
        pauseForDebugging(run);
    }
    // The extra time depends on the type: a delay of 500 makes 5000 ms on types 1 and 2, 5500 ms
    // on type 3 and 500 ms on the others.
    run.steps.pause(std::chrono::milliseconds(run.session.voltageMeasureDelay)
                    + (isOneOf(systemType, 1, 2) ? 4500ms
                       : systemType == 3         ? 5000ms
                                                 : 0ms));
    // A step of its own, so that the reading begins after the outputs are set and the pause is
    // over. It copies the group and the volts, which are gone by then.
    run.steps.then([=, &run] { readGroupPoint(run, group, index, *volts); });
    // Done after each point, whereas a group's calibration disconnects the source once at its end.
    disconnectSource(run);
}

void verifyGroup(Run &run, const Shared &work)
{
    for (const bool charges : {true, false}) {
        std::vector<Verification *> group;
        for (const auto &verification : work->targets) {
            if (verification->target().charges == charges)
                group.push_back(verification.get());
        }
        if (group.empty())
            continue;
        // A charge is verified upwards, and its points are numbered so.
        for (std::size_t index = 0; index < work->volts.size(); ++index)
            run.steps.then([=, &run] {
                // The volts are stored from high to low. For a charge index 0 therefore takes
                // volts[2], the low one, and index 2 the high one; a discharge takes them as
                // stored.
                verifyGroupPoint(run, work, group, index,
                                 work->volts[charges ? work->volts.size() - 1 - index : index]);
            });
        // The calibration that follows begins with the discharge.
        if (!charges && work->type == VerifyType::PreCal && run.plan.calibrates())
            continue;
        for (const Verification *verification : group)
            run.switchOff(verification->target().channel);
    }
}

// Stops at the first failure, and what was stored before it remains. The readings come from
// readTester() under ISO, so otherwise, and for a group, there is nothing to store.
Result<void> storeReadings(const Session &session, const Work &work)
{
    for (const auto &[target, readings] : work.readings) {
        const VerifyType type = session.verifyData.typeOfNext(work.type, session.tester, target);
        if (const auto stored = storeTypeA(session.tester, type, target, readings.first, readings.second);
            !stored)
            return stored;
    }
    return {};
}

} // namespace

void verifyVoltage(Run &run, const Measurement &measurement, VerifyType type, Take<Verdicts> take)
{
    // Both checks come before anything is queued, so a bad range or point fails the run without
    // touching a channel.
    const auto range = sharedRange(run.session.tester, measurement.targets);
    if (!range)
        return run.fail(range.error());
    const auto volts = voltsOf(run.session.settings.verification.voltage, *range);
    if (!volts)
        return run.fail(volts.error());
    const auto work = std::make_shared<Work>(Work{measurement, type, *volts});
    const bool isGroup = measurement.wiring == Wiring::Group;
    // A group gets a default AdvancedVerify in place of the session's, in keeping with its points
    // being read once.
    for (const Target &target : measurement.targets)
        work->targets.push_back(std::make_unique<Verification>(
            run, type, target, voltageRangeOf(run.session.tester, target.channel).span(),
            isGroup ? AdvancedVerify() : run.session.advancedVerify));
    if (isGroup) {
        verifyGroup(run, work);
    } else {
        // Each voltage is a step for all targets, from the high one down, so the source is set
        // once for each point.
        for (std::size_t index = 0; index < work->volts.size(); ++index)
            run.steps.then([=, &run] { verifyInTurn(run, work, index); });
    }
    // By now each point has been entered, skipped or failed for each target, which finish() turns
    // into a verdict.
    run.steps.then([=, &run] {
        Verdicts verdicts;
        for (const auto &verification : work->targets)
            verdicts.push_back(verification->finish());
        // Before take(), so that a failure to store ends the run without verdicts being handed
        // over.
        if (const auto stored = storeReadings(run.session, *work); !stored)
            return run.fail(stored.error());
        take(verdicts);
    });
}

} // namespace calibration
