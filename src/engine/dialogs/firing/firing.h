#pragma once

#include "engine/dialogs/firing/rig.h"
#include "records/dataheader.h"

#include <QElapsedTimer>

namespace engine::dialogs::firing {

enum FireState { Idle, SettingSupply, WaitingToStart, Armed, FiringInProgress, FiringComplete };

inline constexpr char noControllerText[] = "Communication failure with the Firing Controller";

// What the operator typed, or why it won't do.
Result<float> firingVoltage(const SupplyKind &supply, const QString &text);
Result<float> firingThreshold(const SupplyKind &supply, const QString &text);

// One start with firing: the supply is set up, the front end starts the test, the pulse is fired as soon as
// the channel runs, and what was measured goes into the data file.
class Firing
{
public:
    Firing();

    void begin(int channel);
    void start(const SupplyKind &supply, float volts, float threshold, int durationMs);
    void startWithoutSupply(const Pulse &pulse);
    void startWithoutFiring();
    // The pulse is for this start alone: when it comes to nothing, no later one may inherit it.
    void startEnded(bool wasRequested);
    void abort();

    int channel() const { return TestChan; }
    FireState state() const { return m_state; }
    bool mayStartTest() const { return m_mayStartTest; }
    double pulseProgress() const; // 0 to 1
    const std::optional<records::TSpecial_GUI_Data05> &result() const { return m_result; }

    Rig rig;
    std::function<void()> changed; // also after each tick
    std::function<void()> calledOff;

private:
    void setUpController();
    void giveUp(const QString &sentence);
    void callOff(const QString &reason);
    void tick();
    void followController();
    void takeResult();
    void enter(FireState state);

    int TestChan = 0;
    FireState m_state = Idle;
    bool m_mayStartTest = false;
    bool m_wasRequested = false;
    Pulse m_pulse;
    QElapsedTimer FireT0;
    std::optional<records::TSpecial_GUI_Data05> m_result;
    QTimer m_timer;
};

} // namespace engine::dialogs::firing
