#pragma once

#include "platform/result.h"

#include <QStringList>

#include <array>

// An experiment in the XML form of the ModuLab's own software. Values are in V, A, Hz, s and As; a unit only
// says how that software shows them.
namespace formats {

struct ModuLabLimit {
    float Min = 0, Max = 0;
    bool Enabled = false;
    QString Unit;
};
enum ModuLabQuantity { VoltageLimit, CurrentLimit, ChargeLimit };
using TModuLabSafetyLimits = std::array<ModuLabLimit, 3>;

// What varies from one of our experiments to the next, in the document's own words.
struct ModuLabExperiment {
    QString comment;
    int version = 2;
    QString WiringConfiguration = "Pstat_Internal2A";
    QString InternalBooster = "Int2A", HV = "NoHV", ExternalBooster = "NoExternalBoost";
    bool HvActive = false, EbActive = false;
    QString PolarityConvention = "PositiveVPositiveI", Grounding = "Internal";
    int Bandwidth = -1, CurrentRange = -1; // -1 is automatic
    QString HighStability = "auto";
    TModuLabSafetyLimits SafetyLimits;
    bool wrapOpenCircuit = false; // an open-circuit step before and behind the impedance step
    bool AdvSettings = false;

    // Of the impedance step.
    bool galvanostatic = false;
    QString BaseLevel = "0", Versus;
    QString AcLevel; // divided by an external booster's IScale
    QString StartFrequency, EndFrequency;
    int NumPoints = 3; // per decade
    QString IntegrationTime = "0.1";
    int IntegrationCycles = 1;
};

// Any experiment, also one that the editor could not have written.
struct ModuLabDocument {
    ModuLabExperiment experiment;
    int steps = 0;
    bool hasImpedanceStep = false;
    int statedVersion = 0, statedBandwidth = 0; // 0 where it has no number for them
};

QByteArray moduLabDocument(const ModuLabExperiment &experiment);
Result<ModuLabDocument> readModuLabDocument(const QByteArray &content);
Result<ModuLabExperiment> parseModuLabDocument(const QByteArray &content);

struct ExternalBooster {
    const char *name;
    float IScale, InvVScale, ZScale, VScale;
};

inline constexpr std::array<ExternalBooster, 10> externalBoosters = {{
    {"NoExternalBoost", 1, 1, 1, 1},
    {"SI6V100A", 10000, 1, 0.0001f, 1},
    {"SI8V50A", 10000, 1, 0.0001f, 1},
    {"SI1490_A", 1000, 0.1f, 0.001f, 10},
    {"SI1490_B", 1000, 0.1f, 0.001f, 10},
    {"SI1490_C", 1000, 0.1f, 0.001f, 10},
    {"SI1490_D", 1000, 0.1f, 0.001f, 10},
    {"SI100V3A", 1000, 1 / 13.5f, 0.001f, 13.5f},
    {"SI10V60A", 10000, 1, 0.0001f, 1},
    {"Unknown", 1, 1, 1, 1},
}};

} // namespace formats
