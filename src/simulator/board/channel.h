#pragma once

#include "records/boardmessage.h"
#include "records/compiled.h"
#include "records/status.h"
#include "simulator/common/cell.h"

#include <QByteArray>

#include <deque>

namespace simulator {

// What the channels of a board are built for. It has to agree with the tester's chData.cfg and brd.cfg.
struct Hardware {
    double fullCurrent = 5; // A, of range 4
    double minVoltage = 0;
    double maxVoltage = 5;
    double tickSeconds = 0.01;
    bool fourRanges = false; // board type 1 rather than 0
};

enum Mode : quint8 {
    Idle = 0,
    Charge = 1,
    Discharge = 2,
    Rest = 4,
    Problem = 29,
    Suspended = 30,
    Complete = 31
};

// What RF2 says of a data point.
enum EndCode : quint8 {
    StepBegun = 0,
    Report = 1,
    EndedByType = 128, // plus the type of the end condition
    Stopped = 192,
    Finished = 193,
    NotSimulated = 245, // a step or condition that the simulator doesn't know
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
    void setCalibration(const records::MdlParam &calibration) { m_calibration = calibration; }
    const records::MdlParam &calibration() const { return m_calibration; }

    void start();
    void stop(Mode mode, quint8 code);
    void terminate();
    void tick();

    Mode mode() const { return Mode(m_status.RF1 & records::modeCodeMask); }
    bool isRunning() const { return mode() == Charge || mode() == Discharge || mode() == Rest; }
    const records::chInfoType &status() const { return m_status; }
    std::optional<records::chInfoType> takeDataPoint();

    Cell cell;

private:
    void enterStep(int index);
    bool loadStep();
    void regulate();
    void count();
    double fullScale() const;
    double rangeGain() const;
    qint64 measured(const records::chInfoType &status, quint8 type) const;
    bool isMet(const records::dlERParam &end) const;
    bool isDue(const records::dlERParam &report) const;
    void record(quint8 code);

    Hardware m_hardware;
    quint8 m_key;
    QByteArray m_memory;
    records::MdlParam m_calibration{};
    records::chInfoType m_status{};
    records::chInfoType m_lastPoint{};
    std::deque<records::chInfoType> m_points;
    double m_amperes = 0;

    records::dlAlgParam m_step{};
    std::vector<records::dlERParam> m_ends;
    std::vector<records::dlERParam> m_reports;
};

} // namespace simulator
