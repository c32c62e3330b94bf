#pragma once

#include <QString>

#include <array>

// A test bench for thermocouple boards. The board under test is the first auxiliary board, and is powered
// through one of its own digital outputs.
namespace engine::customer {

inline constexpr int verifiedInputs = 16;

struct VerifiedInput {
    QString S; // the reading as it is shown
    bool isWithinLimits = false;
};

using TValues = std::array<VerifiedInput, verifiedInputs>;

// Each must be a room's temperature, and near the mean of all but the highest and the lowest.
TValues judgeTemperatures(const std::array<float, verifiedInputs> &celsius);
bool allPass(const TValues &values);

class BoardVerification
{
public:
    enum class State { Idle = 0, Start = 10, WarmUp = 20, Settle = 30, Finish = 40, Done = 50 };

    void start() { TestState = State::Start; }
    void clear();
    void setProgramming(bool on);
    void tick(); // once a second

    int secondsOfPhase() const;

    State TestState = State::Idle;
    int Time01 = 0; // seconds in this phase
    TValues Values; // frozen while the test is done
    TValues ResultValues;
    bool isProgramming = false;

private:
    void step();
    void enter(State phase);
    void switchPower(bool on);

    // Until the board has answered, each tick repeats it; the first one also undoes what a program that was
    // killed has left on.
    bool m_isPowered = false, m_hasSwitched = false;
};

} // namespace engine::customer
