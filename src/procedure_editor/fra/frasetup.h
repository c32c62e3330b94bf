#pragma once

#include "formats/fra/frafile.h"
#include "procedure_editor/fra/boosters.h"

#include <optional>

// An impedance experiment as its dialog shows it: texts as typed, and places in lists (-1 for none).
namespace editor {

using formats::FraType;

struct AdvancedSettings {
    QString integrationTime;
    int integrationCycles = 1;
    int bandwidth = -1, stability = -1, biasOption = -1, polarity = -1, grounding = -1;
};

struct SafetyEntry {
    bool enabled = false;
    QString min, max; // empty: the booster's own limit
    int unit = -1;    // none: the base unit
};

struct ModuLabOptions {
    Boosters boosters;
    bool wrapOpenCircuit = false;
    bool isAdvanced = false;
    AdvancedSettings advanced;
    std::array<SafetyEntry, 3> safeties; // by formats::ModuLabQuantity
};

struct FraSetup {
    enum Mode { Potentiostatic, Galvanostatic };
    static constexpr int parStatCurrentLimit = 4; // A

    FraType type = FraType::None;
    QString comment;
    QString amplitude = "10", initFreq = "10000", finalFreq = "1";
    int stepsPerDecade = 3;
    int currentRange = 0;

    int mode = Potentiostatic;
    QString dcLevel;
    int bandwidth = 0;
    int dataQuality = 1, measDelay = 0, potentialVs = -1; // of the ParSTAT
    QString integrationTime = "1";                        // of the 1260
    ModuLabOptions moduLab;
    std::optional<formats::ModuLabImport> imported; // stands in for all the rest

    // Each also resets what depends on it.
    void setType(FraType chosen);
    void setMode(int chosen);
    void setWiring(int wiring);

    QStringList currentRanges() const;
    QStringList bandwidths() const;
    std::optional<std::pair<double, double>> dcLevelRange() const; // nothing where none can be entered
    Result<void> checkDcLevel() const;
};

// `systemType` wins over the type that a text file names; without one the file decides.
FraSetup setupFrom(const formats::FraFile &file, std::optional<FraType> systemType);
// Fails with what the user must correct. A draft may have a sweep that its analyzer can't measure, as older
// files do.
Result<formats::FraFile> fileFrom(const FraSetup &setup);
Result<formats::FraFile> draftFrom(const FraSetup &setup);

} // namespace editor
