/*
 * Maps the settings and curves of an impedance chart to the keys of a chart file and back. The
 * chart-wide keys are listed once, each with its way to write and to read, while curves are
 * written by one method and read line by line by another. These two must agree on the prefix for
 * the colours of single spectra and on the count behind it, where 1 means the first entry of
 * parts, the second spectrum.
 */
#include "datamgmt/impedancechart/impedancechart.h"
#include "platform/texts/numbers.h"

// How an impedance chart stands in a chart file.
namespace datamgmt {
namespace {

constexpr QLatin1StringView spectrumColor("CurveColor_Spec_");

// In some files the factor of a time is too small by 60, once for each time that they were opened and saved.
void addXScale(SettingsKeys &keys)
{
    keys.add(
        "XScale", [](const TChartSettings &settings) { return textOf(settings.XScale); },
        [](TChartSettings &settings, const QString &text) {
            // Depends on the X quantity that the settings hold when this key is read, so that has
            // to be set before.
            const ImpedanceXChoice &choice = impedanceXChoice(settings.X.Data);
            double read = settings.XScale;
            if (!readValue(text, read))
                return false;
            // For a time the number in the file must be readable but is then replaced by the
            // factor of the choice.
            settings.XScale = choice.quantity == ImpedanceXQuantity::Time ? choice.XScale : read;
            return true;
        });
}

// The curves may know different numbers of colours, since reading one extends only its own curve;
// the largest count decides.
size_t spectraAfterFirst(const TDataFileRec &file)
{
    size_t count = 0;
    for (const TCurveSettings &curve : file.curves)
        count = std::max(count, curve.parts.size());
    return count;
}

// False for a number that no file's spectrum has.
bool setSpectrumColor(TCurveSettings &curve, const QString &number, const QString &color)
{
    // Bounds the resize below, so that a large number in a file can't claim memory without limit.
    constexpr int mostSpectra = 1'000'000;
    const std::optional<int> spectrum = platform::parseInt(number);
    int read = 0;
    if (!spectrum || *spectrum < 1 || *spectrum >= mostSpectra || !readValue(color, read))
        return false;
    // With one part known, number 4 extends the list to four. Numbers 2 and 3 get the curve's
    // present colour until lines of their own replace it.
    if (size_t(*spectrum) > curve.parts.size())
        curve.parts.resize(size_t(*spectrum), {.CurveColor = curve.CurveColor});
    curve.parts[size_t(*spectrum - 1)].CurveColor = read;
    return true;
}

} // namespace

SettingsKeys ImpedanceChartKind::settingsKeys() const
{
    SettingsKeys keys = firstKeys(false);
    addXScale(keys);
    addXLimitKeys(keys);
    // The lambda takes const and changeable settings alike, so one accessor serves both writing
    // and reading.
    keys.add(
        "XRangeStr", [](auto &s) -> auto & { return s.XRangeStr; });
    keys.add(
        "XAddRangeStr", [](auto &s) -> auto & { return s.XAddRangeStr; });
    addXFormatKeys(keys);
    keys.add(
        "XAltCaption", [](auto &s) -> auto & { return s.X.AltCaption; });
    keys.append(lastKeys(false));
    return keys;
}

void ImpedanceChartKind::writeCurves(SectionWriter &writer, const TChartSettings &settings,
                                     const TDataFileRec &file, SaveMode mode) const
{
    // Splits the keys of a curve in two, so that the colours of the spectra can be written between
    // them.
    const auto [toColor, fromStyle] = curveKeys(mode, false).splitBehind("CurveColor");
    const size_t others = spectraAfterFirst(file);
    for (size_t i = 0; i < file.curves.size(); ++i) {
        const TCurveSettings &curve = file.curves[i];
        const int number = int(i + 1);
        // A larger axis number counts as AddRightAxis, to stay within settings.Y.
        const quint8 choice = settings.Y.at(std::min<int>(curve.Yaxis, AddRightAxis)).Data;
        const bool hasUnit = curve.Plotted && choice < impedanceYChoices().size();
        writer.key("DataType", number, impedanceCurves()[size_t(curve.CurveType)].code);
        toColor.write(writer, curve, {}, number);
        for (size_t spectrum = 1; spectrum <= others; ++spectrum) {
            // Each curve writes the same number of colours. If another curve has 3 and this one
            // has 1, numbers 2 and 3 repeat its own colour.
            const bool isKnown = spectrum <= curve.parts.size();
            writer.key(spectrumColor + QString::number(spectrum), number,
                       textOf(isKnown ? curve.parts[spectrum - 1].CurveColor : curve.CurveColor));
        }
        fromStyle.write(writer, curve, {}, number);
        writer.key("YScale", number, textOf(hasUnit ? impedanceYChoices()[choice].YScale : 1.0));
        writer.key("YOffset", number, textOf(0));
    }
}

bool ImpedanceChartKind::readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const
{
    const std::optional<size_t> place = line.element(file.curves.size());
    if (!place)
        return line.fields.size() < 2; // no curve's, or that of none
    TCurveSettings &curve = file.curves[*place];
    const QString value = line.field(1);
    if (line.key.startsWith(spectrumColor))
        return setSpectrumColor(curve, line.key.sliced(spectrumColor.size()), value);
    if (line.key == u"DataType") {
        const auto type = std::ranges::find_if(impedanceCurves(), [&](const ImpedanceCurveInfo &info) {
            return value == QLatin1StringView(info.code);
        });
        // An unknown code doesn't reject the line; the curve becomes Zreal.
        curve.CurveType = int(type == impedanceCurves().end() ? ImpedanceCurve::Zreal : type->curve);
        return true;
    }
    // Only Bad rejects the line, any other outcome counts as read.
    return curveKeys(mode, false).read(line.key, value, curve) != KeyTable<TCurveSettings>::Bad;
}

} // namespace datamgmt
