/*
 * Measures what a single channel puts out when it should give a small signal or none, and appends
 * one line for a target to a tab-separated text. startQualityTest refuses bad requests, builds a
 * plan for the one channel and starts the run. Inside the run the equipment is prepared first,
 * then testAll queues a step for each target. That step picks the test, which connects a shunt or
 * voltage source, sets the output, waits, reads and stores. Since these are queued steps and
 * callbacks, whatever must follow a wait has to be queued too.
 */
#include "calibration/core/current/quality.h"

#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/run/choice.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/session.h"
#include "metrology/twopoint.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::fullWord;
using platform::isOneOf;

// Gives the noise tests a signal well above zero: 0.5 A in a range of 100 A.
constexpr double smallFraction = 0.005; // of full scale

// Copied into each queued step, as testAll has returned by the time the steps run.
struct Work {
    QualityTest test;
    int position;
};

// The titles must name the same columns, in the same order, as the fields that append() writes.
struct Texts {
    const char *file, *titles;
};

Texts textsOf(QualityTest test)
{
    switch (test) {
    case QualityTest::CurrentNoise:
        return {"Current Noise Test.txt", "Channel\tMode\tRange\tStandard Deviation"};
    case QualityTest::Leakage:
        return {"Current Leakage Test.txt", "Channel\tMode\tRange\tLeakage (uA)"};
    case QualityTest::VoltageNoise:
        break;
    }
    return {"Voltage Noise Test.txt", "Channel\tMode\tStandard Deviation"};
}

// The channel is written counted from 1, so index 0 appears as 1. A voltage has no range field,
// which is why its titles have one column fewer.
Result<void> append(const Tester &tester, QualityTest test, const Target &target, double value)
{
    const auto [file, titles] = textsOf(test);
    const QString path = tester.paths().inSystem(file);
    QStringList fields{QString::number(target.channel + 1), ModeName(target.charges)};
    if (!target.isVoltage())
        fields << QString::number(target.range);
    fields << platform::shownNumber(u"##0.000", value);
    // Titles go only into a file that doesn't exist yet, so this has to be asked before the
    // append. They are written together with the first result.
    const QString beginning = platform::isMissing(path) ? QString(titles) + "\r\n" : QString();
    return platform::appendToFile(path, platform::toAnsi(beginning + fields.join(u'\t') + "\r\n"));
}

// A result that can't be written fails the run, so that it isn't lost unnoticed.
void store(Run &run, QualityTest test, const Target &target, double value)
{
    if (const auto stored = append(run.session.tester, test, target, value); !stored)
        run.fail(stored.error());
}

// The DAC's word for a true one, as far as the channel is calibrated.
Result<quint32> wordFor(const Tester &tester, const Target &target, double counts)
{
    const SlopeOffset constants = slopeOffsetOf(tester, target);
    // Turns the line counts = slope * word + offset around. With a slope of 1.02 and an offset of
    // 10, 1030 counts need the word 1000.
    const double word = std::nearbyint((counts - constants.offset) / constants.slope);
    // A slope of 0 gives infinity, or NaN when the counts equal the offset. Neither may reach the
    // conversion to an integer below.
    if (!std::isfinite(word))
        return failure(QString("Channel %1 has no valid constants in range %2. Calibrate it first.")
                           .arg(tester.shownNumber(target.channel))
                           .arg(target.range));
    // A positive offset makes the word for a true zero negative: 0 counts with an offset of 20 and
    // a slope of 1 give -20. That becomes 0 here, where an unsigned conversion alone couldn't hold
    // it.
    return quint32(std::clamp(word, 0.0, fullWord));
}

// Ends with a queued pause and doesn't wait itself. Callers must queue their reading with
// run.steps.then, or it would be taken before the output has settled.
void drive(Run &run, const Target &target, double counts, std::chrono::milliseconds settleTime)
{
    const auto word = wordFor(run.session.tester, target, counts);
    if (!word)
        return run.fail(word.error());
    run.SetChannelOutput(target.channel, {.charges = target.charges, .range = target.range, .value = *word});
    pauseForDebugging(run);
    run.steps.pause(settleTime);
}

// The deviation is that of the raw words and is stored as it comes, not converted to amperes or
// volts.
void measureNoise(Run &run, QualityTest test, const Target &target)
{
    const Word word = target.isVoltage() ? Word::RawVoltage : Word::RawCurrent;
    CollectRawSamples(run, target.channel, word, [=, &run](const std::optional<double> &deviation) {
        if (!deviation)
            return run.fail(QString("Channel %1 doesn't report itself.")
                                .arg(run.session.tester.shownNumber(target.channel)));
        store(run, test, target, *deviation);
    });
}

void testCurrentNoise(Run &run, const Work &work, const Target &target)
{
    const Session &session = run.session;
    const int type = session.tester.settings.SystemType;
    const double amperes =
        smallFraction * GetMaxCurrent(session.tester, target.channel, target.range, target.charges);
    // Looks for the shunt beforehand only to give this message. If the table itself can't be
    // loaded, SelectShunt below loads it again and reports that error.
    const auto table = LoadShuntTable(session.settings.equipment);
    if (table && !shuntFor(*table, amperes))
        return run.fail("Current Exceeds maximum shunt voltage.");
    run.session.equipment.SelectShunt(run.steps, target.charges, work.position, amperes,
                                      run.orFail<RunShunt>([=, &run](const RunShunt &) {
                                          drive(run, target, smallFraction * fullWord,
                                                type == 0                ? 500ms
                                                : isOneOf(type, 1, 2, 3) ? 5000ms
                                                                         : 1000ms);
                                          run.steps.then([=, &run] { measureNoise(run, work.test, target); });
                                      }));
}

// Only type 0 depends on the test: 1000 ms for leakage, 500 ms for voltage noise. The other types
// have one time for both.
std::chrono::milliseconds shortSettleTime(int systemType, std::chrono::milliseconds ofType0)
{
    return systemType == 0 ? ofType0 : isOneOf(systemType, 1, 2) ? 260ms : systemType == 3 ? 3000ms : 1000ms;
}

// Reads the shunt's voltage before and after the output is set to zero, and takes the difference,
// so that a constant offset of the meter cancels out. With 0.10 mV before, 0.35 mV after and a
// shunt of 0.1 ohm, 0.25 mV / 0.1 ohm is 2.5 mA, stored as 2500.
void testLeakage(Run &run, const Work &work, const Target &target)
{
    const auto readVolts = [&run](const Take<double> &take) {
        run.session.meter.measureOnce(run.steps, "VOLT:DC", run.orFail<double>(take));
    };
    // The first shunt, as there should be no current at all.
    run.session.equipment.SelectShunt(
        run.steps, target.charges, work.position, 0, run.orFail<RunShunt>([=, &run](const RunShunt &shunt) {
            readVolts([=, &run](double whileOff) {
                // Zero counts still pass through the channel's constants, so this is the
                // calibrated zero and not simply the word 0.
                drive(run, target, 0, shortSettleTime(run.session.tester.settings.SystemType, 1000ms));
                run.steps.then([=, &run] {
                    readVolts([=, &run](double volts) {
                        constexpr double microamperes = 1e6;
                        // A difference below zero is stored as 0.
                        store(run, work.test, target,
                              std::max((volts - whileOff) / shunt.ohms * microamperes, 0.0));
                    });
                });
            });
        }));
}

// The source gives 0.5 % of the channel's span: 25 mV for 0 V to 5 V, but 50 mV for -5 V to 5 V.
void testVoltageNoise(Run &run, const Work &work, const Target &target)
{
    const records::ChParm &channel = run.session.tester.ChParms[target.channel];
    const double volts = smallFraction * (channel.maxV - channel.minV);
    const auto measure = [=, &run] {
        run.SetChannelOutput(target.channel, {.charges = target.charges});
        pauseForDebugging(run);
        run.steps.pause(shortSettleTime(run.session.tester.settings.SystemType, 500ms));
        run.steps.then([=, &run] { measureNoise(run, work.test, target); });
    };
    // SelectShunt works this out itself from the direction, but SelectVoltageSource has to be
    // told.
    const bool hasSupply = target.charges || !run.session.settings.equipment.noDischargeSupply;
    run.session.equipment.SelectVoltageSource(run.steps, work.position, volts, run.orFail(measure),
                                              hasSupply);
}

// Looks only at the plan's first channel, so the plan must hold at least one.
void testAll(Run &run, const Work &work)
{
    const int channel = run.plan.channels.front();
    run.SelectCalChannel(channel);
    std::vector<Target> targets = chosenTargets(run.session.tester, run.plan, run.plan.channels);
    // Brings the directions of one range together and keeps their order. Charge 1, charge 2,
    // discharge 1, discharge 2 becomes charge 1, discharge 1, charge 2, discharge 2.
    std::ranges::stable_sort(targets, {}, &Target::range);
    for (const Target &target : targets) {
        run.steps.then([=, &run] {
            run.showTarget(target, work.test == QualityTest::Leakage ? "Leakage Test" : "Noise Test");
            if (target.isVoltage())
                run.status(4, "Range: All");
            switch (work.test) {
            case QualityTest::CurrentNoise:
                return testCurrentNoise(run, work, target);
            case QualityTest::Leakage:
                return testLeakage(run, work, target);
            case QualityTest::VoltageNoise:
                return testVoltageNoise(run, work, target);
            }
        });
        // Comes after each target, so that the next one starts with the output off. The first
        // reading of the leakage test relies on that.
        run.switchOff(channel);
    }
    run.ReleaseCalChannel(channel);
}

// The meter is addressed only from the callback of the opened port, so a port that fails to open
// ends in run.orFail and not in a silent meter.
void connectMeter(Run &run)
{
    run.session.meter.OpenMasterCommPort(
        run.steps, false, run.orFail([&run] { run.session.meter.ConnectToMeter(run.steps, run.orFail()); }));
}

} // namespace

Result<void> startQualityTest(Session &session, QualityTest test, int channel, int position,
                              std::function<void()> ended)
{
    const bool isCurrent = test != QualityTest::VoltageNoise;
    if (const auto checked = session.commands.checkChannel(channel); !checked)
        return checked;
    // The tests have shunts and voltages connected for them and never ask the operator to do it.
    if (!session.equipment.isAutoCalibrator())
        return failure("These tests need an auto-calibrator. Choose it in the tab \"Calibration Settings\".");
    RunPlan plan = planOf(session.settings.calibrate);
    plan.type = isCurrent ? CalType::Current : CalType::Voltage;
    // Only the leakage test reads the meter; the noise tests use the channel's own samples.
    plan.isAutomatic = test == QualityTest::Leakage;
    plan.channels = {channel};
    // Without this a run would start, find no targets and end without a result.
    if (chosenTargets(session.tester, plan, plan.channels).empty())
        return failure("Tick what to test in the tab \"Calibrate\": charge or discharge, and the ranges.");
    Run &run = session.run;
    return run.start(
        plan,
        [=, &run] {
            run.session.equipment.prepare(run.steps, run.orFail());
            if (test == QualityTest::Leakage)
                connectMeter(run);
            // Queued, so that testAll begins only after the steps of preparing and connecting
            // queued before it.
            run.steps.then([=, &run] { testAll(run, {test, position}); });
        },
        [ended = std::move(ended)](const Run::Ending &) {
            // The default is an empty function, and calling one throws.
            if (ended)
                ended();
        });
}

} // namespace calibration
