/*
 * Calibrates and verifies the current of several channels on one board without a lab meter: the
 * tester's own voltage reading across a shunt tells the true current. After start(),
 * askChannels(), takeChannels(), pollBoard(), askForShunt() and measure() follow one another, each
 * leading to the next through the run's steps. hold() and read() serve both calibration and
 * verification; they need the voltage constants in force and m_FastShuntValue above 0. One line
 * measured at full range is entered for each range and, if m_CopyCurrentToOtherMode is set, for
 * the other mode too. The constants are saved before the last verification.
 */
#include "calibration/core/current/fast.h"

#include "calibration/core/constants/saving.h"
#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/results/calactivity.h"
#include "calibration/core/run/choice.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/run/verification.h"
#include "calibration/core/session.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::fullWord;
using platform::Button, platform::Severity;

constexpr auto measuringRest = 130ms;

} // namespace

FastCalibration::FastCalibration(Session &session, AskShunt askShunt)
    : m_session(session), m_run(session.run), m_askShunt(std::move(askShunt))
{}

// Fails at once if no mode is chosen; later failures go through the run. `ended` is called just
// for a run that was started.
Result<void> FastCalibration::start(std::function<void()> ended)
{
    RunPlan plan = planOf(m_session.settings.calibrate);
    // The options give the task and the modes; what follows is fixed for this kind of run,
    // whatever they say.
    plan.type = CalType::Current;
    plan.isAutomatic = false;
    plan.hasReference = false;
    if (plan.modes.empty())
        return failure(noModeChosen);
    plan.ranges = {1, 2, 3, fullRange};
    // A value from an earlier run must not serve this one.
    m_FastShuntValue = 0;
    return m_run.start(
        plan, [this] { askChannels(); },
        [this, ended = std::move(ended)](const Run::Ending &ending) {
            // The messages go to m_after, not to the steps of the run that is ending. They appear
            // in this order, with `ended` behind them.
            if (m_run.NewValuesSaved)
                ask(m_after, {.text = "New calibration values have been saved."});
            if (ending == Run::Ending::Complete)
                ask(m_after, {.text = outcomeText(m_run.activity, m_session.tester)});
            if (const QString rejected = badCalsNotSaved(m_session.tester); !rejected.isEmpty())
                ask(m_after, {.text = rejected, .severity = Severity::Warning});
            if (ended)
                m_after.then(ended);
        });
}

// A group is always asked for. Otherwise the operator is asked only if the prompt at the start is
// switched on; without it, the session's channel or all of them are taken.
void FastCalibration::askChannels()
{
    const CalibrateOptions &options = m_session.settings.calibrate;
    const QString shown = QString::number(m_session.tester.shownNumber(m_session.channel));
    const bool prompts = m_session.settings.prompts.calibrationStart;
    const bool isSingle = !options.groupChannels && !options.allChannels;
    if (isSingle && !prompts)
        return takeChannels(shown);
    if (!options.groupChannels && !prompts)
        return takeChannels("all");
    ask(m_run.steps,
        {.text = options.groupChannels ? "Enter Channel Range" : "Enter Channel to Calibrate",
         .title = options.groupChannels ? "Group of Channels" : "Calibrate Channel",
         .buttons = {Button::Ok, Button::Cancel},
         .input = shown},
        [this](const platform::Answer &answer) {
            // An empty entry counts as a cancellation.
            if (answer.button != Button::Ok || answer.input.trimmed().isEmpty())
                return m_run.stop();
            takeChannels(answer.input);
        });
}

void FastCalibration::takeChannels(const QString &list)
{
    const auto chosen = chooseChannels(m_session, list);
    if (!chosen)
        return m_run.fail(chosen.error());
    m_run.plan.channels = chosen->channels;
    if (!chosen->leftOut.isEmpty())
        m_run.tell("These channels are left out:\r\n" + chosen->leftOut, Severity::Warning);
    AskCopyCalToOtherMode(m_run, [this](bool copies) { m_CopyCurrentToOtherMode = copies; });
    m_run.tell("All channels must be calibrated in voltage already");
    m_run.tell("Make sure you have a shunt connected to the channels.");
    // In a step, so that the operator has seen the messages above before the boards are compared.
    m_run.steps.then([this] {
        const Tester &tester = m_session.tester;
        const auto &channels = m_run.plan.channels;
        // pollBoard() asks one board, that of the first channel, so the others must share it.
        if (std::ranges::any_of(channels, [&](int channel) {
                return tester.boardOf(channel) != tester.boardOf(channels.front());
            }))
            return m_run.fail("All channels must be on the same controller board.");
        pollBoard();
    });
}

// No transmission and no answer end the run. A board that answers but isn't good gets its firmware
// first, and the shunt is asked for after that.
void FastCalibration::pollBoard()
{
    const int board = m_session.tester.boardOf(m_run.plan.channels.front());
    await<Answer>(
        m_run.steps, [=, this](const Take<Answer> &answered) { m_session.commands.poll(board, answered); },
        [=, this](const Answer &answer) {
            if (answer.outcome == boards::Outcome::TransmitFailed)
                return m_run.fail("LAN card not responding.");
            if (!answer.hasCome())
                return m_run.fail("No controller board");
            if (answer.isGood())
                return askForShunt();
            m_run.loadFirmware(board);
            m_run.tell("Firmware Downloaded.");
            m_run.steps.then([this] { askForShunt(); });
        });
}

void FastCalibration::askForShunt()
{
    m_session.meter.SetMeterLocal(m_run.steps, [] { return true; });
    // A pointer to a pointer, because the dialog doesn't exist until the step runs, while both
    // callbacks have to share its place already.
    const auto dialog = std::make_shared<std::shared_ptr<void>>(); // the steps own it
    await<std::optional<double>>(
        m_run.steps, [=, this](const auto &take) { *dialog = m_askShunt(take); },
        [=, this](const std::optional<double> &ohms) {
            // Lets go of the dialog as soon as it has answered.
            dialog->reset();
            m_FastShuntValue = ohms.value_or(0);
            // No answer, 0 or less adds no further steps, so nothing is measured. read() divides
            // by this value.
            if (!(m_FastShuntValue > 0))
                return;
            m_run.tell("Place Calibration Box in BYPASS mode and connect V sense ground to box.");
            m_run.steps.then([this] { measure(); });
        });
}

// Goes through the channels of one mode before the next mode: channels 1 and 2 with both modes
// give 1 and 2 in the first mode, then 1 and 2 in the second.
std::vector<Target> FastCalibration::targets() const
{
    std::vector<Target> all;
    for (const bool charges : m_run.plan.modes) {
        for (const int channel : m_run.plan.channels)
            all.push_back({channel, charges, fullRange});
    }
    return all;
}

// Each part is a step that adds its own steps when its turn comes, so the last verification isn't
// set up before the calibration is through.
void FastCalibration::measure()
{
    if (m_run.plan.verifiesBefore())
        m_run.steps.then([this] { verify(VerifyType::PreCal); });
    if (m_run.plan.calibrates())
        m_run.steps.then([this] { calibrate(); });
    if (m_run.plan.verifiesAfter())
        m_run.steps.then([this] { verify(VerifyType::PostCal); });
}

void FastCalibration::calibrate()
{
    m_run.status(0, "Calibrating Current");
    // exchange() hands true to the first target's step and false to the others, since the first
    // one needs longer waits.
    for (bool isFirst = true; const Target &target : targets())
        m_run.steps.then(
            [=, this, isFirst = std::exchange(isFirst, false)] { calibrateChannel(target, isFirst); });
    // What the steps above may bring, not what they have brought. A target whose measurement fails
    // stays in the list and is passed over in storing, as it has no new constants.
    std::vector<Target> measured;
    for (const Target &target : targets()) {
        for (int range = 1; range <= fullRange; ++range) {
            measured.push_back({target.channel, target.charges, range});
            if (m_CopyCurrentToOtherMode)
                measured.push_back({target.channel, !target.charges, range});
        }
    }
    // This must happen while the measurements are still waiting in the queue. Otherwise a channel
    // that fails now would have its former values stored as if they were new.
    for (const Target &target : measured)
        m_session.newConstants.erase(target); // of an earlier run
    // If the task goes on to a verification, the constants are saved without a question, as
    // verifyChannel() works with those in force.
    if (m_run.plan.task != Task::Calibrate)
        return m_run.save(measured);
    ask(m_run.steps, savingQuestion(m_session, measured), [=, this](const platform::Answer &answer) {
        // A No keeps the values, marked as declined.
        if (answer.button != Button::Yes)
            return decline(m_session.newConstants, measured);
        m_run.save(measured);
    });
}

// Sets the output at full range and waits until it can be read. The first channel takes 2 s, 1 s
// and 1.13 s, a later one 1.13 s.
void FastCalibration::hold(const Target &target, double amperes, ControlType control, bool isFirst)
{
    const double full = GetMaxCurrent(m_session.tester, target.channel, fullRange, target.charges);
    // The sign is dropped because the output carries its direction in `charges`. At a full scale
    // of 10 A, 5 A make half of fullWord.
    const double word = std::nearbyint(std::abs(amperes) / full * fullWord);
    const int number = m_session.tester.shownNumber(target.channel);
    // Must come before the word is cast to an integer. The negations catch NaN as well, and a full
    // scale of 0 is refused by the first part.
    if (!(full > 0) || !(word <= fullWord))
        return m_run.fail(QString("Channel %1 can't give %2 A.").arg(number).arg(amperes));
    m_run.status(2, "Set Point: " + platform::shownNumber(u"0.0000##", amperes));
    m_run.status(3, QString("Setting Current for channel %1").arg(number));
    const Output output{.charges = target.charges, .control = control, .value = quint32(word)};
    m_run.SetChannelOutput(target.channel, output);
    if (isFirst) {
        m_run.steps.pause(2s);
        // The same output is sent a second time for the first channel, with a pause on either
        // side.
        m_run.SetChannelOutput(target.channel, output);
        m_run.steps.pause(1s);
    }
    m_run.steps.pause(1s + measuringRest);
}

// Reads the raw current, then the raw voltage, while the output is held. If either is missing,
// `take` gets nothing.
void FastCalibration::read(const Target &target, Take<std::optional<Reading>> take)
{
    ReadRawAverage(m_run, target.channel, [=, this](const auto &current) {
        AverageRawReading(m_run, target.channel, Word::RawVoltage, [=, this](const auto &voltage) {
            if (!current || !voltage)
                return take(std::nullopt);
            const records::ChParm &channel = m_session.tester.ChParms[target.channel];
            // The voltage's own constants, for the same mode. This is why the channels must be
            // calibrated in voltage beforehand.
            const SlopeOffset constants =
                slopeOffsetOf(m_session.tester, {target.channel, target.charges, voltageRange});
            // The raw voltage is corrected in counts first and scaled to volts afterwards, since
            // the offset is in counts.
            const double counts = voltage->average * constants.slope + constants.offset;
            // Counts span minV to maxV. With 0 to 5 V, half of fullWord is 2.5 V, and a shunt of
            // 0.5 ohms makes 5 A of it.
            const double volts = counts / fullWord * (channel.maxV - channel.minV) + channel.minV;
            const double amperes = std::abs(volts) / m_FastShuntValue;
            m_run.status(3, "Shunt Reading: " + platform::shownNumber(u"0.00####", amperes));
            // The current stays raw, as the calibration looks for the very line that corrects it.
            take(Reading{std::nearbyint(current->average), amperes});
        });
    });
}

void FastCalibration::calibrateChannel(const Target &target, bool isFirst)
{
    m_session.channel = target.channel;
    SummaryRow &row = m_run.begin(target, Phase::Calibrate);
    m_run.SelectCalChannel(target.channel);
    m_run.steps.pause(250ms);
    // The first channel is selected twice, with 1.5 s more to wait in all.
    if (isFirst) {
        m_run.steps.pause(1s);
        m_run.SelectCalChannel(target.channel);
        m_run.steps.pause(500ms);
    }
    const double full = GetMaxCurrent(m_session.tester, target.channel, fullRange, target.charges);
    const auto points = std::make_shared<std::vector<metrology::Point>>(); // the high one first
    // The high point is measured first, so it is at the front and the low one at the back. The
    // line below is taken from low to high.
    for (const bool isHigh : {true, false})
        m_run.steps.then([=, this] {
            const auto fraction = GetCalPointFraction(m_session.settings.calibration, fullRange, isHigh);
            if (!fraction)
                return m_run.fail(fraction.error());
            const double amperes = *fraction * full;
            hold(target, amperes, m_session.currentCalControl, isFirst);
            read(target, [=, this](const std::optional<Reading> &reading) {
                // Listed even if nothing was read, with NAN in place of the values.
                m_run.addReading({.target = target,
                                  .command = amperes,
                                  .meter = reading ? reading->amperes : NAN,
                                  .tester = reading ? reading->raw / fullWord * full : NAN});
                // From raw counts to those of the true current: at a full scale of 10 A, 5 A
                // through the shunt are half of fullWord.
                if (reading)
                    points->push_back({reading->raw, reading->amperes / full * fullWord});
            });
        });
    // The output goes off before the channel is released, and both come before the evaluation.
    m_run.switchOff(target.channel);
    m_run.ReleaseCalChannel(target.channel);
    m_run.steps.then([=, this, &row] {
        // If one point is missing, the size isn't 2 and there is no line. Two readings may fail to
        // give one too.
        const auto line = points->size() == 2
                              ? metrology::lineThroughReadings(points->back(), points->front())
                              : std::nullopt;
        row.isDone = true;
        if (!line)
            row.passed = false;
        // The line is in counts, not amperes, so the one from full range can be entered for each
        // range. Without a line nothing is entered.
        for (int range = 1; line && range <= fullRange; ++range) {
            m_session.newConstants[{target.channel, target.charges, range}] = {line->slope, line->offset};
            if (m_CopyCurrentToOtherMode)
                m_session.newConstants[{target.channel, !target.charges, range}] = {line->slope,
                                                                                    line->offset};
        }
        m_run.changed();
    });
}

void FastCalibration::verify(VerifyType type)
{
    m_run.status(0, "Verifying Current");
    for (const Target &target : targets())
        m_run.steps.then([=, this] { verifyChannel(target, type); });
}

// Holds up to three currents and compares the shunt's amperes with those that the tester reckons
// by its constants in force. The Verification gathers the points and is finished when the output
// is off.
void FastCalibration::verifyChannel(const Target &target, VerifyType type)
{
    m_session.channel = target.channel;
    const double full = GetMaxCurrent(m_session.tester, target.channel, fullRange, target.charges);
    const auto verification = std::make_shared<Verification>(m_run, type, target, full, AdvancedVerify());
    verification->nameNoMeter();
    m_run.SelectCalChannel(target.channel);
    m_run.steps.pause(measuringRest);
    for (const VerifyPoint point : {VerifyPoint::High, VerifyPoint::Mid, VerifyPoint::Low})
        m_run.steps.then([=, this] {
            const auto index = std::size_t(point);
            const auto amperes = GetVerifyPointCurrent(m_session.tester, m_session.settings.verification,
                                                       target.channel, fullRange, target.charges, point);
            // A setting that gives no current fails the run, while a point of 0 A is merely
            // skipped.
            if (!amperes)
                return m_run.fail(amperes.error());
            if (*amperes == 0)
                return verification->skipPoint(index);
            verification->nameShunt(index, RunShunt{.row = fullRange, .ohms = m_FastShuntValue});
            // Always at constant current, unlike the calibration, which uses the session's
            // control. The longer waits of a first channel aren't asked for here.
            hold(target, *amperes, ControlType::ConstantCurrent, false);
            pauseForDebugging(m_run);
            read(target, [=, this](const std::optional<Reading> &reading) {
                // A missing reading fails this point only; the others are still measured.
                if (!reading)
                    return verification->failPoint(index, *amperes);
                // Looked up when the point is measured, so a verification after the saving uses
                // the new constants and one before it the old.
                const SlopeOffset constants = slopeOffsetOf(m_session.tester, target);
                // With a slope of 1.005 and an offset of 5, raw 9000 becomes 9050 counts, which
                // are then scaled to amperes.
                const double ofChannel =
                    (reading->raw * constants.slope + constants.offset) / fullWord * full;
                m_run.addReading(
                    {.target = target, .command = *amperes, .meter = reading->amperes, .tester = ofChannel});
                verification->enter(index, {*amperes, reading->amperes, ofChannel});
            });
        });
    m_run.switchOff(target.channel);
    m_run.ReleaseCalChannel(target.channel);
    m_run.steps.then([=] { verification->finish(); });
}

} // namespace calibration
