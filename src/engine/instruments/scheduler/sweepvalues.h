#pragma once

#include "formats/fra/frafile.h"

namespace engine::instruments {

struct SweepValues {
    double InitFreq = 0, EndFreq = 0; // Hz
    double Amplitude = 0;             // V or A
    int StepPerDec = 0;

    float frequencyAt(int index) const;
    bool reaches(float frequency) const { return frequency >= float(EndFreq); }
};

// Of a sweep whose points may have got lost on their way.
class PointsOfSweep
{
public:
    explicit PointsOfSweep(const SweepValues &values = {}) : m_values(values) {}

    void add(double hertz);
    bool areWhole() const;

private:
    bool isFurtherThan(double steps, double from, double to) const;

    SweepValues m_values;
    double m_last = 0;
    bool m_hasGap = false;
};

// With 0 for what is no number.
SweepValues sweepOf(const formats::FraSetupText &text);
SweepValues sweepOf(const formats::ModuLabExperiment &experiment);
SweepValues sweepOf(const formats::InHouseFraFile &file);

Result<void> checkSweep(const SweepValues &values, const QString &path);

// With a point or a comma.
std::optional<double> numberOf(QString text);

} // namespace engine::instruments
