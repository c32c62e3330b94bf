/*
 * Calibrates the current of an external controller from two points, set by the operator or, for an
 * EVC, by a word from the board. prepare() checks the settings before a step is queued, and the
 * steps then share one Calibration. The question about an EVC comes first, as it decides whether
 * volts are read and which shunt counts; readShunt() and measure() rely on its answer. Once the
 * output is off, the line through both points goes to session.newConstants, or the row is marked
 * as not passed.
 */
#include "calibration/core/current/currents.h"
#include "calibration/core/current/measurements.h"
#include "calibration/core/equipment/typedreading.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/session.h"
#include "metrology/twopoint.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

// The external controllers: ECC charges, ELC is a load. The operator sets their current, or a voltage that
// stands for it.
namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::fullWord;
using platform::Button, platform::formatMask, platform::isOneOf;

struct Calibration {
    Target target;
    // The volts come from the ECC settings for an ELC as well, where they have no effect: just a
    // charging target is asked about an EVC, and without one controlWord() gives 0.
    double fullScale = 0, minVolts = 0, maxVolts = 0;
    std::array<double, 2> amperes{};                         // the high point first
    // Stays 1 where the meter reads amperes; otherwise askEVCShunt() or readShunt() sets it before
    // the first point.
    double ohms = 1;                                         // of the shunt that is read
    bool isEVC = false;                                      // an External Voltage Controller
    bool readsVolts = false;                                 // the shunt's
    // Empty where the tester gave no raw average or one that rounds to 0.
    std::array<std::optional<metrology::Point>, 2> points{}; // from raw to true counts

    const char *name() const { return target.charges ? "ECC" : "ELC"; }
    // What the board puts out to such a controller.
    quint16 controlWord(double wanted) const
    {
        // The voltage that the wanted current causes across the shunt. With 0 to 5 V, 2 A through
        // 1.25 ohms need 2.5 V, which is half of fullWord.
        const double volts = wanted * ohms;
        // The limits themselves give 0 too. This keeps the quotient below between 0 and 1, and
        // equal limits never reach the division.
        if (!isEVC || volts <= minVolts || volts >= maxVolts)
            return 0;
        return quint16(std::nearbyint((volts - minVolts) / (maxVolts - minVolts) * fullWord));
    }
};
using Shared = std::shared_ptr<Calibration>;

std::chrono::milliseconds settleTime(int systemType)
{
    return systemType == 0 ? 500ms : isOneOf(systemType, 1, 2) ? 2500ms : systemType == 3 ? 3000ms : 1000ms;
}

// Recommends a shunt, which is also the value proposed for the entry, and keeps what the operator
// types.
void askEVCShunt(Run &run, const Shared &calibration)
{
    const auto [high, low] = calibration->amperes;
    // For points of 8 and 2 A, a full scale of 10 A and at most 10 V, the mean of 5 A stands for 5
    // V.
    const double meanVolts = (high + low) / 2 / calibration->fullScale * calibration->maxVolts;
    // The shunt at which the full current gives that voltage: 5 V / 10 A = 0.5 ohms, rounded to
    // hundredths.
    const double ohms = std::nearbyint(meanVolts / calibration->fullScale * 100) / 100;
    // What the shunt must bear at the high point: 8 A squared times 0.5 ohms are 32 W.
    const double watts = std::nearbyint(high * high * ohms * 100) / 100;
    run.tell("Connect a shunt across channel (B+, S+ and B-,S-)\r\nRecommended Shunt Value: "
             + platform::shownNumber(u"#.#", ohms) + " Ohms, " + platform::shownNumber(u"#.#", watts)
             + " Watts (minimum).");
    InputFloatValue(run, "EVC Shunt Value", "Enter the Value of the Shunt in Ohms", ohms,
                    [=, &run](double typed) {
                        // Written as a negation so that NaN fails too. readMeter() divides by this
                        // value, so 0 must not get through.
                        if (!(typed > 0) || !std::isfinite(typed))
                            return run.fail("The value of a shunt must be above 0. Start again.");
                        calibration->ohms = typed;
                    });
}

void askForEVC(Run &run, const Shared &calibration)
{
    ask(run.steps,
        {.text = "Is this an External Voltage Controller (EVC)?",
         .severity = platform::Severity::Question,
         .buttons = {Button::Yes, Button::No, Button::Cancel}},
        [=, &run](const platform::Answer &answer) {
            if (answer.button == Button::Cancel)
                return run.stop();
            if (answer.button == Button::Yes) {
                // An EVC is always measured by the voltage of a shunt, even if the settings have
                // the meter read amperes.
                calibration->isEVC = calibration->readsVolts = true;
                askEVCShunt(run, calibration);
            } else if (calibration->readsVolts) {
                // Here the flag still comes from the settings, and readShunt() will take the ohms
                // from there.
                run.tell("Automatic Equipment S4 is set to Shunt; please make sure the shunt value used is "
                         "entered in Value for S4.");
            }
        });
}

// Hands on amperes without their sign, whether the value is typed or read by the meter, and
// whether it came as volts or amperes.
void readMeter(Run &run, const Shared &calibration, std::size_t index, Take<double> take)
{
    const double ohms = calibration->readsVolts ? calibration->ohms : 1;
    const auto takeAmperes = [=](double read) { take(std::abs(read) / ohms); };
    if (!run.plan.isAutomatic) {
        // What the operator should see, in the unit that is typed and to five decimals: 2.5 A
        // through 0.01 ohms are 0.025 V.
        const double expected = std::nearbyint(calibration->amperes[index] * ohms * 1e5) / 1e5;
        return InputMeterReading(
            run.session, run.steps,
            {.channel = calibration->target.channel,
             .kind = calibration->target.charges ? TypedReading::Kind::ECC : TypedReading::Kind::ELC,
             .point = int(index) + 1,
             .setValue = expected,
             .isInVolts = calibration->readsVolts},
            [=, &run](const std::optional<double> &typed) { typed ? takeAmperes(*typed) : run.stop(); });
    }
    const auto quantity = calibration->readsVolts ? Meter::Quantity::Voltage : Meter::Quantity::Current;
    // The meter has to be switched to the quantity and initialized before it is read. It is done
    // anew for each point.
    run.session.meter.SetMeter(run.steps, quantity);
    run.session.meter.InitLabMeter(run.steps, quantity);
    run.session.meter.ReadLabMeter(run.steps, {}, run.orFail<double>(takeAmperes));
}

void measure(Run &run, const Shared &calibration, std::size_t index)
{
    const Target target = calibration->target;
    const double amperes = calibration->amperes[index];
    // An EVC follows the word sent below. Any other controller gets the word 0 there and has its
    // current set by hand.
    if (!calibration->isEVC)
        run.tell(QString("Set %1 Current to  ").arg(calibration->name())
                 + platform::shownNumber(u"0.###", amperes));
    run.SetChannelOutput(target.channel, {.control = target.charges ? ControlType::ECC : ControlType::ELC,
                                          .range = 1,
                                          .value = calibration->controlWord(amperes)});
    pauseForDebugging(run);
    run.steps.pause(settleTime(run.session.tester.settings.SystemType));
    // The tester is read in the callback, when the meter's value is in and the current still
    // flows.
    readMeter(run, calibration, index, [=, &run](double meter) {
        AverageRawReading(run, target.channel, Word::RawCurrent, [=, &run](const auto &raw) {
            // A missing average becomes 0 here, so that the one check below covers both cases.
            const double counts = raw ? std::nearbyint(raw->average) : 0;
            run.addReading({.target = target,
                            .command = amperes,
                            .meter = meter,
                            .tester = raw ? counts / fullWord * calibration->fullScale : NAN});
            // The point leads from raw to true counts; at a full scale of 10 A, 5 A on the meter
            // are half of fullWord. If it is left out, the row can't pass.
            if (counts > 0)
                calibration->points[index] = {counts,
                                              std::nearbyint(meter / calibration->fullScale * fullWord)};
        });
    });
}

// Fails on settings that would make the measurement pointless, before the summary gets a row.
Result<Shared> prepare(const Session &session, const Target &target)
{
    const records::ExtParam &ext = session.tester.ExtParams[target.channel];
    const auto calibration = std::make_shared<Calibration>(
        Calibration{.target = target,
                    .fullScale = target.charges ? ext.ECCmax : ext.ELCmax,
                    .minVolts = ext.ECCminV,
                    .maxVolts = ext.ECCmaxV,
                    .readsVolts = session.settings.equipment.shunts[fullRange - 1].readsShunt != 0});
    // Both points and the counts are reckoned from it, and it is a divisor, so 0 and NaN are
    // refused.
    if (!(calibration->fullScale > 0))
        return failure(
            QString("Channel %1 has no maximum current for %2. Set it in the tab \"Channel Settings\".")
                .arg(session.tester.shownNumber(target.channel))
                .arg(calibration->name()));
    const CalibrationPoints &points = session.settings.calibration;
    // The order matters: the high point goes to index 0. A text of "80" at a full scale of 10 A
    // makes 8 A.
    for (std::size_t index = 0; const QString &text : {points.eccElcHigh, points.eccElcLow}) {
        const auto percent = numberIn(text);
        if (!percent || *percent < 0 || *percent > 100)
            return failure(
                QString("\"%1\" is no percentage. Correct the calibration points of ECC/ELC.").arg(text));
        calibration->amperes[index++] = *percent / 100 * calibration->fullScale;
    }
    // Two equal currents would give no line.
    if (calibration->amperes[0] == calibration->amperes[1])
        return failure("The calibration points of ECC/ELC must differ.");
    return calibration;
}

void readShunt(Run &run, const Shared &calibration)
{
    // Without a shunt the ohms stay 1, and for an EVC the operator's entry must not be
    // overwritten.
    if (!calibration->readsVolts || calibration->isEVC)
        return;
    run.orFail<RunShunt>([=](const RunShunt &shunt) { calibration->ohms = shunt.ohms; })(
        shuntOfRow(run.session.settings.equipment, fullRange));
}

} // namespace

void calibrateExternal(Run &run, const Measurement &measurement)
{
    const Target target = measurement.targets.front();
    const auto prepared = prepare(run.session, target);
    if (!prepared)
        return run.fail(prepared.error());
    const Shared calibration = *prepared;
    SummaryRow &row = run.begin(target, Phase::Calibrate);
    // Equal voltage limits leave no span to steer by, so the question is spared.
    if (target.charges && calibration->minVolts != calibration->maxVolts)
        askForEVC(run, calibration);
    // In a step of its own, since `isEVC` isn't known until the question above has been answered.
    run.steps.then([=, &run] { readShunt(run, calibration); });
    for (std::size_t index = 0; index < calibration->points.size(); ++index)
        run.steps.then([=, &run] { measure(run, calibration, index); });
    // Queued ahead of the evaluation, so the output is off before the row is reported as done.
    run.switchOff(target.channel);
    run.steps.then([=, &run, &row] {
        const auto &[high, low] = calibration->points;
        const auto line = high && low ? metrology::lineThroughReadings(*low, *high) : std::nullopt;
        // A slope of 0 or below would mean that the raw value doesn't rise with the current.
        if (line && line->slope > 0) // no limits are set for these
            run.session.newConstants[target] = {line->slope, line->offset};
        else
            row.passed = false;
        row.isDone = true;
        run.changed();
    });
}

} // namespace calibration
