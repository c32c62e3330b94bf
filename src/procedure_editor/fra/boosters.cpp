/*
 * Translates between the words an experiment document uses for its boosters and places in fixed
 * lists, and derives from those places the current ranges, DC levels and safety limits that apply.
 * Reading goes through of, which looks up the wiring first because it decides which of the other
 * words count; storeIn writes the places back as words. The lists, enums and limit table are tied
 * together by position alone, so an entry moved in one has to move in its partners too.
 */
#include "procedure_editor/fra/boosters.h"

namespace editor {
namespace {

// In the order of Boosters::Wiring, whose values index this list. NotChosen is -1 and has no
// entry.
const QStringList wiringIds = {"Pstat",    "Pstat_Internal2A",  "Pstat_Hv_Internal2A",
                               "Pstat_Hv", "Pstat_Hv_External", "Pstat_External"};
const QStringList internalIds = {"NoIB", "Int2A", "XM_Int2A"};
// Place 0 here and in internalIds stands for notFitted; the places after it follow HighVoltage.
const QStringList highVoltageIds = {"NoHV", "HV30", "HV100", "XM_HV30", "XM_HV100"};

enum HighVoltage { Hv30 = 1, Hv100, XmHv30, XmHv100 };
enum ExternalKind { V6 = 1, V8, V12, V24, V50A5, V50A25, V100, V10, Unknown };

struct Span {
    float min, max;
};
// The initial values apply wherever no booster changes them: ±8 V and ±0.3 A.
struct Limits {
    Span voltage{-8, 8}, current{-0.3f, 0.3f};
};

// Of each external booster; the voltage as far as no high-voltage unit widens it.
constexpr std::array<Limits, Unknown + 1> externalLimits = {{
    {},
    {{-7, 2}, {-101, 101}},
    {{-8, 2}, {-51, 51}},
    {{-8, 5}, {-21, 21}},
    {{-8, 5}, {-11, 11}},
    {{-8, 5}, {-6, 6}},
    {{-8, 5}, {-5, 25}},
    {{-8, 4}, {-3.5f, 3.5f}},
    {{-2, 10}, {-61, 61}},
    {},
}};

bool isThirtyVolts(int highVoltage)
{
    return highVoltage == Hv30 || highVoltage == XmHv30;
}

// Starts from the external booster's own row and lets the high-voltage unit lower the minimum
// voltage. V24 with Hv100, for example, keeps its 5 V and ±11 A but goes down to -26 V instead of
// -8 V.
Limits limitsWithHvAndExternal(const Boosters &boosters)
{
    const int external = boosters.external, hv = boosters.highVoltage;
    Limits limits = externalLimits.at(size_t(external));
    if (external >= V8 && external <= V24)
        limits.voltage.min = external == V8 ? -9 : external == V12 ? -14 : -26;
    if (external >= V50A5 && external <= V100) {
        limits.voltage.min = isThirtyVolts(hv) ? -30 : external == V100 ? -100 : -52;
        // These combinations drop the booster's row altogether, so the current falls back to ±0.3
        // A as well.
        if (hv == Boosters::notFitted || (external == V100 && hv >= XmHv30))
            limits = {};
    }
    // Has to come last, since it replaces the lowered minimum: V50A5 with a bypassed Hv100 returns
    // from -52 to -10 V and keeps its maximum of 5 V.
    if (boosters.bypassHighVoltage && external >= V12 && external <= V100)
        limits.voltage = {-10, external == V100 ? 4 : limits.voltage.max};
    return limits;
}

Limits limitsOf(const Boosters &boosters)
{
    // A bypassed unit leaves ±10 V, whatever its own voltage.
    const auto unlessBypassed = [&](float volts) {
        return boosters.bypassHighVoltage ? Span{-10, 10} : Span{-volts, volts};
    };
    switch (boosters.wiring) {
    case Boosters::Internal:
        return {.current = {-2, 2}};
    case Boosters::InternalHv:
        return {unlessBypassed(20), {-2, 2}};
    case Boosters::Hv:
        if (boosters.highVoltage == Boosters::notFitted)
            return {};
        return isThirtyVolts(boosters.highVoltage) ? Limits{unlessBypassed(30), {-0.2f, 0.2f}}
                                                   : Limits{unlessBypassed(100), {-0.1f, 0.1f}};
    case Boosters::HvExternal:
        return boosters.bypassExternal ? Limits() : limitsWithHvAndExternal(boosters);
    case Boosters::External:
        return boosters.bypassExternal ? Limits() : externalLimits.at(size_t(boosters.external));
    // PstatOnly and NotChosen end here, with the initial limits.
    default:
        return {};
    }
}

} // namespace

// Reads the wiring, so that has to be set before the call. Boosters the wiring lacks become
// notFitted, which the bypass flags and current ranges rely on.
void Boosters::takeDefaultsOfWiring()
{
    highCurrent = hasHighCurrent() ? 1 : notFitted;
    // InternalHv keeps the unit chosen before. That may be notFitted, and checkChosen then asks
    // for one, as it does for an external booster, which gets no default either.
    if (wiring != InternalHv)
        highVoltage = hasHighVoltage() ? int(Hv30) : notFitted;
    if (!hasExternal())
        external = notFitted;
    bypassHighVoltage = bypassExternal = false;
}

Result<void> Boosters::checkChosen() const
{
    if (hasHighCurrent() && highCurrent == notFitted)
        return failure("Please select a valid Internal 2A Booster!");
    if (hasHighVoltage() && highVoltage == notFitted)
        return failure("Please select a valid High Voltage Booster!");
    if (hasExternal() && external == notFitted)
        return failure("Please select a valid External Booster!");
    return {};
}

QStringList Boosters::currentRanges() const
{
    if (external == V6 || external == V8)
        return {"Auto", "3 kA", "300 A", "30 A", "3 A"};
    if (external >= V12 && external <= V100)
        return {"Auto", "300 A", "30 A", "3 A", "300 mA", "30 mA", "3 mA", "300 uA", "30 uA"};
    // Experiments without an external booster get this list, and so do V10 and Unknown.
    // experimentOf counts on "2 A" being at place 1.
    QStringList ranges = {"Auto",   "2 A",   "300 mA", "30 mA",  "3 mA",
                          "300 uA", "30 uA", "3 uA",   "300 nA", "30 nA"};
    return wiring == NotChosen ? ranges << "3 nA" : ranges;
}

std::pair<double, double> Boosters::dcLevelRange() const
{
    if (wiring == NotChosen)
        return {-8, 8};
    // An empty span leaves 0 V as the one level that FraSetup::checkDcLevel accepts.
    if (external >= V100)
        return {0, 0};
    return {external == notFitted ? -7 : -8, external <= V6 ? 2 : external == V50A25 ? 4 : 5};
}

formats::TModuLabSafetyLimits Boosters::DefaultSafetyLimits() const
{
    const auto [voltage, current] = limitsOf(*this);
    // The order voltage, current, charge is the index that ReadSafetyLimits and safetyUnits use.
    return {{{voltage.min, voltage.max, false, "V"},
             {current.min, current.max, false, "A"},
             {-3600, 3600, false, "Ah"}}};
}

QString Boosters::InternalBoosterId() const
{
    return internalIds.at(highCurrent);
}

QString Boosters::HighVoltageId() const
{
    return highVoltageIds.at(highVoltage);
}

Boosters Boosters::of(const formats::ModuLabExperiment &experiment)
{
    QStringList externalIds;
    for (const formats::ExternalBooster &booster : formats::externalBoosters)
        externalIds << booster.name;
    // An unknown wiring word counts as External. An unknown booster word below becomes notFitted,
    // which checkChosen refuses later.
    Boosters boosters{.wiring = placeOf(experiment.WiringConfiguration, wiringIds, External)};
    if (boosters.hasHighCurrent())
        boosters.highCurrent = placeOf(experiment.InternalBooster, internalIds);
    if (boosters.hasHighVoltage())
        boosters.highVoltage = placeOf(experiment.HV, highVoltageIds);
    if (boosters.hasExternal())
        boosters.external = placeOf(experiment.ExternalBooster, externalIds);
    boosters.bypassHighVoltage = boosters.highVoltage != notFitted && !experiment.HvActive;
    boosters.bypassExternal = boosters.external != notFitted && !experiment.EbActive;
    return boosters;
}

void Boosters::storeIn(formats::ModuLabExperiment &experiment) const
{
    // Without a wiring the flags are still written, both false, but the words stay as they are:
    // wiringIds has no place -1.
    experiment.HvActive = highVoltage != notFitted && !bypassHighVoltage;
    experiment.EbActive = external != notFitted && !bypassExternal;
    if (wiring == NotChosen)
        return;
    experiment.WiringConfiguration = wiringIds.at(wiring);
    experiment.InternalBooster = InternalBoosterId();
    experiment.HV = HighVoltageId();
    experiment.ExternalBooster = ExternalBoosterId();
}

// Returns the first match, or the fallback, which callers also set to -1 for "no choice".
int placeOf(const QString &word, const QStringList &list, int fallback)
{
    const auto found = std::ranges::find_if(
        list, [&](const QString &entry) { return entry.compare(word, Qt::CaseInsensitive) == 0; });
    return found == list.end() ? fallback : int(found - list.begin());
}

} // namespace editor
