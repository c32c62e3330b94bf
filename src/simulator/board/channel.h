#pragma once

#include "records/boardmessage.h"
#include "records/status.h"
#include "simulator/board/converters.h"
#include "simulator/board/program.h"
#include "simulator/board/sampler.h"
#include "simulator/common/cell.h"
#include "simulator/common/device.h"

#include <QByteArray>

#include <deque>
#include <map>
#include <random>

namespace simulator {

// What the channels of a board are built for. It has to agree with the tester's chData.cfg and brd.cfg.
struct Hardware {
    double fullCurrent = 5;                     // A, of range 4
    std::optional<double> fullDischarge{};      // where it differs from that
    double chargerCurrent = 5, loadCurrent = 5; // of the external devices that it can drive
    double minVoltage = 0;
    double maxVoltage = 5;
    double tickSeconds = 0.01;
    bool fourRanges = false; // board type 1 rather than 0
    double speed = 1;        // simulated seconds a second
    int systemType = 0;
};

enum Mode : quint8 {
    Idle = 0,
    Charge = 1,
    Discharge = 2,
    Rest = 4,
    DigitalOutput = 21,
    WaitingForChamber = 22,
    WaitingForPc = 26,
    AsksForStep = 27, // on a board that holds one step at a time
    Problem = 29,
    Suspended = 30,
    Complete = 31
};

// What RF2 says of a data point.
enum EndCode : quint8 {
    StepBegun = 0,
    Report = 1, // or another type of report
    Paused = 17,
    PulseAtLow = 33,
    PulseAtHigh = 34,
    EndedByType = 128, // plus the type of the end condition
    Stopped = 192,
    Finished = 193,
    Forced = 199,
    NotSimulated = 245, // a step that the simulator doesn't know
    SafetyStop = 253,
    BufferFull = 255,
};

// One channel's firmware: it runs the steps that were written into its memory on a simulated cell.
class Channel
{
public:
    Channel(const Hardware &hardware, quint8 key);

    void write(int address, QByteArrayView bytes);
    QByteArray read(int address, int count) const;
    // The further segments of its memory: the profile and the samples of a multi-level pulse.
    QByteArray &area(quint16 number);
    void setCalibration(const records::MdlParam &calibration) { m_calibration = calibration; }
    const records::MdlParam &calibration() const { return m_calibration; }

    void start();
    void stop(Mode mode, quint8 code);
    void terminate();
    void reset();
    void tick();

    // Driven by hand: it records nothing, and reports its raw words in place of the test time. On system type
    // 7 it goes on reporting them while it is idle.
    void maintain(quint8 mode, quint32 setValue, quint8 range);
    bool isMaintained() const { return m_isMaintained; }

    // Steps count from 1 here, as on the wire. A jump from another step than the present one is ignored.
    void forceNextStep();
    void jump(int from, int to, quint8 code);
    void takeReport(quint8 code);

    Mode mode() const { return Mode(m_status.RF1 & records::modeCodeMask); }
    bool isRunning() const { return mode() != Idle && mode() < WaitingForChamber; }
    bool isWaiting() const
    {
        return mode() == WaitingForChamber || mode() == WaitingForPc || mode() == AsksForStep;
    }
    const records::chInfoType &status() const { return m_status; }
    double amperes() const { return m_amperes; } // into the cell
    std::optional<records::chInfoType> takeDataPoint();
    // Nothing while an older data point waits.
    std::optional<records::THighSpeedDP> takeHighSpeedBlock();

    Cell cell;
    HiddenErrors errors;
    bool flutters = areBoardsLifelike(); // its readings do, and that of its current is off by some steps
    std::optional<double> appliedVolts;  // by an outside source, in place of the cell
    double shuntOhms = 0;                // of a shunt in place of the cell
    double excessAmperes = 0;            // a stage that has lost control delivers this much more
    quint8 digitalInputs = 0;
    // Of an external controller that its operator sets: as it is switched on, and then.
    std::pair<quint16, quint16> externalCodes{};

private:
    bool holdsOneStep() const { return m_hardware.systemType == 1 || m_hardware.systemType == 2; }
    bool isHighPower() const { return m_hardware.systemType == 4 || m_hardware.systemType == 5; }
    Step presentStep() const;
    void takeStatus();
    void begin();
    void connect();
    void leaveStep(quint8 code, int next);
    void askForStep();
    void finish();
    int passControlSteps(int index);
    int endStep() const;
    int passLoop(const Step &loop, int index);
    void resetCounters();
    void keepCounters();
    void beginHalfCycle(const Step &step);
    void beginStep();
    bool isParked() const;
    bool runPulse();
    Sample sample() const;
    void takeSample();
    void record(quint8 code);

    // The power stage, in channelstage.cpp
    void regulate();
    double regulatedAmperes() const;
    void measure();
    int flutter();
    const HiddenErrors::OfRange &currentErrors() const;
    Scaling correction(int offsetWord) const;
    void count();
    bool isExternal() const;
    double fullScale() const;
    double rangeGain() const;

    Hardware m_hardware;
    quint8 m_key;
    QByteArray m_memory;
    std::map<quint16, QByteArray> m_areas;
    records::MdlParam m_calibration{};
    records::chInfoType m_status{};
    std::deque<records::chInfoType> m_points;
    double m_amperes = 0;
    bool m_isMaintained = false;
    bool m_wasMaintained = false; // since its last start or reset
    bool m_isUnregulated = false; // the set value goes straight to the DAC

    Sampler m_sampler;
    Step m_step;
    Sample m_stepBegin;
    Sample m_lastPoint;
    bool m_pulseIsLow = false;
    int m_connectingTicks = 0; // left of a start
    double m_parkedTicks = 0;
    double m_readBackTicks = 0; // left, in which the PC may check the status that it has sent
    std::minstd_rand m_random;
};

} // namespace simulator
