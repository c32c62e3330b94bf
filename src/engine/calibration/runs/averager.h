#pragma once

#include "engine/calibration/channel/maintenance.h"
#include "metrology/meterlink.h"
#include "metrology/uncertainty.h"

namespace engine::calibration {

// Reports system event 101 when `work` throws; whether it did not.
bool runReported(int place, const std::function<void()> &work);

struct Average {
    RawWords raw;    // whole-number averages
    RawWords latest; // of the last reading
    metrology::Statistics meter;
    metrology::Statistics current, voltage; // of the words that the calibration has corrected
};

// Takes a reading of a channel every 100 ms while it is steady, and averages them again and again.
class Averager
{
public:
    explicit Averager(int channel);

    void start();
    void stop() { m_timer.stop(); }

    // Begins anew, settling time included. There is no average until this point has its own.
    void ResetReadings();
    const std::optional<Average> &average() const { return m_average; }

    // From now on a reading counts only together with a valid one of the meter. Null: no longer.
    void useMeter(metrology::MeterLink *meter, int NPLC = 10);
    bool hasMeterFailed() const;
    // It answers, but has told nothing of the channel for 20 s.
    bool hasBoardFailed() const;

    quint16 WVal = 0; // the DAC word last commanded
    std::function<int()> readingsPerAverage;
    std::function<bool(bool isDriven)> isSteady = [](bool isDriven) { return isDriven; };
    std::function<void()> ticked;

private:
    void tick();
    void collectMeterReply();
    void addReading(double meter);

    int m_channel;
    QTimer m_timer;
    int m_steadyTicks = 0;
    qint64 m_settledUs = 0;
    qint64 m_lastReplyUs = 0; // of the channel's board
    qint64 m_lastStatusUs = 0;
    int m_ticksWithoutStatus = 0;

    metrology::MeterLink *m_meter = nullptr;
    std::chrono::milliseconds m_meterWait{0};
    bool m_hasAsked = false;
    int m_meterFailures = 0; // in a row

    std::vector<RawWords> m_raw;
    std::vector<double> m_meterReadings, m_currents, m_voltages;
    std::optional<Average> m_average;
};

} // namespace engine::calibration
