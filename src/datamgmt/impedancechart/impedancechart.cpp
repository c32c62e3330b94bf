/*
 * Defines the impedance chart: its starting axes, the curves of a file, which curves suit a Y
 * quantity, and the reader of the spectra. makeCurves builds the six curves for the first file
 * from impedanceCurves(); for a later file it copies those of the file before, so the user's
 * choices carry over, and recolours them if the file holds no sweeps. A curve's CurveType is an
 * ImpedanceCurve value and serves as index into the lists of colours, names and prefixes, which
 * must therefore keep the order of that enum.
 */
#include "datamgmt/impedancechart/impedancechart.h"

#include "datamgmt/impedancechart/plottedspectra.h"

namespace datamgmt {
namespace {

// In a new chart: red, blue, green, purple, aqua and fuchsia.
constexpr TColor firstColors[] = {0x0000FF, 0xFF0000, 0x008000, 0x800080, 0xFFFF00, 0xFF00FF};

// Sweeps look alike in all files. What is measured at one frequency becomes a line for each file, whose
// colour tells them apart. Far into a large file the first spectrum isn't looked for.
bool measuresSweeps(formats::TReadDataFile &reader)
{
    constexpr int mostQuestions = 50;
    int questions = 0;
    // The 50th question is answered with no, which stops the reading.
    reader.askWhileReading([&] { return ++questions < mostQuestions; });
    reader.ResetFile();
    formats::TImpedData spectrum;
    const bool isFound = reader.LoadNextImpData(spectrum) == formats::Delivered;
    // The function given above refers to the local `questions`, so it must be taken back before
    // this returns.
    reader.askWhileReading({});
    // A spectrum of a single point is no sweep. If none was found, a search that was broken off
    // counts as sweeps, while a file read to its end without one doesn't.
    return isFound ? spectrum.FRARec.size() > 1 : questions >= mostQuestions;
}

void takeNextColor(TCurveSettings &curve, AutoColors &colors)
{
    curve.CurveColor = colors.next();
    for (TCurvePart &part : curve.parts)
        part.CurveColor = curve.CurveColor;
    // The colour taken above is used up all the same. A plotted curve without parts takes two from
    // the row and keeps the second; one that isn't plotted takes one and shows none.
    if (curve.parts.empty())
        curve.CurveColor = curve.Plotted ? colors.next() : noColor;
}

} // namespace

ImpedanceChartKind::ImpedanceChartKind()
{
    type = PlotType::Impedance;
    sectionName = "Impedance Chart";
    setQuantities(impedanceYChoices(), impedanceXChoices());
    undoZoomCaption.clear();
    highlightWidth = 4;
}

TChartSettings ImpedanceChartKind::newSettings() const
{
    TChartSettings settings;
    // Y numbers are places in impedanceYChoices(), so an entry inserted there would change what
    // new charts show.
    settings.Y[LeftAxis].Data = 16;
    settings.Y[RightAxis].Data = 3;
    settings.Y[AddLeftAxis].Data = 5;
    settings.Y[AddRightAxis].Data = 9;
    settings.X.Data = 1;
    return settings;
}

void ImpedanceChartKind::makeCurves(TDataFileRec &file, formats::TReadDataFile &reader,
                                    const formats::THeaderData &header, const TDataFileRec *before,
                                    const TChartSettings &settings, AutoColors &colors) const
{
    if (before) {
        file.curves = before->curves;
        if (!measuresSweeps(reader)) {
            for (TCurveSettings &curve : file.curves)
                takeNextColor(curve, colors);
        }
    } else {
        for (const ImpedanceCurveInfo &info : impedanceCurves())
            file.curves.push_back({.CurveType = int(info.curve),
                                   .Plotted = info.curve == ImpedanceCurve::Zimag,
                                   .DataMarksON = true,
                                   .CurveColor = firstColors[size_t(info.curve)]});
        // Starts the row of colours again and passes over its first two, so the next curve to be
        // recoloured gets the third.
        colors = {};
        colors.next();
        colors.next();
    }

    // Copied curves still carry the legend of the file before, so the legends are set in both
    // cases.
    const QString label = legendLabel(file, header, settings);
    for (TCurveSettings &curve : file.curves)
        curve.Legend = impedanceCurves()[size_t(curve.CurveType)].prefix + label;
}

bool ImpedanceChartKind::fits(const TCurveSettings &curve, int YData) const
{
    // A negative number becomes a huge one in the cast and is refused here as well.
    if (size_t(YData) >= impedanceYChoices().size())
        return false;
    const ImpedanceYChoice &choice = impedanceYChoices()[size_t(YData)];
    // Both ends belong to the range, which relies on the curves of one quantity being neighbours
    // in the enum.
    return impedanceCurveOf(curve) >= choice.firstCurve && impedanceCurveOf(curve) <= choice.lastCurve;
}

QString ImpedanceChartKind::listText(const TDataFileRec &file, size_t curve) const
{
    static constexpr const char *names[] = {"Zreal",       "Zimag",       "Magnitude",
                                            "Phase angle", "Capacitance", "Inductance"};
    return names[size_t(impedanceCurveOf(file.curves.at(curve)))];
}

std::unique_ptr<ChartReader> ImpedanceChartKind::makeReader() const
{
    // Hands over a function instead of a reader, so that a PlottedSpectra can be made for a path
    // when it is wanted.
    return std::make_unique<EachFileReader>(
        [](const QString &path) { return std::make_unique<PlottedSpectra>(path); });
}

} // namespace datamgmt
