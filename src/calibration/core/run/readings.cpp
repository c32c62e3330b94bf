/*
 * Gathers readings of one channel by polling its board again and again, and hands them on as a
 * list, as statistics or as a bare deviation. The public functions differ in how many readings
 * they want, how long they pause after each and whether zeros count; sample() does the polling for
 * all of them. Nothing here blocks: the work goes into `run.steps`, and the result arrives through
 * `take`. Where the run is failed or stopped instead, `take` isn't called. The last functions ask
 * the operator for a number in the same manner.
 */
#include "calibration/core/run/readings.h"

#include "calibration/core/equipment/typedreading.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using platform::isOneOf;

// The limit is for vain polls in a row, since a good reading sets the count back to 0.
constexpr int mostVainPolls = 17, fastBoard = 3;
constexpr auto betweenPolls = 1ms;

// What one series of polls has to remember. It is shared by pointer because the call that starts a
// poll has returned long before the answer comes.
struct Sampling {
    int channel = 0;
    Word word = Word::Current;
    std::size_t count = 4;
    std::chrono::milliseconds settleTime{};
    bool skipsZeros = false;
    Take<std::vector<double>> take;

    std::vector<double> readings{};
    int vainPolls = 0;
    // Whether any poll of the series was answered. It tells a silent board, which ends the run,
    // from one that answers without a usable reading of the channel, which only gives an empty
    // result.
    bool hasAnswered = false;
};

// Makes one poll, and calls itself from the answer until `count` readings are there or 17 polls in
// a row were in vain. `take` is called once, with the full number of readings or with none.
void sample(Run &run, const std::shared_ptr<Sampling> &sampling)
{
    const int board = run.session.tester.boardOf(sampling->channel);
    await<Answer>(
        run.steps, [=, &run](const Take<Answer> &answered) { run.session.commands.poll(board, answered); },
        [=, &run](const Answer &answer) {
            sampling->hasAnswered |= answer.hasCome();
            const auto reading = run.session.commands.readingIn(answer, board);
            // Without a reading the value is 0, but the condition below asks for the reading
            // itself too, so that a measured 0 still counts unless `skipsZeros` is set.
            const quint16 value = reading ? wordIn(*reading, sampling->word) : 0;
            // A board may report another of its channels than the one wanted. Such an answer is a
            // vain poll, though it shows that the board is alive.
            if (reading && reading->channel == sampling->channel && (value != 0 || !sampling->skipsZeros)) {
                sampling->readings.push_back(value);
                sampling->vainPolls = 0;
                // Keeps the next poll from coming too soon after a reading that counted. After a
                // vain poll only the short pause below applies.
                run.steps.pause(sampling->settleTime);
            } else if (++sampling->vainPolls == mostVainPolls) {
                if (!sampling->hasAnswered)
                    return run.fail(
                        QString("The board with address %1 did not answer. Check its power and its "
                                "network cable.")
                            .arg(board));
                return sampling->take({}); // fewer would count as much as all
            }
            if (sampling->readings.size() == sampling->count)
                return sampling->take(sampling->readings);
            run.steps.pause(betweenPolls);
            sample(run, sampling);
        });
}

bool isFast(const Run &run, int channel)
{
    return run.session.tester.boardTypeOf(channel).brdType == fastBoard;
}

// Turns an empty list into nullopt, so that statistics are not asked of no readings at all.
Take<std::vector<double>> statisticsFor(TakeReadings take)
{
    return [take = std::move(take)](const std::vector<double> &readings) {
        take(readings.empty() ? std::nullopt : std::optional(metrology::statisticsOf(readings)));
    };
}

} // namespace

quint16 wordIn(const ChannelReading &reading, Word word)
{
    switch (word) {
    case Word::RawCurrent:
        return reading.Iin;
    case Word::RawVoltage:
        return reading.Vin;
    case Word::Current:
        return reading.current;
    case Word::Voltage:
        return reading.voltage;
    }
    // Reached only by a value outside the enumeration.
    return 0;
}

// The count of 0 lets collectReadings choose 4 or 16 by the type of the board.
void AverageRawReading(Run &run, int channel, Word word, TakeReadings take)
{
    collectReadings(run, channel, word, 0, statisticsFor(std::move(take)));
}

// A positive `count` is taken as it is, and 0 or less means the usual number. A fast board goes
// before the system type: it gets 16 readings with 1 ms after each, whereas another board of
// system type 2 gets 4 with 65 ms, which is 260 ms of settling.
void collectReadings(Run &run, int channel, Word word, int count, Take<std::vector<double>> take)
{
    const int type = run.session.tester.settings.SystemType;
    const bool fast = isFast(run, channel);
    sample(run, std::make_shared<Sampling>(Sampling{.channel = channel,
                                                    .word = word,
                                                    .count = std::size_t(count > 0 ? count
                                                                         : fast    ? 16
                                                                                   : 4),
                                                    .settleTime = fast                  ? 1ms
                                                                  : type == 0           ? 20ms
                                                                  : isOneOf(type, 1, 2) ? 65ms
                                                                                        : 50ms,
                                                    .take = run.whileReferenceStays(std::move(take))}));
}

void ReadRawAverage(Run &run, int channel, TakeReadings take)
{
    const bool fast = isFast(run, channel);
    const auto settleTime = fast ? 1ms : isOneOf(run.session.tester.settings.SystemType, 1, 2) ? 130ms : 50ms;
    // The pause before the first poll lets the channel settle too; sample() itself pauses only
    // after a reading.
    run.steps.pause(settleTime);
    sample(run, std::make_shared<Sampling>(
                    Sampling{.channel = channel,
                             .word = Word::RawCurrent,
                             .count = fast ? 16u : 4u,
                             .settleTime = settleTime,
                             .skipsZeros = true,
                             .take = run.whileReferenceStays(statisticsFor(std::move(take)))}));
}

// Takes the system type alone for the pause, whatever the board. The 1000 readings take at least
// 10 s for type 0, 50 s for type 3 and 130 s for types 1 and 2. The status bar doesn't ask for the
// reference to stay meanwhile.
void CollectRawSamples(Run &run, int channel, Word word, Take<std::optional<double>> take)
{
    constexpr std::size_t samples = 1000;
    const int type = run.session.tester.settings.SystemType;
    sample(run, std::make_shared<Sampling>(
                    Sampling{.channel = channel,
                             .word = word,
                             .count = samples,
                             .settleTime = type == 0             ? 10ms
                                           : type == 3           ? 50ms
                                           : isOneOf(type, 1, 2) ? 130ms
                                                                 : 20ms,
                             .take = [take = std::move(take)](const std::vector<double> &readings) {
                                 if (readings.empty())
                                     return take(std::nullopt);
                                 // Of these readings themselves, not of what they are a sample of.
                                 const metrology::Statistics all = metrology::statisticsOf(readings);
                                 // Goes from the divisor n - 1 to n. For 1000 readings the factor
                                 // is sqrt(999 / 1000), about 0.9995. The 1.0 keeps the division
                                 // in floating point.
                                 take(all.deviation * std::sqrt((all.count - 1.0) / all.count));
                             }}));
}

// The mode is looked up when this is called, not when the pause would begin.
void pauseForDebugging(Run &run)
{
    if (run.session.DebugMode)
        run.steps.pause(30s);
}

void InputFloatValue(Run &run, const QString &title, const QString &prompt, double proposal,
                     Take<double> take)
{
    // The proposal passes through text, so an untouched one comes back as the number that its text
    // shows, not with all its digits.
    ask(run.steps,
        {.text = prompt,
         .title = title,
         .buttons = {platform::Button::Ok, platform::Button::Cancel},
         .input = platform::localized(platform::formatGeneral(proposal, 6))},
        [=, &run](const platform::Answer &answer) {
            if (answer.button != platform::Button::Ok)
                return run.stop();
            if (const auto value = numberIn(answer.input))
                return take(*value);
            // The message is queued before the question is asked again, and the question starts
            // from the original proposal, not from the text that was refused.
            run.tell("Invalid Value, try again", platform::Severity::Error);
            InputFloatValue(run, title, prompt, proposal, take);
        });
}

void InputMeterReading(Run &run, const Target &target, int point, double proposal, Take<double> take)
{
    using Kind = TypedReading::Kind;
    // An external target is sorted out first, because it has a direction as well: charging gives
    // ECC and discharging ELC. Its range is passed on as 0.
    const Kind kind = target.isExternal() ? (target.charges ? Kind::ECC : Kind::ELC)
                      : target.charges    ? Kind::Charge
                                          : Kind::Discharge;
    InputMeterReading(run.session, run.steps,
                      {.channel = target.channel,
                       .kind = kind,
                       .range = target.isExternal() ? 0 : target.range,
                       .point = point,
                       .setValue = proposal},
                      [=, &run](const std::optional<double> &typed) { typed ? take(*typed) : run.stop(); });
}

} // namespace calibration
