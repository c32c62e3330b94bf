/*
 * Holds the rules of the analyzer setup in the dialog and converts it from and to the file
 * formats. setupFrom picks a reader by the kind of file; draftFrom checks the numbers and picks a
 * writer by the setup's type, and fileFrom adds the checks a measurement needs. Ranges and
 * bandwidths are places in lists that depend on type, mode and boosters. The setters therefore
 * reset what depends on them, and readers have to call them before filling in values.
 */
#include "procedure_editor/fra/frasetup.h"

#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/fra/experiment.h"

using namespace formats;

namespace editor {
namespace {

// In the order of the Eda ranges in currentRanges; InHouse uses the first two.
constexpr std::array rangeCodes = {fraRange3A, fraRange30mA, fraRange3mA};
constexpr double milli = 1000;
constexpr char bandwidthPrefix[] = "Type ";

// Text that is no number gives 0, so callers that care have to check it separately.
float numberIn(const QString &text, double divisor = 1)
{
    return float(StrToFloatAny(text).value_or(0) / divisor);
}

// Shared by the two binary formats, whose sweeps have these fields in common. The steps come as an
// argument because each format keeps them in a field of its own.
template<typename Sweep>
FraSetup binarySetup(FraType type, const FraFileHead &head, const Sweep sweep, int stepsPerDecade)
{
    FraSetup setup;
    // Comes first because it resets the range and decides which ranges exist.
    setup.setType(type);
    setup.comment = platform::trimmedText(head.Comment);
    setup.amplitude = numberText(u"0.00", asTyped(sweep.Amplitude) * milli);
    setup.initFreq = numberText(u"0.0000", asTyped(sweep.InitFreq));
    setup.finalFreq = numberText(u"0.0000", asTyped(sweep.FinalFreq));
    setup.stepsPerDecade = stepsPerDecade;
    // The unary plus hands over a copy of the field's value instead of a reference to the field. A
    // code that is not found gives place 3, which lies beyond both lists and so becomes 0. The
    // same happens to the 3 mA code in an InHouse file, where place 2 does not exist.
    const auto place = std::ranges::find(rangeCodes, +sweep.CurrentRange) - rangeCodes.begin();
    setup.currentRange = place < setup.currentRanges().size() ? int(place) : 0;
    return setup;
}

// The reverse of binarySetup: the amplitude goes from thousandths back to whole units. The caller
// stores the steps. A range beyond the three codes throws.
template<typename Sweep>
void storeSweep(const FraSetup &setup, FraFileHead &head, Sweep &sweep)
{
    platform::setField(head.Comment, setup.comment);
    sweep.Amplitude = numberIn(setup.amplitude, milli);
    sweep.InitFreq = numberIn(setup.initFreq);
    sweep.FinalFreq = numberIn(setup.finalFreq);
    sweep.CurrentRange = rangeCodes.at(size_t(setup.currentRange));
}

FraSetup textSetup(const FraSetupText &text, FraType type)
{
    FraSetup setup;
    // Type and mode go first, as setMode clears the DC level and potentialVs and selects a
    // bandwidth, which would undo the values set below.
    setup.setType(type);
    setup.setMode(text.galvanostatic);
    setup.comment = text.Comment;
    setup.amplitude = forUser(text.Amplitude);
    setup.initFreq = forUser(text.InitFreq);
    setup.finalFreq = forUser(text.EndFreq);
    setup.stepsPerDecade = text.StepPerDec;
    setup.currentRange = placeOf(text.Range, setup.currentRanges());
    setup.dcLevel = numberText(u"0.####", text.dcLevel);
    // ParStat files hold the full name, others just the letter, so "C" is looked up as "Type C".
    // An unknown name keeps the bandwidth that the setters chose: in galvanostatic mode, a "J" on
    // a Solartron1260 stays at "Type C".
    setup.bandwidth =
        placeOf(type == FraType::ParStat ? text.BandWidth : bandwidthPrefix + text.BandWidth.left(1),
                setup.bandwidths(), setup.bandwidth);
    setup.dataQuality = text.DataQuality;
    setup.measDelay = text.MeasDelay;
    setup.potentialVs = text.PotentialVs;
    setup.integrationTime = forUser(text.IntegrationTime);
    return setup;
}

// Writes ranges and bandwidths as words, so the places are resolved with the lists of the current
// type and mode. A place outside its list gives empty text. The amplitude keeps the unit of the
// dialog here, unlike in storeSweep.
FraSetupText textOf(const FraSetup &setup)
{
    return {.Comment = setup.comment,
            .FRAType = setup.type,
            .galvanostatic = setup.mode == FraSetup::Galvanostatic,
            .DataQuality = setup.dataQuality,
            .MeasDelay = setup.measDelay,
            .Range = setup.currentRanges().value(setup.currentRange),
            .BandWidth = setup.bandwidths().value(setup.bandwidth).remove(bandwidthPrefix),
            .IntegrationTime = forFile(setup.integrationTime),
            .dcLevel = StrToFloatAny(setup.dcLevel).value_or(0),
            .PotentialVs = setup.potentialVs,
            .currentLimit = FraSetup::parStatCurrentLimit,
            .Amplitude = forFile(setup.amplitude),
            .InitFreq = forFile(setup.initFreq),
            .EndFreq = forFile(setup.finalFreq),
            .StepPerDec = setup.stepsPerDecade};
}

Result<void> checkNumbers(const FraSetup &setup)
{
    // The first member tells whether the field counts for this setup. A ModuLab amplitude may
    // carry a unit, such as "5 mV", and is left to ParseAmplitude. An empty DC level is allowed
    // and later read as 0.
    const std::tuple<bool, QString, const char *> fields[] = {
        {setup.type != FraType::ModuLab, setup.amplitude, "amplitude"},
        {true, setup.initFreq, "initial frequency"},
        {true, setup.finalFreq, "final frequency"},
        {setup.type == FraType::Solartron1260, setup.integrationTime, "integration time"},
        {!setup.dcLevel.isEmpty(), setup.dcLevel, "DC level"}};
    for (const auto &[counts, text, name] : fields) {
        if (counts && !StrToFloatAny(text))
            return failure(QString("The %1 \"%2\" is not a number.").arg(name, text));
    }
    return setup.checkDcLevel();
}

// The tester finds out only when a cell has come to its step, and others wait behind it.
Result<void> checkSweep(const FraSetup &setup)
{
    using enum FraType;
    constexpr float highest = 100'000; // Hz
    const float first = numberIn(setup.initFreq), last = numberIn(setup.finalFreq);
    // ParseAmplitude has its own check for zero, so a ModuLab setup passes here.
    const bool hasAmplitude = setup.type == ModuLab || numberIn(setup.amplitude) > 0;
    if (!hasAmplitude || first <= 0 || last <= 0)
        return failure("The amplitude and both frequencies must be above 0.");
    for (const QString &frequency : {setup.initFreq, setup.finalFreq}) {
        if (const Result<void> isClear = platform::checkIsClear(frequency, "Hz"); !isClear)
            return isClear;
    }
    // Equal frequencies are refused here but accepted for the Solartron types below. The remaining
    // types may sweep in either direction.
    if (platform::isOneOf(setup.type, Eda, InHouse) && (first > highest || first <= last))
        return failure("This analyzer only measures downwards. Enter an initial frequency of at most "
                       "100000 Hz, and a final one below it.");
    if (platform::isOneOf(setup.type, Solartron1260, Solartron1470) && first < last)
        return failure("This analyzer only measures downwards. Enter a final frequency that is not above the "
                       "initial one.");
    return {};
}

} // namespace

// Places from the old type's lists would mean something else in the new ones, so they go back to
// 0. The boosters and the safety entries stay.
void FraSetup::setType(FraType chosen)
{
    type = chosen;
    currentRange = bandwidth = 0;
    moduLab.isAdvanced = false;
    moduLab.advanced = {};
    // Has to follow the reset of the bandwidth, because it selects "Type C" for a Solartron1260.
    setMode(Potentiostatic);
}

void FraSetup::setMode(int chosen)
{
    mode = chosen;
    // Neither the DC level nor the reference carries over: the level's range and the list of
    // biases both depend on the mode.
    dcLevel.clear();
    potentialVs = -1;
    moduLab.advanced.biasOption = 0;
    // Looked up after the mode is set, since bandwidths depends on it. "Type C" is in the list of
    // both modes.
    if (type == FraType::Solartron1260)
        bandwidth = int(bandwidths().indexOf("Type C"));
}

void FraSetup::setWiring(int wiring)
{
    moduLab.boosters.wiring = wiring;
    // Reads the wiring assigned above, so the order matters.
    moduLab.boosters.takeDefaultsOfWiring();
    forgetSafetyValues(moduLab);
    // The same place is another range with other boosters: place 1 is "2 A" without an external
    // one and "300 A" with V12.
    currentRange = 0;
    dcLevel.clear();
}

// The order is part of the file formats: binary files find their code by place and ModuLab
// experiments store place - 1. Text files store the words, so renaming an entry makes older files
// fall back to the first range.
QStringList FraSetup::currentRanges() const
{
    switch (type) {
    case FraType::Eda:
        return {"3 A", "30 mA", "3 mA"};
    case FraType::InHouse:
        return {"3 A", "30 mA"};
    case FraType::ParStat:
        return {"Auto",   "20 A",  "2 A",  "200 mA", "20 mA", "2 mA",
                "200 uA", "20 uA", "2 uA", "200 nA", "20 nA", "4 nA"};
    case FraType::Solartron1260:
        return {"Auto", "2 A", "200 mA", "20 mA", "2 mA", "200 uA", "20 uA", "2 uA", "200 nA"};
    case FraType::Solartron1470:
        return {"5 A", "500 mA", "50 mA", "5 mA", "500 uA", "50 uA"};
    case FraType::ModuLab:
        return moduLab.boosters.currentRanges();
    default:
        return {};
    }
}

QStringList FraSetup::bandwidths() const
{
    if (type == FraType::ParStat)
        return {"AUTO", "HIGH STABILITY", "1MHZ", "100KHZ", "1KHZ"};
    QStringList names;
    // The type is part of the loop condition, so types without bandwidths get an empty list. A
    // Solartron1260 has A to C when galvanostatic and A to J otherwise.
    for (char letter = 'A'; type == FraType::Solartron1260 && letter <= (mode == Galvanostatic ? 'C' : 'J');
         ++letter)
        names << QString(bandwidthPrefix) + letter;
    return names;
}

// Nothing means that no limit is checked, as in galvanostatic mode, where the DC level is not a
// voltage to hold.
std::optional<std::pair<double, double>> FraSetup::dcLevelRange() const
{
    if (mode == Galvanostatic)
        return {};
    if (type == FraType::ParStat)
        return std::pair(-10, 10);
    if (type == FraType::Solartron1260)
        return std::pair(-14.5, 14.5);
    return type == FraType::ModuLab ? std::optional(moduLab.boosters.dcLevelRange()) : std::nullopt;
}

Result<void> FraSetup::checkDcLevel() const
{
    const auto range = dcLevelRange();
    // Empty text counts as 0, which lies within each of the ranges. Both ends are allowed.
    if (const double level = StrToFloatAny(dcLevel).value_or(0);
        !range || (level >= range->first && level <= range->second))
        return {};
    return failure(QString("Voltage must be within %1 to %2 V")
                       .arg(numberText(u"0.###", range->first), numberText(u"0.###", range->second)));
}

// The system type matters for text files and experiments; binary files and references keep their
// own type.
FraSetup setupFrom(const FraFile &file, std::optional<FraType> systemType)
{
    if (const auto *eda = std::get_if<EdaFile>(&file)) {
        return binarySetup(FraType::Eda, eda->head, eda->EDA_Cmd,
                           platform::roundTo<int>(eda->EDA_Cmd.StepSize).value_or(0));
    }
    if (const auto *fra = std::get_if<InHouseFraFile>(&file))
        return binarySetup(FraType::InHouse, fra->head, fra->load, fra->load.StepsPerDecade);
    // The system's type replaces the one in the file, so ranges and bandwidths are looked up in
    // its lists and fall back where a word is missing.
    if (const auto *text = std::get_if<FraSetupText>(&file))
        return textSetup(*text, systemType.value_or(text->FRAType));
    if (const auto *reference = std::get_if<ModuLabImport>(&file))
        return {.type = FraType::ModuLab, .imported = *reference};
    FraSetup setup = moduLabSetup(std::get<ModuLabExperiment>(file));
    // Keeps the comment, amplitude, frequencies and steps, while setType resets the range, DC
    // level and advanced settings that belong to the ModuLab.
    if (systemType && systemType != FraType::ModuLab)
        setup.setType(*systemType);
    return setup;
}

Result<FraFile> draftFrom(const FraSetup &setup)
{
    // A reference is passed on unchanged, without checks, as its numbers live in the experiment it
    // points to.
    if (setup.imported)
        return *setup.imported;
    // Needed before the conversions below, where unreadable text would silently become 0.
    if (const auto checked = checkNumbers(setup); !checked)
        return failure(checked.error());
    if (setup.type == FraType::Eda) {
        EdaFile file;
        storeSweep(setup, file.head, file.EDA_Cmd);
        file.EDA_Cmd.StepSize = float(setup.stepsPerDecade);
        return file;
    }
    if (setup.type == FraType::InHouse) {
        InHouseFraFile file;
        storeSweep(setup, file.head, file.load);
        file.load.StepsPerDecade = setup.stepsPerDecade;
        return file;
    }
    if (setup.type == FraType::ModuLab)
        return experimentOf(setup);
    return textOf(setup);
}

// Adds the sweep rules that draftFrom leaves out, so a draft may still hold a sweep the analyzer
// would refuse. If both fail, the draft's error is reported, because it names the field at fault.
Result<FraFile> fileFrom(const FraSetup &setup)
{
    const Result<void> sweep = setup.imported ? Result<void>() : checkSweep(setup);
    const Result<FraFile> draft = draftFrom(setup);
    return draft && !sweep ? failure(sweep.error()) : draft;
}

} // namespace editor
