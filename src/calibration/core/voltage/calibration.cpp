/*
 * Calibrates the voltage of channels by reading a low and a high point with both the meter and the
 * tester's raw counts and fitting a line through them. calibrateVoltage() turns the percentages of
 * the settings into volts and queues the steps, either channel by channel or for a whole group at
 * once. Both ways hand their readings to enter(), which gathers them in a Calibration that the
 * steps share. conclude() is queued last and makes new constants of them, so it relies on steps
 * added by a running step being done before it.
 */
#include "calibration/core/session.h"
#include "calibration/core/voltage/measurements.h"
#include "calibration/core/voltage/voltages.h"
#include "metrology/twopoint.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using platform::isOneOf;

struct Point {
    double volts = 0;
    int number = 1; // 1 is the low one
};

// What the points have brought so far.
struct Calibration {
    Measurement measurement;
    std::map<Target, metrology::CalPoints> points;
    std::map<Target, int> pointsRead;
    // Rows of the run, filled in for each target before the first step. conclude() looks them up
    // with at() and so needs them all.
    std::map<Target, SummaryRow *> rows;
    std::optional<bool> charged; // the last one measured
};
using Shared = std::shared_ptr<Calibration>;

// Without counts the reading is still listed, with NAN for the tester, but pointsRead isn't
// raised, and so conclude() fails the target.
void enter(Run &run, Calibration &calibration, const Target &target, const Point &point, double meter,
           std::optional<double> counts)
{
    const VoltageRange range = voltageRangeOf(run.session.tester, target.channel);
    run.addReading({.target = target,
                    .command = point.volts,
                    .meter = meter,
                    .tester = counts ? range.ofCounts(*counts) : NAN});
    if (!counts)
        return;
    // Point 1 goes to index 0 and point 2 to index 1. The fit gets whole 16-bit counts, while the
    // reading listed above comes from the unrounded average.
    calibration.points[target][std::size_t(point.number - 1)] = {
        .RawVal = platform::roundTo<quint16>(*counts).value_or(0), .InputVal = meter};
    ++calibration.pointsRead[target];
}

void conclude(Run &run, Calibration &calibration)
{
    for (const Target &target : calibration.measurement.targets) {
        const VoltageRange range = voltageRangeOf(run.session.tester, target.channel);
        // A line needs both points; a target that was never read has 0 here. The fit can also come
        // back empty, and either way the target gets no new constants.
        const auto line = calibration.pointsRead[target] == 2
                              ? metrology::voltageFit(calibration.points[target], range.min, range.max)
                              : std::nullopt;
        SummaryRow &row = *calibration.rows.at(target);
        row.isDone = true;
        if (line)
            run.session.newConstants[target] = {line->slope, line->offset};
        else
            row.passed = false;
    }
    run.changed();
}

void promptMode(Run &run, Calibration &calibration, bool charges)
{
    // exchange() stores the new mode and returns the one before. At first that is empty, which
    // differs from both modes, so the first target prompts too.
    if (std::exchange(calibration.charged, charges) != charges && run.session.settings.prompts.modeChange)
        run.tell(charges ? "Set connections for charge" : "Set connections for discharge");
}

void measure(Run &run, const Shared &calibration, const Target &target, const Point &point)
{
    run.session.channel = target.channel;
    run.showTarget(target, "Calibrating");
    run.switchOff(target.channel);
    // Queued rather than called, to keep its place between switching off and switching on.
    run.steps.then([=, &run] { promptMode(run, *calibration, target.charges); });
    switchOnForVoltage(run, target);
    // The tester is read from within the meter's callback, so that enter() gets both values for
    // the same setting of the source.
    readVoltage(run, target, point.number, point.volts, [=, &run](const metrology::Statistics &meter) {
        AverageRawReading(run, target.channel, Word::RawVoltage, [=, &run](const auto &counts) {
            enter(run, *calibration, target, point, meter.average,
                  counts ? std::optional(counts->average) : std::nullopt);
        });
    });
    switchOffAfterVoltage(run, target);
}

QString connectionFor(const Run &run, const Point &point)
{
    // Only on type 7 without equipment does the operator connect the voltage by hand; elsewhere
    // there is no text to show.
    if (run.session.tester.settings.SystemType != 7
        || run.session.settings.equipment.equipment != Equipment::None)
        return {};
    const QString volts = platform::shownNumber(u"0.###", point.volts);
    return (point.number == 1 ? "Ensure channel is off. Connect a low voltage (approx. " + volts
                              : "Connect a high voltage (approx. " + volts)
           + " V suggested) across battery sense wires. Click OK when ready.";
}

void calibrateInTurn(Run &run, const Shared &calibration, const Point &point)
{
    // Set once for all targets, so each of them is measured at the low point before the source
    // goes to the high one.
    setVoltageSource(run, calibration->measurement.position, point.volts, connectionFor(run, point));
    for (const Target &target : calibration->measurement.targets)
        run.steps.then([=, &run] { measure(run, calibration, target, point); });
}

void measureGroup(Run &run, const Shared &calibration, const std::vector<Target> &targets, const Point &point)
{
    const int systemType = run.session.tester.settings.SystemType;
    setVoltageSource(run, calibration->measurement.position, point.volts);
    std::vector<int> channels;
    for (const Target &target : targets) {
        channels.push_back(target.channel);
        run.steps.then([=, &run] { run.showTarget(target, "Calibrating"); });
        run.setOutput(target, 0);
        run.steps.pause(100ms);
        pauseForDebugging(run);
    }
    // The outputs of the whole group settle together: 5000 ms on types 1 and 2, 5500 ms on type 3
    // and 2500 ms on the others.
    run.steps.pause(2500ms + (isOneOf(systemType, 1, 2) ? 2500ms : systemType == 3 ? 3000ms : 0ms));
    // One reading of the meter, made under the last target, serves every channel of the group.
    readVoltage(
        run, targets.back(), point.number, point.volts, [=, &run](const metrology::Statistics &meter) {
            constexpr int readings = 3;
            run.steps.pause(650ms);
            readGroup(run, channels, Word::RawVoltage, readings, {}, [=, &run](const GroupReadings &read) {
                for (const Target &target : targets) {
                    const auto found = read.find(target.channel);
                    // A channel that is absent from the readings gets no counts and fails alone,
                    // without stopping the others.
                    enter(run, *calibration, target, point, meter.average,
                          found == read.end()
                              ? std::nullopt
                              : std::optional(metrology::statisticsOf(found->second).average));
                }
            });
        });
}

void calibrateGroup(Run &run, const Shared &calibration, const std::array<Point, 2> &points)
{
    // The discharge reads low then high and the charge high then low, so the source needn't move
    // between the modes.
    for (const bool charges : {false, true}) {
        std::vector<Target> targets;
        std::ranges::copy_if(calibration->measurement.targets, std::back_inserter(targets),
                             [=](const Target &target) { return target.charges == charges; });
        if (targets.empty())
            continue;
        // From where the mode before has left the source.
        for (const Point &point : {points[charges ? 1 : 0], points[charges ? 0 : 1]})
            run.steps.then([=, &run] { measureGroup(run, calibration, targets, point); });
        // The verification that follows begins with the charge.
        if (charges && run.plan.verifiesAfter())
            continue;
        for (const Target &target : targets)
            run.switchOff(target.channel);
    }
    disconnectSource(run);
}

} // namespace

void calibrateVoltage(Run &run, const Measurement &measurement)
{
    const auto range = sharedRange(run.session.tester, measurement.targets);
    if (!range)
        return run.fail(range.error());
    const CalibrationPoints &settings = run.session.settings.calibration;
    std::array<Point, 2> points;
    for (int index = 0; const QString &text : {settings.voltageLow, settings.voltageHigh}) {
        const auto percent = numberIn(text);
        if (!percent || *percent < 0 || *percent > 100)
            return run.fail(
                QString("\"%1\" is no percentage. Correct the calibration points of the voltage.").arg(text));
        points[std::size_t(index)] = {range->at(*percent), index + 1};
        ++index;
    }
    // Owned by the queued steps, which run after this function has returned.
    const auto calibration = std::make_shared<Calibration>(Calibration{.measurement = measurement});
    for (const Target &target : measurement.targets)
        calibration->rows[target] = &run.begin(target, Phase::Calibrate);
    if (measurement.wiring == Wiring::Group) {
        calibrateGroup(run, calibration, points);
    } else {
        for (const Point &point : points)
            run.steps.then([=, &run] { calibrateInTurn(run, calibration, point); });
    }
    run.steps.then([=, &run] { conclude(run, *calibration); });
}

} // namespace calibration
