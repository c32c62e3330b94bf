#pragma once

#include "formats/fra/frafile.h"

// The set-up file of a ParSTAT or a Solartron, as their drivers use it.
namespace engine::instruments {

struct SweepValues {
    double InitFreq = 0, EndFreq = 0; // Hz
    double Amplitude = 0;             // V or A
    int StepPerDec = 0;

    float frequencyAt(int index) const;
    bool reaches(float frequency) const { return frequency >= float(EndFreq); }
};

struct SweepFile : formats::FraSetupText {
    QString path;
    SweepValues values; // 0 for what is no number

    QString rangeName() const; // "200MA"
};

// Nothing when it can't be read. A file of another form has no FRAType.
std::optional<SweepFile> readSweepFile(const QString &path);

// With a point or a comma.
std::optional<double> numberOf(QString text);
Result<void> checkSweep(const SweepValues &values, const QString &path);

} // namespace engine::instruments
