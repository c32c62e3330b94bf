#pragma once

#include "calibration/core/auxiliary/auxinputs.h"
#include "calibration/core/run/run.h"
#include "metrology/uncertainty.h"

namespace calibration {

// Calibrates and verifies inputs of one panel against references that the operator sets, as steps of the
// session's run. The panel has to be switched on.
class AuxRun
{
public:
    enum class Task { Verify, Calibrate, CalibrateVerify };
    struct Choice {
        AuxPanel place;
        int input = 0; // whose range the references follow
        QString list;  // the inputs, from 1
        enum Extent { Single, Group, Panel } extent = Single;
        Task task = Task::Calibrate;
        bool isAsFound = false; // a verification without a calibration before it
    };
    struct Listener {
        std::function<void()> changed;              // new values, or those in force
        std::function<void(Take<bool>)> asksToSave; // for a single input
        std::function<void()> ended;
    };

    AuxRun(Session &session, AuxInputs &inputs, Listener listener);

    Result<void> start(const Choice &choice);
    bool isRunning() const { return m_isRunning; }

private:
    enum Level { Low, Middle, High };
    struct RawReading : metrology::Statistics {
        double drift = 0;
    };
    using Raw = std::array<RawReading, records::auxInputsPerPanel>;
    struct Point {
        metrology::Statistics reference;
        Raw raw;
    };

    quint16 kind() const { return m_inputs.edited(m_choice.place).Kind; }
    bool usesMeter() const;
    Result<void> check() const;

    void measure(Level level, double fraction, int readings, Take<Point> take);
    void typeReference(const QString &prompt, double proposal, Take<metrology::Statistics> take);
    void readReference(const QString &prompt, Take<metrology::Statistics> take);
    void readRaw(int readings, Take<Raw> take);

    void calibrate();
    void checkReferences(const Point &low, const Point &high);
    void fit(const Point &low, const Point &high);
    void askToSave(const QString &list);
    void save(const QString &list);

    void verify();
    void log(const std::array<Point, 3> &points);
    double uncertainty(const Point &point, std::size_t input) const;

    Session &m_session;
    AuxInputs &m_inputs;
    Listener m_listener;
    Choice m_choice;
    bool m_isRunning = false;
};

} // namespace calibration
