#include "calibration/core/run/driver.h"

#include "calibration/core/constants/saving.h"
#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/results/calactivity.h"
#include "calibration/core/results/slopetable.h"
#include "calibration/core/run/choice.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/run/uncertaintyinputs.h"
#include "calibration/core/session.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using platform::Button, platform::isOneOf, platform::Severity;

constexpr int actionsPerRepeat = 5, lastPosition = 8;

std::chrono::milliseconds secondsOf(double seconds)
{
    return std::chrono::milliseconds(qint64(std::max(seconds, 0.0) * 1000));
}

} // namespace

CalibrationRun::CalibrationRun(Session &session, const Measurements &measurements)
    : m_session(session), m_run(session.run), m_measurements(measurements)
{}

const CalibrateOptions &CalibrationRun::options() const
{
    return m_session.settings.calibrate;
}

int CalibrationRun::systemType() const
{
    return m_session.tester.settings.SystemType;
}

Result<void> CalibrationRun::check() const
{
    if (isBusy())
        return failure("Calibration is already running!");
    const MeterModel meter = m_session.settings.meter.model;
    if (meter == MeterModel::None && options().input == 1)
        return failure("Cannot utilize Automatic Input when No Meter is selected");
    if (systemType() == 5)
        return failure("Operation is not supported.  Please use TvkTest32 ZiraziVuz");
    const RunPlan chosen = planOf(options());
    if ((chosen.hasCurrent() || chosen.hasVoltage()) && chosen.modes.empty())
        return failure(noModeChosen);
    if (chosen.type == CalType::Current && chosen.ranges.empty())
        return failure("Choose at least one range.");
    if (!options().groupChannels && !options().allChannels) {
        if (m_session.tester.isCombined(m_session.channel))
            return failure("The channel is combined. Uncombine channels before calibrating.");
        if (const auto checked = m_session.commands.checkChannel(m_session.channel); !checked)
            return checked;
    }
    if (!m_session.isISO)
        return {};
    if (!isOneOf(meter, MeterModel::KS34465A, MeterModel::KS34470A))
        return failure("ISO Calibration approved for use with Keysight 34465A and 34470A only.");
    return UncertaintyInputsReady(m_session);
}

Result<void> CalibrationRun::start(std::function<void()> ended)
{
    if (const auto checked = check(); !checked)
        return checked;
    m_ended = std::move(ended);
    m_previous = {};
    m_measured.clear();
    m_isBusy = true;
    m_CopyCurrentToOtherMode = false;
    if (options().task != int(Task::Verify))
        m_session.settings.operatorDate = QDate::currentDate();
    return m_run.start(
        planOf(options()), [this] { prepareEquipment(); },
        [this](const Run::Ending &ending) { conclude(ending); });
}

void CalibrationRun::prepareEquipment()
{
    m_session.equipment.prepare(m_run.steps, m_run.orFail([this] {
        askPositions();
        if (plan().isAutomatic)
            connectMeter(0);
        m_run.steps.then([this] { askChannels(); });
    }));
}

void CalibrationRun::connectMeter(int attempt)
{
    constexpr int attemptsPerRound = 3, rounds = 2;
    if (attempt == attemptsPerRound * rounds)
        return m_run.fail("Unable to Connect to Meter.  Please Restart Cal Program.");
    const auto connect = [=, this](const Result<void> &) {
        m_session.meter.ConnectToMeter(m_run.steps, [=, this](const Result<void> &connected) {
            if (!connected)
                return connectMeter(attempt + 1);
            if (m_session.isISO && !(m_session.SkipImmACAL && RecentCalActivity(m_session.tester)))
                m_session.meter.ACAL(m_run.steps, m_run.orFail());
        });
    };
    if (attempt % attemptsPerRound == 0)
        m_session.meter.OpenMasterCommPort(m_run.steps, attempt > 0, connect);
    else
        connect({});
}

void CalibrationRun::askPositions()
{
    m_startPosition = 1;
    m_ChsPerInput = m_session.tester.channelCount();
    if (!m_session.equipment.isAutoCalibrator())
        return;
    m_ChsPerInput = 1;
    if (options().groupChannels || options().allChannels)
        InputFloatValue(m_run, "Channels per position.",
                        "Enter the number of consecutive channels connected to each cal box position.", 12,
                        [this](double count) {
                            const auto whole = platform::roundTo<int>(count);
                            if (!whole || *whole < 1 || *whole != count)
                                return m_run.fail("Not a valid value.  Try Again.");
                            m_ChsPerInput = *whole;
                        });
    if (m_session.settings.prompts.autocalibratorStartIndex)
        InputFloatValue(
            m_run, "AutoCal Start", "Cal Box Starting Position (1 to 8)", 1, [this](double position) {
                const auto whole = platform::roundTo<int>(position);
                if (!whole || *whole < 1 || *whole > lastPosition)
                    return m_run.fail("The calibration box has the positions 1 to 8. Start again.");
                m_startPosition = *whole;
            });
}

void CalibrationRun::askChannels()
{
    const auto askFor = [this](const QString &title, const QString &prompt, const QString &proposal) {
        ask(m_run.steps,
            {.text = prompt, .title = title, .buttons = {Button::Ok, Button::Cancel}, .input = proposal},
            [this](const platform::Answer &answer) {
                if (answer.button != Button::Ok || answer.input.trimmed().isEmpty())
                    return m_run.stop();
                takeChannels(answer.input);
            });
    };
    const QString shown = QString::number(m_session.tester.shownNumber(m_session.channel));
    if (options().allChannels)
        takeChannels("all");
    else if (options().groupChannels)
        askFor("Group Channels", "Enter Channel Range", shown);
    else if (m_session.settings.prompts.calibrationStart)
        askFor("Start Calibration", "Enter Starting Channel Number", shown);
    else
        takeChannels(shown);
}

void CalibrationRun::takeChannels(const QString &list)
{
    const auto chosen = chooseChannels(m_session, list);
    if (!chosen)
        return m_run.fail(chosen.error());
    plan().channels = chosen->channels;
    if (!chosen->leftOut.isEmpty())
        m_run.tell("These channels are left out:\r\n" + chosen->leftOut, Severity::Warning);
    m_run.steps.then([this] { initialize(); });
}

void CalibrationRun::initialize()
{
    const Tester &tester = m_session.tester;
    if (const auto begun = beginCalActivity(tester); !begun)
        return m_run.fail(begun.error());
    BackupOldVerifyLogs(tester, m_session.verifyData);
    if (plan().calibrates()) {
        if (const auto saved = SaveSlopeOffset(tester); !saved)
            return m_run.fail(saved.error());
    }
    m_run.activity.TotalActions = estimatedActions();
    m_run.changed();
    int board = -1;
    for (const int channel : plan().channels) {
        if (std::exchange(board, tester.boardOf(channel)) != tester.boardOf(channel))
            emptyBoard(tester.boardOf(channel), 0);
        m_run.steps.then([=, this, number = tester.shownNumber(channel)] {
            m_run.status(3, QString("Channel Number: %1").arg(number));
        });
        m_run.SetChannelOutput(channel, {.charges = false});
        m_run.steps.pause(500ms);
        m_run.switchOff(channel);
    }
    m_run.steps.then([this] { measure(); });
}

// What it still has to report would come in place of readings. One that has lost its firmware gets it.
void CalibrationRun::emptyBoard(int board, int polls)
{
    constexpr int mostPolls = 65;
    await<Answer>(
        m_run.steps, [=, this](const Take<Answer> &answered) { m_session.commands.poll(board, answered); },
        [=, this](const Answer &answer) {
            m_run.steps.pause(10ms);
            if (answer.outcome == boards::Outcome::WantsFirmware)
                m_run.loadFirmware(board);
            else if (answer.outcome == boards::Outcome::DataPoint && polls < mostPolls)
                emptyBoard(board, polls + 1);
        });
}

int CalibrationRun::estimatedActions() const
{
    constexpr int weights[] = {3, 2, 5, 8};
    const int each = weights[int(plan().task)] * (plan().modes.size() == 2 ? 2 : 1);
    const int perChannel =
        (plan().hasVoltage() ? each : 0) + (plan().hasCurrent() ? each * int(plan().ranges.size()) : 0);
    return perChannel * int(plan().channels.size());
}

void CalibrationRun::measure()
{
    if (plan().hasCurrent())
        calibrateCurrents();
    if (plan().hasVoltage())
        m_run.steps.then([this] { calibrateVoltages(); });
    if (isOneOf(plan().type, CalType::ECC, CalType::ELC))
        calibrateExternals();
}

void CalibrationRun::calibrateExternals()
{
    for (const int channel : plan().channels) {
        const Target target{channel, plan().type == CalType::ECC, externalRange};
        m_measured.push_back(target);
        m_run.steps.then([=, this] {
            m_session.newConstants.erase(target);
            m_measurements.calibrateExternal(m_run, {{target}});
        });
        m_run.switchOff(channel);
    }
}

void CalibrationRun::prompt(bool OperatorPrompts::*wanted, const QString &text)
{
    if (m_session.settings.prompts.*wanted)
        m_run.tell(text);
}

void CalibrationRun::promptChannel(int channel)
{
    m_session.channel = channel;
    if (std::exchange(m_previous.channel, channel) != channel)
        prompt(&OperatorPrompts::channelChange,
               QString("Connect to Channel: %1").arg(m_session.tester.shownNumber(channel)));
}

void CalibrationRun::promptMode(bool charges)
{
    if (std::exchange(m_previous.charges, charges) != charges)
        prompt(&OperatorPrompts::modeChange,
               charges ? "Set connections for charge" : "Set connections for discharge");
}

void CalibrationRun::restartPositions()
{
    m_position = m_startPosition;
    m_channelsThere = 0;
}

int CalibrationRun::NextCalBoxIndex()
{
    if (++m_channelsThere > m_ChsPerInput) {
        m_channelsThere = 1;
        m_position = m_position % lastPosition + 1;
    }
    return m_position;
}

void CalibrationRun::repeat(const Attempt &work, int attempt)
{
    work(attempt, [=, this](bool passed) {
        if (passed || attempt >= m_session.settings.prompts.retries)
            return;
        m_run.activity.TotalActions += actionsPerRepeat;
        repeat(work, attempt + 1);
    });
}

void CalibrationRun::calibrateCurrents()
{
    prompt(&OperatorPrompts::typeChange, "Set connections for Current");
    AskCopyCalToOtherMode(m_run, [this](bool copies) { m_CopyCurrentToOtherMode = copies; });
    restartPositions();
    for (const int channel : plan().channels)
        m_run.steps.then([=, this] { currentChannel(channel); });
}

void CalibrationRun::currentChannel(int channel)
{
    promptChannel(channel);
    const int position = NextCalBoxIndex();
    const Ranges has = usableRanges(systemType(), m_session.tester.boardTypeOf(channel));
    for (const int range : plan().ranges) {
        if (!has[std::size_t(range)] && range != fullRange)
            continue;
        m_run.steps.then([=, this] {
            if (std::exchange(m_previous.range, range) != range)
                prompt(&OperatorPrompts::rangeChange, QString("Set connections for range %1").arg(range));
        });
        for (const bool charges : plan().modes)
            m_run.steps.then([=, this] { currentMode({channel, charges, range}, position); });
        m_run.switchOff(channel);
    }
}

void CalibrationRun::currentMode(const Target &target, int position)
{
    constexpr double withoutCurrent = 0.5;
    if (systemType() == 4) {
        m_run.setOutput(target, 0);
        m_run.steps.pause(120s);
    }
    promptMode(target.charges);
    if (target.range == 1 && systemType() != 7) {
        const auto high = GetVerifyPointCurrent(m_session.tester, m_session.settings.verification,
                                                target.channel, 1, target.charges, VerifyPoint::High);
        if (!high)
            return m_run.fail(high.error());
        m_run.setOutput(target, m_session.Range1InitOnTime == withoutCurrent ? 0 : *high);
        m_run.steps.pause(secondsOf(m_session.Range1InitOnTime));
    }
    if (systemType() != 4)
        m_run.switchOff(target.channel);

    const auto skips = std::make_shared<bool>(false);
    if (plan().verifiesBefore())
        repeat([=, this](int attempt, const Take<bool> &passed) {
            m_measurements.verifyCurrent(m_run, {{target}, position, attempt}, VerifyType::PreCal,
                                         [=](const Verdicts &verdicts) {
                                             *skips = verdicts.front().skipsCalibration;
                                             passed(verdicts.front().passed);
                                         });
        });
    const bool calibrates =
        plan().calibrates() && !(systemType() == 7 && plan().task == Task::VerifyCalibrateVerify);
    if (calibrates)
        m_run.steps.then([=, this] {
            if (!*skips)
                calibrateCurrent(target, position);
        });
    if (systemType() != 4)
        m_run.switchOff(target.channel);
}

void CalibrationRun::calibrateCurrent(const Target &target, int position)
{
    std::vector<Target> targets{target};
    if (m_CopyCurrentToOtherMode)
        targets.push_back({target.channel, !target.charges, target.range});
    m_measured.insert(m_measured.end(), targets.begin(), targets.end());
    const auto calibrate = [=, this](int attempt) {
        for (const Target &each : targets)
            m_session.newConstants.erase(each);
        m_measurements.calibrateCurrent(m_run, {{target}, position, attempt});
        m_run.steps.then([=, this] {
            auto &constants = m_session.newConstants;
            if (const auto found = constants.find(target); found != constants.end()) {
                for (const Target &each : targets)
                    constants[each] = found->second;
            }
            m_run.changed();
        });
    };
    if (!plan().verifiesAfter())
        return calibrate(0);
    repeat([=, this](int attempt, const Take<bool> &passed) {
        calibrate(attempt);
        if (systemType() != 4)
            m_run.switchOff(target.channel);
        m_run.save(targets);
        m_run.steps.then([=, this] {
            m_measurements.verifyCurrent(m_run, {{target}, position, attempt}, VerifyType::PostCal,
                                         [=](const Verdicts &verdicts) { passed(verdicts.front().passed); });
        });
    });
}

void CalibrationRun::calibrateVoltages()
{
    prompt(&OperatorPrompts::typeChange, "Set connections for Voltage");
    restartPositions();
    const EquipmentSettings &equipment = m_session.settings.equipment;
    if (!isOneOf(systemType(), 0, 4, 6, 7))
        return voltageInGroups();
    if (systemType() != 7 && equipment.optimizedForVSource && equipment.equipment == Equipment::None)
        return voltageInTurn({.targets = voltagesOf(plan().channels), .wiring = Wiring::OneSource});
    for (const int channel : plan().channels)
        m_run.steps.then([=, this] {
            promptChannel(channel);
            const int position = NextCalBoxIndex();
            if (systemType() != 7)
                m_run.switchOff(channel);
            voltageInTurn({.targets = voltagesOf({channel}), .position = position});
            if (systemType() != 7)
                m_run.switchOff(channel);
        });
}

std::vector<Target> CalibrationRun::voltagesOf(const std::vector<int> &channels) const
{
    std::vector<Target> targets;
    for (const int channel : channels) {
        for (const bool charges : systemType() == 7 ? std::vector{true} : plan().modes)
            targets.push_back({channel, charges, voltageRange});
    }
    return targets;
}

void CalibrationRun::voltageInTurn(Measurement measurement)
{
    if (measurement.targets.empty())
        return;
    const auto remaining = std::make_shared<std::vector<Target>>(measurement.targets);
    if (plan().verifiesBefore())
        repeat([=, this](int attempt, const Take<bool> &passed) {
            Measurement verification = measurement;
            verification.attempt = attempt;
            m_measurements.verifyVoltage(m_run, verification, VerifyType::PreCal,
                                         [=](const Verdicts &verdicts) {
                                             remaining->clear();
                                             for (std::size_t index = 0; index < verdicts.size(); ++index) {
                                                 if (!verdicts[index].skipsCalibration)
                                                     remaining->push_back(verification.targets[index]);
                                             }
                                             // Many channels on one source aren't all measured again for the
                                             // sake of one.
                                             passed(measurement.wiring == Wiring::OneSource
                                                    || std::ranges::all_of(verdicts, &Verdict::passed));
                                         });
        });
    if (plan().calibrates())
        m_run.steps.then([=, this] {
            Measurement calibration = measurement;
            calibration.targets = *remaining;
            calibrateVoltage(calibration);
        });
}

// Each attempt has only those left that haven't passed.
void CalibrationRun::calibrateVoltage(Measurement measurement)
{
    if (measurement.targets.empty())
        return;
    for (const Target &target : measurement.targets)
        m_session.newConstants.erase(target);
    m_measured.insert(m_measured.end(), measurement.targets.begin(), measurement.targets.end());
    m_measurements.calibrateVoltage(m_run, measurement);
    m_run.steps.then([this] { m_run.changed(); });
    if (!plan().verifiesAfter())
        return;
    m_run.save(measurement.targets);
    m_run.steps.then([=, this] {
        m_measurements.verifyVoltage(
            m_run, measurement, VerifyType::PostCal, [=, this](const Verdicts &verdicts) {
                Measurement next = measurement;
                next.targets.clear();
                for (std::size_t index = 0; index < verdicts.size(); ++index) {
                    if (!verdicts[index].passed)
                        next.targets.push_back(measurement.targets[index]);
                }
                if (measurement.wiring == Wiring::Group
                    || next.attempt++ >= m_session.settings.prompts.retries)
                    return;
                m_run.activity.TotalActions += actionsPerRepeat * int(next.targets.size());
                calibrateVoltage(next);
            });
    });
}

// All groups are verified, then all are calibrated: the operator connects each position once for each.
void CalibrationRun::voltageInGroups()
{
    std::vector<Measurement> groups;
    for (const int channel : plan().channels) {
        const int position = NextCalBoxIndex();
        if (m_channelsThere == 1)
            groups.push_back({.position = position, .wiring = Wiring::Group});
        for (const Target &target : voltagesOf({channel}))
            groups.back().targets.push_back(target);
    }
    std::erase_if(groups, [](const Measurement &group) { return group.targets.empty(); });
    const auto calibrations = std::make_shared<std::vector<Measurement>>(groups);
    for (std::size_t index = 0; plan().verifiesBefore() && index < groups.size(); ++index)
        m_run.steps.then([=, this] {
            const Measurement &group = groups[index];
            m_measurements.verifyVoltage(m_run, group, VerifyType::PreCal, [=](const Verdicts &verdicts) {
                auto &targets = (*calibrations)[index].targets;
                targets.clear();
                for (std::size_t each = 0; each < verdicts.size(); ++each) {
                    if (!verdicts[each].skipsCalibration)
                        targets.push_back(group.targets[each]);
                }
            });
        });
    if (plan().calibrates())
        m_run.steps.then([=, this] {
            for (const Measurement &group : *calibrations)
                m_run.steps.then([=, this] { calibrateVoltage(group); });
        });
}

void CalibrationRun::tellAfter(const QString &text, Severity severity)
{
    if (!text.isEmpty())
        ask(m_after, {.text = text, .severity = severity});
}

void CalibrationRun::conclude(Run::Ending ending)
{
    const Tester &tester = m_session.tester;
    const bool isComplete = ending == Run::Ending::Complete;
    if (isComplete) {
        tellAfter(outcomeText(m_run.activity, tester));
        if (plan().task == Task::Calibrate)
            saveAfter();
    }
    m_after.then([=, this, &tester] {
        if (isComplete && m_run.NewValuesSaved)
            tellAfter("New calibration values have been saved.");
        if (isComplete)
            tellAfter(verifyProblemChannels(tester), Severity::Warning);
        tellAfter(badCalsNotSaved(tester), Severity::Warning);
        if (plan().calibrates() && !plan().channels.empty()) {
            if (const auto saved = SaveSlopeOffset(tester); !saved)
                tellAfter(saved.error(), Severity::Error);
        }
        if (isComplete && m_session.savesActivity) {
            QList<QStringList> rows{summaryTitles()};
            for (const SummaryRow &row : m_run.activity.summary)
                rows << cellsOf(row, row.target.channel + 1);
            if (const auto saved = saveActivity(tester, rows); !saved)
                tellAfter(saved.error(), Severity::Error);
        }
    });
    m_after.then([this] {
        m_isBusy = false;
        if (const auto ended = std::exchange(m_ended, {}))
            ended();
    });
}

void CalibrationRun::saveAfter()
{
    const bool hasNew = std::ranges::any_of(
        m_measured, [this](const Target &target) { return m_session.newConstants.contains(target); });
    if (!hasNew)
        return;
    ask(m_after, savingQuestion(m_session, m_measured),
        [this](const platform::Answer &answer) {
            if (answer.button != Button::Yes)
                return decline(m_session.newConstants, m_measured);
            SaveCalibration(m_session, m_after, m_measured, [this](const Result<SavedConstants> &saved) {
                if (!saved)
                    return tellAfter(saved.error(), Severity::Error);
                m_run.NewValuesSaved |= !saved->channels.empty();
                m_run.changed();
            });
        });
}

} // namespace calibration
