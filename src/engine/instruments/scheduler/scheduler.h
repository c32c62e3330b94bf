#pragma once

#include "engine/instruments/scheduler/fraunit.h"

namespace engine::instruments {

// Null for a unit that can't be driven. The settings outlive the driver.
using DriverMaker = std::function<std::unique_ptr<FraDriver>(FraSettings &settings, int FRANum)>;

// Lets the channels that stand at FRA steps take their turns at the analyzers.
class TFRAForm
{
public:
    struct Place {
        FraUnit *unit = nullptr;
        int MuxChan = -1;

        explicit operator bool() const { return unit; }
        const TFRAQueue &entry() const { return unit->queue().at(MuxChan); }
    };

    TFRAForm();

    void Init(const DriverMaker &makeDriver);
    void Close();
    void TimerTimer();

    int MaxFRA() const { return int(m_units.size()); }
    FraSettings &settings() { return m_settings; }
    FraUnit &unit(int FRANum) { return m_units.at(FRANum); }
    Place GetMuxChan(int Chan) const;

    Assignment assignment() const;
    // An entry that is in use keeps its channel.
    void assign(const Assignment &assignment);

    void SuspendOrStopFRA(int Chan, QueueStatus next);
    void ResumeFRA(int Chan);
    void IntializeSuspendStatus();
    // Ends the measurement of a channel whose board has left the step.
    void followChannel(int Chan);

    QByteArray exportedText; // what the front end was last given a pointer to

private:
    void loadWiring();

    FraSettings m_settings;
    std::deque<FraUnit> m_units;
    std::vector<Place> m_places; // by test channel
    base::Sequence m_startUp;
    QTimer Timer;
};

Unit &schedulerUnit();
TFRAForm &scheduler();
void enterSchedulerCalls();

} // namespace engine::instruments
