#include "calibration/core/voltage/voltages.h"

#include "calibration/core/session.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace calibration {

using namespace std::chrono_literals;

double VoltageRange::ofCounts(double counts) const
{
    return min + counts / metrology::fullWord * span();
}

VoltageRange voltageRangeOf(const Tester &tester, int channel)
{
    return {tester.ChParms[channel].minV, tester.ChParms[channel].maxV};
}

Result<VoltageRange> sharedRange(const Tester &tester, std::span<const Target> targets)
{
    VoltageRange shared = voltageRangeOf(tester, targets.front().channel);
    QStringList numbers;
    for (const Target &target : targets) {
        const VoltageRange own = voltageRangeOf(tester, target.channel);
        shared = {std::max(shared.min, own.min), std::min(shared.max, own.max)};
        numbers << QString::number(tester.shownNumber(target.channel));
    }
    numbers.removeDuplicates();
    if (shared.span() > 0)
        return shared;
    return failure(QString("Channel(s) %1 have no voltage in common. Check their minimum and maximum voltage "
                           "in the tab \"Channel Settings\".")
                       .arg(numbers.join(", ")));
}

int usualVoltageDelay(const Tester &tester)
{
    constexpr int slow = 1000;
    constexpr double largeWatts = 150;
    return tester.settings.SystemType == 1 || tester.ChParms[0].chg.Plim > largeWatts ? slow : 0;
}

void setVoltageSource(Run &run, int position, double volts, const QString &byHand)
{
    if (!byHand.isEmpty())
        return run.tell(byHand);
    if (run.session.settings.equipment.equipment == Equipment::None)
        return run.tell("Set Voltage Source to " + platform::shownNumber(u"0.###", volts));
    run.session.equipment.SelectVoltageSource(run.steps, position, volts, run.orFail());
}

void disconnectSource(Run &run)
{
    if (run.session.settings.equipment.equipment == Equipment::AutoCalibrator)
        run.session.equipment.rest(run.steps, run.orFail());
}

// On system type 7 the sense wires alone carry the voltage.
void switchOnForVoltage(Run &run, const Target &target)
{
    if (run.session.tester.settings.SystemType != 7)
        run.setOutput(target, 0, ControlType::ConstantCurrent);
    run.steps.pause(3s + std::chrono::milliseconds(run.session.voltageMeasureDelay));
    pauseForDebugging(run);
}

void switchOffAfterVoltage(Run &run, const Target &target)
{
    if (run.session.tester.settings.SystemType != 7)
        run.switchOff(target.channel);
}

void readVoltage(Run &run, const Target &target, int point, double volts, Take<metrology::Statistics> take)
{
    if (!run.plan.isAutomatic)
        return InputMeterReading(run, target, point, volts,
                                 [=](double typed) { take({.average = typed, .count = 1}); });
    Meter &meter = run.session.meter;
    meter.SetMeter(run.steps, Meter::Quantity::Voltage);
    meter.InitLabMeter(run.steps, Meter::Quantity::Voltage);
    if (run.session.isISO)
        meter.ReadFMeter(run.steps, run.orFail(std::move(take)));
    else
        meter.ReadLabMeter(run.steps, {},
                           run.orFail<double>([=](double read) { take({.average = read, .count = 1}); }));
}

namespace {

struct GroupSampling {
    std::vector<int> channels; // of one board
    Word word = Word::Voltage;
    std::size_t count = 0;
    std::chrono::milliseconds betweenRounds;
    int mostVainPolls = 0;

    GroupReadings readings{};
    int vainPolls = 0;
    bool hasAnswered = false;

    bool isComplete() const
    {
        return std::ranges::all_of(channels, [this](int channel) {
            const auto found = readings.find(channel);
            return found != readings.end() && found->second.size() >= count;
        });
    }
};

// The board reports one channel at a time, in an order of its own.
void sampleBoard(Run &run, int board, const std::shared_ptr<GroupSampling> &sampling,
                 const std::function<void()> &done)
{
    await<Answer>(
        run.steps, [=, &run](const Take<Answer> &answered) { run.session.commands.poll(board, answered); },
        [=, &run](const Answer &answer) {
            sampling->hasAnswered |= answer.hasCome();
            const auto reading = run.session.commands.readingIn(answer, board);
            const double value = reading ? wordIn(*reading, sampling->word) : 0;
            const bool isOfGroup =
                reading
                && std::ranges::find(sampling->channels, reading->channel) != sampling->channels.end();
            if (isOfGroup && value != 0 && sampling->readings[reading->channel].size() < sampling->count) {
                sampling->readings[reading->channel].push_back(value);
                sampling->vainPolls = 0;
                if (reading->channel == sampling->channels.back())
                    run.steps.pause(sampling->betweenRounds);
            } else if (++sampling->vainPolls == sampling->mostVainPolls) {
                if (!sampling->hasAnswered)
                    return run.fail(
                        QString("The board with address %1 did not answer. Check its power and its "
                                "network cable.")
                            .arg(board));
                return done();
            }
            if (sampling->isComplete())
                return done();
            run.steps.pause(3ms);
            sampleBoard(run, board, sampling, done);
        });
}

} // namespace

void readGroup(Run &run, const std::vector<int> &channels, Word word, int count,
               std::chrono::milliseconds betweenRounds, Take<GroupReadings> take)
{
    constexpr int mostVainRounds = 3;
    std::map<int, std::vector<int>> boards;
    for (const int channel : channels)
        boards[run.session.tester.boardOf(channel)].push_back(channel);
    const auto readings = std::make_shared<GroupReadings>();
    for (const auto &[board, onBoard] : boards) {
        const int channelCount = int(run.session.tester.channelsOf(board).size());
        const auto sampling = std::make_shared<GroupSampling>(
            GroupSampling{.channels = onBoard,
                          .word = word,
                          .count = std::size_t(count),
                          .betweenRounds = betweenRounds,
                          .mostVainPolls = mostVainRounds * (channelCount + mostVainRounds)});
        run.steps.then(
            [=, &run] { sampleBoard(run, board, sampling, [=] { readings->merge(sampling->readings); }); });
    }
    run.steps.then([readings, taken = run.whileReferenceStays(std::move(take))] { taken(*readings); });
}

} // namespace calibration
