#pragma once

#include "calibration/core/run/measurements.h"

namespace calibration {

// What "Start" runs: the channels, ranges and directions that the settings name, each with repeats of what
// fails. The measurements themselves are others' work.
class CalibrationRun
{
public:
    explicit CalibrationRun(Session &session, const Measurements &measurements = calibration::measurements());

    // Or why it can't begin. What else it needs to know it asks as a part of the run. `ended` comes after the
    // last message.
    Result<void> start(std::function<void()> ended = {});
    bool isBusy() const { return m_isBusy || m_run.state() != Run::State::Idle; }

private:
    struct Previous {
        int channel = -1, range = 0;
        std::optional<bool> charges;
    };

    RunPlan &plan() const { return m_run.plan; }
    const CalibrateOptions &options() const;
    int systemType() const;
    Result<void> check() const;

    void prepareEquipment();
    void connectMeter(int attempt);
    void askPositions();
    void askChannels();
    void takeChannels(const QString &list);
    void initialize();
    void emptyBoard(int board, int polls);
    int estimatedActions() const;
    void measure();

    void prompt(bool OperatorPrompts::*wanted, const QString &text);
    void promptChannel(int channel);
    void promptMode(bool charges);
    void restartPositions();
    int NextCalBoxIndex();
    // Until an attempt passes, or the retries are used up.
    using Attempt = std::function<void(int attempt, Take<bool> passed)>;
    void repeat(const Attempt &work, int attempt = 0);

    void calibrateCurrents();
    void currentChannel(int channel);
    void currentMode(const Target &target, int position);
    void calibrateCurrent(const Target &target, int position);

    void calibrateExternals();
    void calibrateVoltages();
    std::vector<Target> voltagesOf(const std::vector<int> &channels) const;
    void voltageInTurn(Measurement measurement);
    void calibrateVoltage(Measurement measurement);
    void voltageInGroups();

    void conclude(Run::Ending ending);
    void tellAfter(const QString &text, platform::Severity severity = platform::Severity::Information);
    void saveAfter();

    Session &m_session;
    Run &m_run;
    const Measurements &m_measurements;
    std::function<void()> m_ended;
    Previous m_previous;
    int m_ChsPerInput = 0, m_startPosition = 1;
    int m_position = 1, m_channelsThere = 0;
    bool m_CopyCurrentToOtherMode = false;
    std::vector<Target> m_measured; // in this run
    bool m_isBusy = false;
    Sequence m_after; // what is told and asked when all is at rest
};

} // namespace calibration
