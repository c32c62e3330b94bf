/*
 * Calibrates the current of one range from two points, a high and a low one. calibrateCurrent()
 * queues the whole course: select the channel, measure each point, conclude, release. For a point,
 * measure() connects the shunt, holds the current and has readPoint() take the meter first and the
 * tester second; enter() keeps both in a Calibration that the steps share. conclude() makes a
 * slope and offset of the points and leaves them in session.newConstants for a later saving. Steps
 * that a step adds must run before those already waiting, or conclude() would find no points.
 */
#include "calibration/core/current/currents.h"
#include "calibration/core/current/measurements.h"
#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/session.h"
#include "metrology/twopoint.h"
#include "platform/oneof.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::fullWord, metrology::lineThrough;
using platform::isOneOf;

// In counts of the range.
struct Point {
    // `set` and `meter` are amperes turned to counts by countsOf(); `raw` comes from the tester in
    // counts already.
    double set = 0, meter = 0, raw = 0;
};

// Held by a shared pointer, as the steps run after calibrateCurrent() has returned. An empty point
// means that the tester gave no raw average for it.
struct Calibration {
    Measurement measurement;
    double fullScale = 0;
    SummaryRow &row;
    std::array<std::optional<Point>, 2> points{}; // the high one first

    const Target &target() const { return measurement.targets.front(); }
    // With a full scale of 10 A, 2.5 A becomes a quarter of fullWord.
    double countsOf(double amperes) const { return amperes / fullScale * fullWord; }
};
using Shared = std::shared_ptr<Calibration>;

std::chrono::milliseconds settleTime(int systemType)
{
    return isOneOf(systemType, 1, 2) ? 0ms : systemType == 3 ? 3000ms : systemType == 7 ? 500ms : 50ms;
}

// System type 7 is held at constant current whatever the session has chosen.
ControlType controlOf(const Session &session)
{
    return session.tester.settings.SystemType == 7 ? ControlType::ConstantCurrent : session.currentCalControl;
}

// Each reading must lie within 1 % of their mean. Of 1000, 1005, 995 and 1000 the mean is 1000 and
// 10 is allowed, so they pass; 1000, 1000, 1000 and 1040 have the mean 1010, and the last is 30
// away where 10.1 is allowed. No readings, a zero among them or a negative mean count as unsteady.
bool isSteady(const std::vector<double> &readings)
{
    constexpr double tolerance = 0.01;
    const double mean = metrology::statisticsOf(readings).average;
    return !readings.empty() && std::ranges::all_of(readings, [=](double reading) {
        return reading != 0 && std::abs(reading - mean) <= tolerance * mean;
    });
}

// In a run by hand the operator judges; otherwise four raw readings do. A current that hasn't come
// yet gets more time, while one that has come but wavers fails the run at once.
void WaitCurrentSettled(Run &run, int channel, int attempt = 0)
{
    static constexpr char unsteady[] = "Current not stabilized for measurement -- Aborting";
    constexpr int readings = 4, attempts = 3;
    if (!run.plan.isAutomatic)
        return ask(run.steps,
                   {.text = "Click OK when current has settled or Abort if current does not settle.",
                    .buttons = {platform::Button::Ok, platform::Button::Abort}},
                   [&run](const platform::Answer &answer) {
                       if (answer.button != platform::Button::Ok)
                           run.fail(unsteady);
                   });
    collectReadings(run, channel, Word::RawCurrent, readings, [=, &run](const std::vector<double> &read) {
        // A single zero among the readings is taken as a current that is still to come.
        const bool hasCome = !read.empty() && std::ranges::find(read, 0) == read.end();
        // Attempts count from 0: after the first and the second there is a pause of 2 s and
        // another look, the third one fails.
        if (hasCome ? !isSteady(read) : attempt + 1 == attempts)
            return run.fail(unsteady);
        if (hasCome)
            return;
        run.steps.pause(2s);
        WaitCurrentSettled(run, channel, attempt + 1);
    });
}

void enter(Run &run, Calibration &calibration, std::size_t index, double amperes, double meter,
           const std::optional<metrology::Statistics> &raw)
{
    run.addReading({.target = calibration.target(),
                    .command = amperes,
                    .meter = meter,
                    .tester = raw ? raw->average / fullWord * calibration.fullScale : NAN});
    // Without a raw average the point stays empty, and conclude() marks the row as not passed. The
    // reading itself is listed all the same, with NAN for the tester.
    if (raw)
        calibration.points[index] = {calibration.countsOf(amperes), calibration.countsOf(meter),
                                     raw->average};
}

void readPoint(Run &run, const Shared &calibration, std::size_t index, double amperes,
               const MaybeShunt &shunt)
{
    const Target target = calibration->target();
    // Both ways of getting the meter's value end here, so the tester is read right after it, while
    // the current is still held.
    const auto readTester = [=, &run](double meter) {
        ReadRawAverage(run, target.channel,
                       [=, &run](const auto &raw) { enter(run, *calibration, index, amperes, meter, raw); });
    };
    if (run.plan.isAutomatic)
        run.session.meter.GetAutoMeterReading(run.steps, target.charges, shunt,
                                              run.orFail<double>(readTester));
    else
        typeCurrent(run, target, int(index) + 1, amperes, shunt, readTester);
}

void measure(Run &run, const Shared &calibration, std::size_t index)
{
    const Session &session = run.session;
    const Target target = calibration->target();
    const int systemType = session.tester.settings.SystemType;
    const auto fraction = GetCalPointFraction(session.settings.calibration, target.range, index == 0);
    if (!fraction)
        return run.fail(fraction.error());
    // A fraction of 0.9 at a full scale of 10 A asks for 9 A.
    const double amperes = *fraction * calibration->fullScale;
    // The current is set in the callback, so that none is put out before the shunt is connected.
    connectShunt(run, target, calibration->measurement.position, amperes, [=, &run](const MaybeShunt &shunt) {
        run.showPoint(int(index) + 1);
        // For system type 7 the attempt is passed as 0, which leaves out the additional half
        // second in holdCurrent(); WaitCurrentSettled() watches the current there instead.
        holdCurrent(run, target,
                    {.amperes = amperes,
                     .control = controlOf(run.session),
                     .attempt = systemType == 7 ? 0 : calibration->measurement.attempt,
                     .range1Seconds = run.session.Range1CalOnTime,
                     .settleTime = settleTime(systemType)});
        if (systemType == 7)
            WaitCurrentSettled(run, target.channel);
        run.steps.then([=, &run] { readPoint(run, calibration, index, amperes, shunt); });
    });
}

// Nothing from points that don't differ.
std::optional<SlopeOffset> constantsOf(const Calibration &calibration, bool hasOutputs)
{
    const auto &[high, low] = calibration.points;
    if (!high || !low)
        return std::nullopt;
    // From raw to meter counts. Raw 1000 and 9000 against 1010 and 9050 of the meter give the
    // slope 8040 / 8000 = 1.005 and the offset 1010 - 1005 = 5.
    const auto measured = metrology::lineThroughReadings({low->raw, low->meter}, {high->raw, high->meter});
    if (!measured)
        return std::nullopt;
    if (!hasOutputs)
        return SlopeOffset{measured->slope, measured->offset};
    // From corrected to wanted counts, the way back that an output needs. With the numbers above
    // and 1000 and 9000 set, the line runs through (1010, 1000) and (9050, 9000): slope about
    // 0.995, offset about -5.
    const auto output = lineThrough({measured->at(low->raw), low->set}, {measured->at(high->raw), high->set});
    if (!output)
        return std::nullopt;
    return SlopeOffset{measured->slope, measured->offset, output->slope, output->offset};
}

void conclude(Run &run, Calibration &calibration)
{
    const auto constants = constantsOf(calibration, run.session.tester.settings.SystemType == 0);
    if (constants)
        run.session.newConstants[calibration.target()] = *constants;
    else
        calibration.row.passed = false;
    calibration.row.isDone = true;
    run.changed();
}

} // namespace

// Returns with the steps queued and nothing measured yet. The measurement needs at least one
// target, and the first stands for it.
void calibrateCurrent(Run &run, const Measurement &measurement)
{
    const Target target = measurement.targets.front();
    run.SelectCalChannel(target.channel);
    const auto calibration = std::make_shared<Calibration>(Calibration{
        .measurement = measurement,
        .fullScale = GetMaxCurrent(run.session.tester, target.channel, target.range, target.charges),
        .row = run.begin(target, Phase::Calibrate)});
    // Index 0 is the high point, as measure() and constantsOf() expect.
    for (std::size_t index = 0; index < calibration->points.size(); ++index)
        run.steps.then([=, &run] { measure(run, calibration, index); });
    // Queued behind both points, so it takes the current away before the channel is released.
    if (run.session.tester.settings.SystemType == 4)
        run.setOutput(target, 0, controlOf(run.session));
    run.steps.then([=, &run] { conclude(run, *calibration); });
    run.ReleaseCalChannel(target.channel);
}

} // namespace calibration
