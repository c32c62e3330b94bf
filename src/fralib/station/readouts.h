#pragma once

#include "fralib/files/datafile.h"

#include <QPointF>
#include <QRectF>
#include <QSize>

// What a station's windows show.
namespace fralib {

enum class StateColor { White, LightCyan, Lime, LightBlue, Yellow, Red };

struct UnitReadout {
    QString testTime = "00:00:00", stepTime = "00:00:00";
    QString voltage, amplitude, current;
    QString frequency, acVoltage, acCurrent, real, imaginary, magnitude, phase, gain, range;
    QString state, problem;
    StateColor color = StateColor::White;

    // Changes only what this status speaks of.
    void update(const records::TFRAStat &status);
};

QSize workGridSize(int MUXChans);

// Frequency, real and imaginary impedance, magnitude and phase.
Result<QStringList> fCalRow(const records::TFRA01_Recv &point);

struct SpectrumChart {
    QString amplitude, stepsPerDecade, range;
    std::vector<QPointF> impedance;        // minus the imaginary part over the real one
    std::vector<QPointF> magnitude, phase; // over the frequency
    QRectF impedanceAxes;                  // a square
};
SpectrumChart chartOf(const DataFile &file);

} // namespace fralib
