/*
 * Runs the timed test of a thermocouple board and judges its sixteen temperatures. Each tick first
 * advances the state machine with the readings of the tick before, then repeats an unanswered
 * power command, and last takes new readings unless the test is done. Starting only sets the
 * state; the next tick begins the warm-up and powers the board.
 */
#include "engine/customer/thermocouples/verification.h"

#include "engine/base/state/shared.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/numbers.h"
#include "records/system.h"

#include <numeric>

namespace engine::customer {
namespace {

constexpr float lowestCelsius = 15, highestCelsius = 35, largestDeviation = 2;
constexpr int shortestWarmUp = 30, longestWarmUp = 60, settling = 5; // seconds
constexpr int boardUnderTest = 0, powerGroup = 1;

TValues readInputs()
{
    if (!base::shared().auxBoards.has(boardUnderTest)
        || link::BoardLinkState(base::settings().Channel_Controller_Boards + boardUnderTest) == 0) {
        TValues values;
        values.fill({.S = "No controller"});
        return values;
    }
    std::array<float, verifiedInputs> celsius{};
    for (int input = 0; input < verifiedInputs; ++input)
        celsius[input] = link::AuxInputValue(input);
    return judgeTemperatures(celsius);
}

} // namespace

TValues judgeTemperatures(const std::array<float, verifiedInputs> &celsius)
{
    // Leaving out one lowest and one highest value keeps a single bad input from failing the
    // others. With fifteen at 23.5 and one at 60 the mean stays 23.5; a plain mean of 25.8 would
    // put all of them more than 2 away.
    const auto [lowest, highest] = std::ranges::minmax(celsius);
    const float mean =
        (std::accumulate(celsius.begin(), celsius.end(), 0.0f) - lowest - highest) / (verifiedInputs - 2);
    TValues values;
    // The limits are inclusive and in Celsius; only the text is in Fahrenheit. A NAN also makes
    // the mean NAN and so fails all inputs.
    std::ranges::transform(celsius, values.begin(), [mean](float Temp) {
        return VerifiedInput{.S = platform::formatMask(u"0.0", Temp * 1.8 + 32) + " F",
                             .isWithinLimits = Temp >= lowestCelsius && Temp <= highestCelsius
                                               && Temp >= mean - largestDeviation
                                               && Temp <= mean + largestDeviation};
    });
    return values;
}

bool allPass(const TValues &values)
{
    return std::ranges::all_of(values, &VerifiedInput::isWithinLimits);
}

void BoardVerification::clear()
{
    enter(State::Idle);
    switchPower(false);
}

void BoardVerification::setProgramming(bool on)
{
    isProgramming = on;
    switchPower(on);
}

void BoardVerification::tick()
{
    step();
    // Covers Idle and Done too, where the step sends nothing.
    if (!m_hasSwitched)
        switchPower(m_isPowered);
    if (TestState != State::Done)
        Values = readInputs();
}

int BoardVerification::secondsOfPhase() const
{
    return TestState >= State::Settle ? settling : longestWarmUp;
}

void BoardVerification::step()
{
    switch (TestState) {
    case State::Idle:
    case State::Done:
        return;
    case State::Start:
        enter(State::WarmUp);
        break;
    case State::WarmUp:
        // Inputs that all pass end the warm-up at 30 seconds, or at the first later second at
        // which they do. At 60 it ends regardless, so a bad board still gets its verdict.
        if (++Time01 >= (allPass(Values) ? shortestWarmUp : longestWarmUp))
            enter(State::Settle);
        break;
    case State::Settle:
        if (++Time01 >= settling)
            TestState = State::Finish;
        break;
    case State::Finish:
        // These are the readings of the previous tick. As Done stops further reading, the values
        // on display stay the ones that were judged.
        ResultValues = Values;
        enter(State::Done);
        break;
    }
    // Idle has returned above, so power that was switched on for programming is left alone.
    switchPower(TestState != State::Done);
}

void BoardVerification::enter(State phase)
{
    TestState = phase;
    Time01 = 0;
}

void BoardVerification::switchPower(bool on)
{
    // The wanted state is kept even when sending fails, since the tick repeats it from here.
    m_isPowered = on;
    m_hasSwitched = link::SendAuxDigitalOutputs(boardUnderTest, powerGroup, {on, 0, 0, 0});
}

} // namespace engine::customer
