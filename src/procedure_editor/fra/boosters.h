#pragma once

#include "formats/fra/modulab.h"

// How a ModuLab is wired to its boosters, and what follows from that. Members are places in the dialog's
// lists.
namespace editor {

struct Boosters {
    enum Wiring { NotChosen = -1, PstatOnly, Internal, InternalHv, Hv, HvExternal, External };
    static constexpr int notFitted = 0;

    int wiring = NotChosen;
    int highCurrent = notFitted, highVoltage = notFitted, external = notFitted;
    bool bypassHighVoltage = false, bypassExternal = false;

    bool hasHighCurrent() const { return wiring == Internal || wiring == InternalHv; }
    bool hasHighVoltage() const { return wiring >= InternalHv && wiring <= HvExternal; }
    bool hasExternal() const { return wiring >= HvExternal; }

    void takeDefaultsOfWiring();
    Result<void> checkChosen() const; // each booster of the wiring

    QStringList currentRanges() const;
    std::pair<double, double> dcLevelRange() const; // in V
    formats::TModuLabSafetyLimits DefaultSafetyLimits() const;
    double amplitudeScale() const { return formats::externalBoosters.at(size_t(external)).IScale; }

    // In the words of the experiment document.
    QString InternalBoosterId() const;
    QString HighVoltageId() const;
    QString ExternalBoosterId() const { return formats::externalBoosters.at(size_t(external)).name; }
    static Boosters of(const formats::ModuLabExperiment &experiment);
    void storeIn(formats::ModuLabExperiment &experiment) const;
};

// The place of a word in the list, whatever its case.
int placeOf(const QString &word, const QStringList &list, int fallback = 0);

} // namespace editor
