#pragma once

#include "calibration/core/channels/setvalue.h"

#include <QTimer>

namespace calibration {

// Runs one channel by hand, and reads it all the time.
class ManualRun
{
public:
    struct Readings {
        double amperes = 0, volts = 0;
        quint16 Iout = 0, Iin = 0, Vin = 0;
        quint16 currentWord = 0;
        bool exceedsPower = false; // which ends a run
    };
    // The window listens to these.
    struct Listener {
        std::function<void(const std::optional<Readings> &)> read; // none while its board is silent
        std::function<void(const QString &status)> changed;        // "Status: Idle"
        std::function<void(const Result<void> &outcome)> ended;    // by itself, or by stop()
    };

    ManualRun(Tester &tester, Commands &commands, Listener listener);

    // What the readings are scaled by, also while nothing runs.
    void show(const ManualSetting &setting) { m_setting = setting; }
    void setReading(bool wanted);
    void setLogging(bool isLogging) { m_isLogging = isLogging; }

    Result<void> start(const ManualSetting &setting);
    void stop();
    bool isRunning() const { return m_isRunning; }
    QString status() const; // of the shown channel

    // Whether the shown channel's board answered its last poll.
    bool hasController() const { return m_hasController; }

private:
    void poll();
    void take(int board, const Answer &answer);
    void report(const ChannelReading &reading);
    void pollAfter(std::chrono::milliseconds pause);
    void loadFirmware(int board);

    Tester &m_tester;
    Commands &m_commands;
    const Listener m_listener;
    ManualSetting m_setting;
    bool m_isReading = false, m_isRunning = false, m_isLogging = false, m_hasController = true;
    int m_starts = 0;    // so far
    int m_pollsLeft = 0; // until the channel shows itself among its neighbours
    QTimer m_timer;
};

} // namespace calibration
