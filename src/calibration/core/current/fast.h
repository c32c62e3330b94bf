#pragma once

#include "calibration/core/run/run.h"

namespace calibration {

// "Fast Cal": range 4 of many channels without a meter. Each channel's own voltage input, calibrated already,
// reads a shunt that all of them share. The constants are those of all four ranges.
class FastCalibration
{
public:
    // Asks for the shunt's ohms; nothing when the operator cancels. The dialog closes when what it returns is
    // released.
    using AskShunt = std::function<std::shared_ptr<void>(Take<std::optional<double>>)>;

    FastCalibration(Session &session, AskShunt askShunt);

    // Or why it can't begin.
    Result<void> start(std::function<void()> ended = {});

private:
    void askChannels();
    void takeChannels(const QString &list);
    void pollBoard();
    void askForShunt();
    void measure();
    std::vector<Target> targets() const;

    void calibrate();
    void calibrateChannel(const Target &target, bool isFirst);
    void verify(VerifyType type);
    void verifyChannel(const Target &target, VerifyType type);
    struct Reading {
        double raw = 0;     // counts
        double amperes = 0; // through the shunt
    };
    void hold(const Target &target, double amperes, ControlType control, bool isFirst);
    void read(const Target &target, Take<std::optional<Reading>> take);

    Session &m_session;
    Run &m_run;
    AskShunt m_askShunt;
    bool m_CopyCurrentToOtherMode = false;
    double m_FastShuntValue = 0;
    Sequence m_after;
};

} // namespace calibration
