/*
 * Turns a ModuLab experiment into the texts its window shows, and describes that window.
 * testInfoOf() finds the booster first, because its place in externalBoosters decides both the
 * scale of the amplitude and the list that names the current range. The texts are keyed by the
 * names of the boxes in moduLabLook() and setupBoxes(), so a box can't be renamed in one place
 * alone. pointRangeText() names the range of a measured point, and goes by the booster's scale
 * instead of its place.
 */
#include "engine/instruments/drivers/modulab/testinfo.h"

#include "formats/procedure/xmltext.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::instruments {
namespace {

using formats::externalBoosters, formats::ModuLabExperiment, platform::formatMask;

constexpr int noBooster = 0, firstScalingVersion = 2;

bool usesExternalBooster(const ModuLabExperiment &experiment)
{
    return platform::isOneOf(experiment.WiringConfiguration, u"Pstat_External", u"Pstat_Hv_External");
}

// The ranges count from -1 for Auto, hence the shift by one: a CurrentRangeMax of 2 takes entry 3,
// which is 30 mA without a booster, 30 A with booster 1 or 2, and 3 A with boosters 3 to 7. A
// number outside the list gives an empty text.
QString setupRangeText(int booster, int CurrentRangeMax)
{
    constexpr int lastOfLargeBoosters = 2, lastOfSmallBoosters = 7;
    QStringList names{"Auto",  "2 A",  "300 mA", "30 mA", "3 mA", "300 uA",
                      "30 uA", "3 uA", "300 nA", "30 nA", "3 nA"};
    if (booster != noBooster && booster <= lastOfLargeBoosters)
        names = {"Auto", "3 kA", "300 A", "30 A", "3 A"};
    else if (booster != noBooster && booster <= lastOfSmallBoosters)
        names = {"Auto", "300 A", "30 A", "3 A", "300 mA", "30 mA", "3 mA", "300 uA", "30 uA", "3 uA"};
    return names.value(qsizetype(CurrentRangeMax) + 1);
}

BoxTexts advancedTexts(const formats::ModuLabDocument &document)
{
    // Places count from 0, so 2 gives 10 kHz; a number outside the list, such as -1 or 6, reads as
    // Auto.
    const QStringList bandwidths{"1 MHz", "100 kHz", "10 kHz", "1 kHz", "100 Hz", "10 Hz"};
    const QString stability = document.experiment.HighStability.toLower();
    return {{"ITimeEdit", document.experiment.IntegrationTime},
            {"ICycleEdit", QString::number(document.experiment.IntegrationCycles)},
            {"BwdthEdit", bandwidths.value(document.statedBandwidth, "Auto")},
            {"StabilityEdit", stability == u"true"    ? "High Stability"
                              : stability == u"false" ? "High Speed"
                                                      : "Auto"}};
}

} // namespace

// The name counts only while the wiring uses an external booster, so one left in the experiment
// under another wiring gives noBooster. The result is a place within the table, which lets
// testInfoOf() use it unchecked.
int boosterIndexOf(const ModuLabExperiment &experiment)
{
    const QString name = platform::trim(experiment.ExternalBooster);
    const auto found = std::ranges::find_if(externalBoosters, [&](const formats::ExternalBooster &each) {
        return name.compare(QLatin1String(each.name), Qt::CaseInsensitive) == 0;
    });
    return usesExternalBooster(experiment) && found != externalBoosters.end()
               ? int(found - externalBoosters.begin())
               : noBooster;
}

TestInfo testInfoOf(const formats::ModuLabDocument &document, const QString &path)
{
    const ModuLabExperiment &experiment = document.experiment;
    const int booster = boosterIndexOf(experiment);
    // A level that can't be read counts as 0. The factor 1000 gives the mV or mA of the text: 0.01
    // at a scale of 1 becomes 10.
    const double amplitude =
        numberOf(experiment.AcLevel).value_or(0) * externalBoosters[booster].IScale * 1000;
    TestInfo info{
        .texts = {{"FileNameEdit", platform::fileNameOf(path)},
                  {"CommentEdit", formats::XmlUnescape(experiment.comment).remove(u'\\')},
                  {"AmplEdit", formatMask(u"0.###", amplitude) + (experiment.galvanostatic ? " mA" : " mV")},
                  {"InitFEdit", experiment.StartFrequency + " Hz"},
                  {"FinalFEdit", experiment.EndFrequency + " Hz"},
                  {"StepSizeEdit", QString::number(experiment.NumPoints)},
                  {"RangeEdit", setupRangeText(booster, experiment.CurrentRange)},
                  {"ModeEdit", experiment.galvanostatic ? "Galvanostatic" : "Potentiostatic"},
                  {"BoosterEdit", usesExternalBooster(experiment) ? experiment.ExternalBooster
                                                                  : experiment.WiringConfiguration},
                  {"BiasLbl", experiment.Versus.isEmpty() ? "Bias" : "Bias vs. " + experiment.Versus}},
        .hasAdvancedOptions = experiment.AdvSettings || platform::extensionOf(path).toLower() == u".info",
        .wantsSavingAgain = usesExternalBooster(experiment) && document.statedVersion < firstScalingVersion};

    // Without a readable level the box stays blank, since 0.0 would look like a real bias.
    const std::optional<double> bias = numberOf(experiment.BaseLevel);
    info.texts["DCBiasEDit"] = bias ? formatMask(u"0.0", *bias) : QString();
    info.texts["ProcVerLbl"] =
        QString(info.wantsSavingAgain ? "ProcedureWorkbench Version: V%1 (Please edit and re-save your FRA "
                                        "experiment files in ProcedureWorkbench.exe)"
                                      : "ProcedureWorkbench Version: v%1")
            .arg(document.statedVersion);
    const BoxTexts advanced = advancedTexts(document);
    // Options that don't apply get empty texts instead of none: InstrumentDisplay::setTexts()
    // merges by name, and would leave those of an earlier experiment standing.
    for (const auto &[name, text] : advanced.asKeyValueRange())
        info.texts[name] = info.hasAdvancedOptions ? text : QString();
    return info;
}

// The lists for the two booster scales have Auto at 0, the plain one has it at -1. An index of 1
// is therefore 3 kA at 10000, 300 A at 1000 and 300 mA otherwise.
QString pointRangeText(int rangeIndex, float BoosterIscale)
{
    const QString unknown = QString("? %1").arg(rangeIndex);
    if (BoosterIscale == 10000)
        return QStringList{"Auto", "3 kA", "300 A", "30 A", "3 A", "300 mA", "30 mA", "3 mA"}.value(
            rangeIndex, unknown);
    if (BoosterIscale == 1000)
        return QStringList{"Auto", "300 A", "30 A", "3 A", "300 mA"}.value(rangeIndex, unknown);
    return QStringList{"Auto",  "2A",   "300 mA", "30 mA", "3 mA", "300 uA",
                       "30 uA", "3 uA", "300 nA", "30 nA", "3 nA"}
        .value(qsizetype(rangeIndex) + 1, unknown);
}

WindowLook moduLabLook()
{
    return {.name = "ModuLabForm",
            .title = "Solartron ModuLab",
            .activeCaption = "ModuLab Active",
            .setup = setupBoxes({{"BoosterEdit", "Booster"}, {"DCBiasEDit", "Bias"}}),
            .advanced = {{"ITimeEdit", "Integration Time (s)"},
                         {"ICycleEdit", "Integration Cycles"},
                         {"BwdthEdit", "Bandwith (Hz)"},
                         {"StabilityEdit", "High Stability"}},
            .noteName = "ProcVerLbl",
            .note = "ProcedureWorkbench Version: V1",
            .captionsHaveUnits = false};
}

} // namespace engine::instruments
