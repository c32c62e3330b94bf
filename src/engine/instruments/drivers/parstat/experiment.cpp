/*
 * Turns a set-up file into the comma-separated texts that the ParSTAT's library takes, and into
 * the texts of its window. Both kinds of sweep share params, which puts the fields in order; the
 * potentiostatic one slips in two of its own, the reference and the current range.
 */
#include "engine/instruments/drivers/parstat/experiment.h"

#include "engine/base/values/numbertexts.h"
#include "platform/texts/numbers.h"

namespace engine::instruments {
namespace {

using platform::formatGeneral, platform::formatMask;

constexpr int versusReference = 1;

QString sixDigits(double value)
{
    return base::FormatSignificant(6, value);
}

QString bandwidthOf(const SweepFile &file)
{
    return file.BandWidth.isEmpty() ? "AUTO" : file.BandWidth.toUpper();
}

QString params(const SweepFile &file, const QString &firstFrequency, const QStringList &ofPotentiostat)
{
    QStringList fields{firstFrequency, sixDigits(file.values.EndFreq), sixDigits(file.values.Amplitude)};
    fields << "LOGARITHMIC" << QString::number(file.StepPerDec) << QString::number(file.DataQuality)
           << QString::number(file.MeasDelay) << sixDigits(-file.dcLevel) << ofPotentiostat;
    return fields.join(u',') + ",DIFFERENTIAL,NO,EXTERNAL," + bandwidthOf(file) + ",AUTO";
}

} // namespace

// A limit of 0.5 gives "0,CURRENT,>,0.5,EXTERNAL"; zero or less means none.
QString commonParams(const SweepFile &file)
{
    return file.currentLimit > 0 ? "0,CURRENT,>," + formatGeneral(file.currentLimit) + ",EXTERNAL"
                                 : "0,NONE,<,0";
}

// With a booster the range is "2MA", whatever the file says.
QString BuildPotentiostaticParams(const SweepFile &file, bool hasBooster)
{
    return params(
        file, sixDigits(file.values.InitFreq),
        {file.PotentialVs == versusReference ? "VS REF" : "VS OC", hasBooster ? "2MA" : file.rangeName()});
}

QString BuildGalvanostaticParams(const SweepFile &file)
{
    return params(file, formatGeneral(file.values.InitFreq), {});
}

// The names of the boxes must match the keys of the texts meant for them, and noteName the key
// that progressLine uses in parstat.cpp.
WindowLook parStatLook()
{
    return {.name = "ParSTAT4000Form",
            .title = "ParSTAT 4000",
            .activeCaption = "ParSTAT Active",
            .setup = setupBoxes({{"MeasureDelayEdit", "Measurement Delay"},
                                 {"DCBiasEDit", "Bias vs. Open Circuit"},
                                 {"DataQEdit", "Data Quality"},
                                 {"bandwidthEdit", "Bandwidth"},
                                 {"CurrLmtEdit", "Current Limit"}}),
            .noteName = "ProgressLbl",
            .noteColor = Qt::darkCyan,
            .isNoteFixedPitch = true};
}

// Starts from what sweepTexts gives and adds or replaces the texts of a ParSTAT, among them the
// label of the bias, which depends on the file.
BoxTexts parStatSetupTexts(const SweepFile &file)
{
    BoxTexts texts = sweepTexts(file);
    texts["RangeEdit"] = file.rangeName();
    texts["BiasLbl"] =
        file.galvanostatic || file.PotentialVs > 0 ? "Bias vs. Reference" : "Bias vs. Open Circuit";
    texts["MeasureDelayEdit"] = formatMask(u"0.0", file.MeasDelay);
    texts["DataQEdit"] = QString::number(file.DataQuality);
    texts["bandwidthEdit"] = bandwidthOf(file);
    texts["CurrLmtEdit"] = file.currentLimit == 0 ? "-" : formatMask(u"#.0#", file.currentLimit) + " A";
    return texts;
}

} // namespace engine::instruments
