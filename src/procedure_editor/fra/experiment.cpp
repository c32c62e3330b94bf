/*
 * Converts a ModuLab experiment document into the dialog's setup and back. moduLabSetup reads the
 * boosters first, because the amplitude scale and the list of current ranges depend on them.
 * experimentOf goes the other way: it checks the boosters, then the safety limits and the
 * amplitude, and builds the document only when all of these hold. Choices travel as places in the
 * word lists below, and numbers as text, with the user's decimal separator in the dialog and a
 * point in the document.
 */
#include "procedure_editor/fra/experiment.h"

#include "procedure_editor/core/values/numbertexts.h"

#include <QRegularExpression>

using namespace formats;

namespace editor {
namespace {

constexpr float secondsPerHour = 3600;
// An integration time up to this many seconds counts as the default in usesAdvancedSettings.
constexpr double leastIntegrationTime = 0.1;

const QStringList polarities = {"PositiveVPositiveI", "NegativeVNegativeI", "PositiveVNegativeI",
                                "NegativeVPositiveI"};
const QStringList stabilities = {"auto", "true", "false"};
const QStringList groundings = {"Internal", "External"};

// The lists differ by mode, so a place means nothing without it: "vs Reference" is at 0 when
// galvanostatic and at 1 otherwise. The first entry is the default of its mode.
QStringList biasReferences(bool galvanostatic)
{
    return galvanostatic ? QStringList{"vs Reference", "vs Previous", "DC Scan"}
                         : QStringList{"vs Open circuit", "vs Reference"};
}

// A place outside the list, such as -1 for no choice, gives the first entry.
QString entryOf(const QStringList &list, int place)
{
    return list.value(place, list.front());
}

// As the document holds it: in V or A, and as the potentiostat sees it in front of an external booster.
Result<QString> ParseAmplitude(const FraSetup &setup)
{
    const QString refusal = "Invalid amplitude value! Please check your assigned unit!\n"
                            "Adjust your choice of unit based on your selected \"mode\". <V vs. A>";
    const QString text = forFile(setup.amplitude);
    // A bare number is in mV or mA, so "10" becomes 0.01. Text that is no number counts as 0 here
    // and is parsed with its unit below.
    double value = StrToFloatAny(text).value_or(0) / 1000;
    if (!text.isEmpty() && !StrToFloatAny(text)) {
        const auto match = QRegularExpression(R"(^([0-9.]*)\s*([munp]?)([AV])$)").match(text);
        if (!match.hasMatch())
            return failure(
                "Invalid unit detected in amplitude! unit is case sensitive! [A, mA, v, mV...].\n\n"
                + refusal);
        // Amperes belong to the galvanostatic mode and volts to the other; a mismatch in either
        // direction is refused.
        if ((match.captured(3) == u"A") != (setup.mode == FraSetup::Galvanostatic))
            return failure(refusal);
        // The place of the prefix is the power of 1000 to divide by: "250 uA" has place 2 and
        // gives 250 / 1000000 = 0.00025.
        const auto thousands = QStringList{"", "m", "u", "n", "p"}.indexOf(match.captured(2));
        value = StrToFloatAny(match.captured(1)).value_or(0) / std::pow(1000, thousands);
    }
    const Boosters &boosters = setup.moduLab.boosters;
    QString written = numberText(u"0.######", value, TextFor::File);
    // The division starts from the text already rounded to six decimals. moduLabSetup multiplies
    // by the same scale when it reads the value back.
    if (boosters.hasExternal())
        written = numberText(u"0.000####", written.toDouble() / boosters.amplitudeScale(), TextFor::File);
    // Catches empty text as well as amplitudes that rounding has reduced to nothing: "100 nV" is
    // 0.0000001 and is written as 0.
    if (written.toDouble() == 0)
        return failure(refusal);
    return written;
}

// Reads one end of a safety range. The sign of the bound tells which end it is, which works
// because the booster limits have negative minimums and positive maximums throughout. Empty text
// takes the bound itself, and text that is no number fails like a value beyond the bound.
Result<float> safetyValue(size_t quantity, const QString &text, float bound)
{
    const bool isMin = bound < 0;
    std::optional<double> value = text.trimmed().isEmpty() ? bound : StrToFloatAny(text);
    // The counterpart of safetyText, which shows the full charge of ±3600 as ±1. Without this, an
    // untouched field would be stored as 1 instead of 3600.
    if (quantity == ChargeLimit && value == (isMin ? -1 : 1))
        value = bound;
    if (value && (isMin ? float(*value) >= bound : float(*value) <= bound))
        return float(*value);
    return failure(QString("Please correct invalid %1 %2 safety!\nExpects value %3 %4")
                       .arg(isMin ? "minimum" : "maximum",
                            std::array{"voltage", "current", "charge"}[quantity], isMin ? "<gte>" : "<lte>",
                            numberText(u"0.00", bound)));
}

// Begins with the limits the boosters allow and narrows those the user has enabled. The others
// keep the booster's values and stay disabled.
Result<TModuLabSafetyLimits> ReadSafetyLimits(const ModuLabOptions &options)
{
    TModuLabSafetyLimits limits = options.boosters.DefaultSafetyLimits();
    for (size_t quantity = 0; quantity < limits.size(); ++quantity) {
        const SafetyEntry &entry = options.safeties[quantity];
        ModuLabLimit &limit = limits[quantity];
        if (!entry.enabled)
            continue;
        // Both bounds have to be read before the limit is overwritten below. When both ends are
        // wrong, the minimum is reported.
        const auto min = safetyValue(quantity, entry.min, limit.Min),
                   max = safetyValue(quantity, entry.max, limit.Max);
        if (!min || !max)
            return failure(min ? max.error() : min.error());
        // A unit place of -1, left by an unknown unit in the document, keeps the default unit.
        limit = {*min, *max, true, safetyUnits(quantity).value(entry.unit, limit.Unit)};
    }
    return limits;
}

void storeAdvanced(const FraSetup &setup, ModuLabExperiment &experiment)
{
    const AdvancedSettings &advanced = setup.moduLab.advanced;
    // An empty, unreadable or zero time leaves the document's own default in place.
    if (StrToFloatAny(advanced.integrationTime).value_or(0) > 0)
        experiment.IntegrationTime = forFile(advanced.integrationTime);
    experiment.IntegrationCycles = advanced.integrationCycles;
    // Looks in the list of the experiment's mode, so galvanostatic has to be set before this
    // function is called.
    experiment.Versus = entryOf(biasReferences(experiment.galvanostatic), advanced.biasOption);
    // The document counts from -1 where the dialog counts from 0: place 0 is stored as -1 and
    // place 3 as 2. A negative place is stored as -1 too.
    experiment.Bandwidth = std::max(advanced.bandwidth, 0) - 1;
    experiment.HighStability = entryOf(stabilities, advanced.stability);
    experiment.PolarityConvention = entryOf(polarities, advanced.polarity);
    experiment.Grounding = entryOf(groundings, advanced.grounding);
}

// The reverse of storeAdvanced, with a fallback for words and numbers the lists do not know.
AdvancedSettings advancedOf(const ModuLabExperiment &experiment)
{
    constexpr int highSpeed = 2, bandwidths = 7;
    // The clamp keeps the bandwidth within the dialog's seven places, 0 to 6. The bias falls back
    // to "vs Reference" in both modes, as !galvanostatic is 1 exactly where that entry is second.
    // An unknown polarity stays unchosen at -1 and is stored as the first entry.
    return {.integrationTime = forUser(experiment.IntegrationTime),
            .integrationCycles = experiment.IntegrationCycles,
            .bandwidth = std::clamp(experiment.Bandwidth, -1, bandwidths - 2) + 1,
            .stability = placeOf(experiment.HighStability, stabilities, highSpeed),
            .biasOption = placeOf(experiment.Versus, biasReferences(experiment.galvanostatic),
                                  !experiment.galvanostatic),
            .polarity = placeOf(experiment.PolarityConvention, polarities, -1),
            .grounding = placeOf(experiment.Grounding, groundings, 1)};
}

} // namespace

FraSetup moduLabSetup(const ModuLabExperiment &experiment)
{
    FraSetup setup{.type = FraType::ModuLab, .comment = experiment.comment, .mode = experiment.galvanostatic};
    ModuLabOptions &options = setup.moduLab;
    // Has to precede the amplitude and the current range, which both ask the boosters.
    options = {Boosters::of(experiment), experiment.wrapOpenCircuit, experiment.AdvSettings};
    const double amplitude =
        StrToFloatAny(experiment.AcLevel).value_or(0) * options.boosters.amplitudeScale();
    // The document holds V or A and the dialog shows thousandths: "0.01" with a scale of 1 reads
    // 10.
    setup.amplitude = numberText(u"0.###", amplitude * 1000);
    setup.initFreq = forUser(experiment.StartFrequency);
    setup.finalFreq = forUser(experiment.EndFrequency);
    setup.stepsPerDecade = experiment.NumPoints;
    // The document numbers the ranges without "Auto", so its 0 is place 1 here. With ten entries,
    // 0 to 8 are taken over; -1 and numbers beyond the list leave the setup's initial range.
    if (experiment.CurrentRange >= 0 && experiment.CurrentRange < setup.currentRanges().size() - 1)
        setup.currentRange = experiment.CurrentRange + 1;
    setup.dcLevel = numberText(u"0.######", StrToFloatAny(experiment.BaseLevel).value_or(0));
    if (options.isAdvanced)
        options.advanced = advancedOf(experiment);
    for (size_t quantity = 0; quantity < options.safeties.size(); ++quantity) {
        if (const ModuLabLimit &limit = experiment.SafetyLimits[quantity]; limit.Enabled) {
            options.safeties[quantity] = {true, safetyText(quantity, limit.Min),
                                          safetyText(quantity, limit.Max),
                                          placeOf(limit.Unit, safetyUnits(quantity), -1)};
        }
    }
    return setup;
}

Result<ModuLabExperiment> experimentOf(const FraSetup &setup)
{
    constexpr int twoAmperes = 1; // a range that needs a booster
    const ModuLabOptions &options = setup.moduLab;
    // The limits are derived only once the boosters are known to be chosen, as they would
    // otherwise describe a missing unit.
    const auto limits = options.boosters.checkChosen().and_then([&] { return ReadSafetyLimits(options); });
    const auto amplitude = ParseAmplitude(setup);
    if (!limits || !amplitude)
        return failure(limits ? amplitude.error() : limits.error());

    const bool galvanostatic = setup.mode == FraSetup::Galvanostatic;
    // PstatOnly is offered "2 A" in the list but has no booster for it, so that choice is stored
    // as -1, the number of "Auto".
    const bool lacksRange =
        setup.currentRange == twoAmperes && options.boosters.wiring == Boosters::PstatOnly;
    ModuLabExperiment experiment{.comment = setup.comment,
                                 .CurrentRange = lacksRange ? -1 : setup.currentRange - 1,
                                 .SafetyLimits = *limits,
                                 .wrapOpenCircuit = options.wrapOpenCircuit,
                                 .AdvSettings = usesAdvancedSettings(options),
                                 .galvanostatic = galvanostatic,
                                 .Versus = biasReferences(galvanostatic).front(),
                                 .AcLevel = *amplitude,
                                 .StartFrequency = forFile(setup.initFreq),
                                 .EndFrequency = forFile(setup.finalFreq),
                                 .NumPoints = setup.stepsPerDecade};
    // Fills in the booster words and active flags, which the initializer above leaves at their
    // defaults.
    options.boosters.storeIn(experiment);
    // A DC level is a voltage, so it is stored in potentiostatic mode alone.
    if (!experiment.galvanostatic)
        experiment.BaseLevel = numberText(u"0.###", StrToFloatAny(setup.dcLevel).value_or(0), TextFor::File);
    // Comes last because it replaces the default Versus set above and reads the mode from the
    // experiment.
    if (experiment.AdvSettings)
        storeAdvanced(setup, experiment);
    return experiment;
}

// A single setting off its default is enough, an enabled safety or a bypassed booster included. An
// unchosen polarity of -1 does not count, since the comparison asks for places above 0.
bool usesAdvancedSettings(const ModuLabOptions &options)
{
    const AdvancedSettings &a = options.advanced;
    return options.isAdvanced
           && (StrToFloatAny(a.integrationTime).value_or(0) > leastIntegrationTime || a.integrationCycles != 1
               || std::max({a.bandwidth, a.stability, a.biasOption, a.polarity, a.grounding}) > 0
               || std::ranges::any_of(options.safeties, &SafetyEntry::enabled)
               || options.boosters.bypassHighVoltage || options.boosters.bypassExternal);
}

// ReadSafetyLimits stores the place chosen here as a word. A quantity above 2 throws.
QStringList safetyUnits(size_t quantity)
{
    return std::array<QStringList, 3>{{{"uV", "mV", "V"}, {"uA", "mA", "A"}, {"mAh", "Ah"}}}.at(quantity);
}

QString safetyText(size_t quantity, float limit)
{
    // The exact comparison works because 3600 has an exact float value and safetyValue hands on
    // the bound unchanged.
    const bool isWholeCharge = quantity == ChargeLimit && std::abs(limit) == secondsPerHour;
    return numberText(u"0.######", asTyped(isWholeCharge ? limit / secondsPerHour : limit));
}

void forgetSafetyValues(ModuLabOptions &options)
{
    // Keeps the tick and clears the texts, so that safetyValue fills in the bounds of the new
    // boosters.
    for (SafetyEntry &entry : options.safeties)
        entry = {entry.enabled};
}

QString forUser(QString number)
{
    // Formats a zero and takes its second character, which is the separator in use.
    return number.replace(u'.', numberText(u"0.0", 0).at(1));
}

QString forFile(QString number)
{
    // "1,5" and "1.5" both become "1.5". Digits must not be grouped, as "1,000" would become
    // "1.000".
    return number.trimmed().replace(u',', u'.');
}

} // namespace editor
