/*
 * Supplies what sets the cycle chart apart: its axis choices, titles, curves and reader.
 * makeCurves builds the curves of a file in a fixed order, first those of cycleCurves(), then the
 * auxiliary inputs, then the variables. It uses a CycleCurve as an index into that list, and
 * listedCurves cuts unavailable variables off its end, so the order must not change. An earlier
 * record of the file hands its settings on; without one, CC and DC are plotted.
 */
#include "datamgmt/cyclechart/cyclechart.h"

#include "datamgmt/cyclechart/plottedcycles.h"
#include "datastore/storefiller.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {
namespace {

bool isVariable(const TCurveSettings &curve)
{
    return cycleCurveOf(curve) == CycleCurve::VARiable;
}

// Relies on the enumerators of the auxiliary units standing behind VARiable.
bool isAuxInput(const TCurveSettings &curve)
{
    return cycleCurveOf(curve) > CycleCurve::VARiable;
}

std::vector<TCurveSettings> curvesOf(const QStringList &auxUnits)
{
    std::vector<TCurveSettings> curves;
    // These must come first and in the order of the enumerators, as makeCurves finds CC and DC by
    // their number.
    for (const CycleCurveInfo &info : cycleCurves())
        curves.push_back({.CurveType = int(info.curve)});
    // Inputs beyond mostAuxInputs get no curve. Numbers count from 1, so input 1 has the unit
    // auxUnits[0].
    for (int number = 1; number <= std::min<int>(auxUnits.size(), mostAuxInputs); ++number)
        curves.push_back({.CurveType = int(auxUnitOf(auxUnits[number - 1]).curve), .Number = number});
    // Also those that the file can't carry: chart files and templates keep their settings.
    for (int number = 1; number <= mostVariables; ++number)
        curves.push_back({.CurveType = int(CycleCurve::VARiable), .Number = number});
    return curves;
}

void inherit(std::vector<TCurveSettings> &curves, const std::vector<TCurveSettings> &before)
{
    for (TCurveSettings &curve : curves) {
        // Type and number together identify a curve. An input whose unit has changed has another
        // type, so it finds no match and keeps its fresh settings.
        const auto same = std::ranges::find_if(before, [&](const TCurveSettings &other) {
            return other.CurveType == curve.CurveType && other.Number == curve.Number;
        });
        if (same == before.end())
            continue;
        curve = *same;
        // Colours aren't inherited: makeCurves deals new ones to the plotted curves, and the
        // others stay at noColor.
        curve.CurveColor = noColor;
    }
}

QString legendOf(const TCurveSettings &curve, const QString &label)
{
    const QString prefix = infoOf(cycleCurveOf(curve)).prefix;
    // With label L and number 3, a variable reads as its prefix and "3 of L", and an input as
    // "AUX3", prefix and L.
    if (isVariable(curve))
        return QString("%1%2 of %3").arg(prefix).arg(curve.Number).arg(label);
    return isAuxInput(curve) ? QString("AUX%1%2%3").arg(curve.Number).arg(prefix, label) : prefix + label;
}

// Whether values are divided by the mass, area or volume.
bool isDivided(CycleQuantity quantity)
{
    using enum CycleQuantity;
    // Resistance is absent because its specific value is a product, which quantityTitle treats
    // apart.
    return quantity == Capacity || quantity == Energy || quantity == Power || quantity == Current
           || quantity == Conductivity || quantity == Capacitance;
}

bool isDivided(CycleXQuantity quantity)
{
    using enum CycleXQuantity;
    return quantity == Capacity || quantity == Energy || quantity == Power || quantity == Current;
}

// The DC resistance is never specific, and has the axis to itself.
bool plotsDCResistance(const ChartContent &content)
{
    // One plotted curve in one file is enough, as the axis is shared by all files.
    return std::ranges::any_of(content.files, [](const TDataFileRec &file) {
        return std::ranges::any_of(file.curves, [](const TCurveSettings &c) {
            return c.Plotted && cycleCurveOf(c) == CycleCurve::DCRES;
        });
    });
}

} // namespace

CycleChartKind::CycleChartKind()
{
    type = PlotType::Cycle;
    sectionName = "Cycle Chart";
    // quantityTitle, countsOnX and fits index these same lists by the axis's Data, so the choices
    // set here must be the same.
    setQuantities(cycleYChoices(), cycleXChoices());
    autoRefreshCaption = "AutoRefresh";
    undoZoomCaption = "UndoZoom";
    highlightWidth = 4;
}

QString CycleChartKind::quantityTitle(const ChartContent &content, int axis) const
{
    const TChartSettings &settings = content.settings;
    const QString quantity = ChartKind::quantityTitle(content, axis);
    if (!settings.PlotSpecific || quantity.isEmpty())
        return quantity;
    // Used below as an index without a check, so it must be valid whenever
    // ChartKind::quantityTitle yields a text.
    const quint8 choice = settings.axis(axis).Data;
    const bool isOnX = axis == XAxis;
    const bool isMultiplied = !isOnX && cycleYChoices()[choice].quantity == CycleQuantity::Resistance;
    // The plain title stays if a plotted DC resistance shares the resistance axis, or if the
    // quantity isn't one that is divided. Otherwise a title Q with the unit U becomes "Specific
    // Q/U", or "Specific Q*U" for resistance.
    if (isMultiplied ? plotsDCResistance(content)
                     : !(isOnX ? isDivided(cycleXChoices()[choice].quantity)
                               : isDivided(cycleYChoices()[choice].quantity)))
        return quantity;
    return QString("Specific %1%2%3").arg(quantity, isMultiplied ? "*" : "/", basisUnit(settings));
}

bool CycleChartKind::countsOnX(const TChartSettings &settings) const
{
    const quint8 choice = settings.axis(XAxis).Data;
    // The size is tested first, so a choice outside the list is simply not the cycle number.
    return choice < cycleXChoices().size() && cycleXChoices()[choice].quantity == CycleXQuantity::CycleNumber;
}

void CycleChartKind::makeCurves(TDataFileRec &file, formats::TReadDataFile &reader,
                                const formats::THeaderData &header, const TDataFileRec *before,
                                const TChartSettings &settings, AutoColors &colors) const
{
    // The lowest byte of a TColor is red, the third one blue.
    constexpr TColor red = 0x0000FF, blue = 0xFF0000;
    constexpr int usualReferenceCycle = 5;
    const QStringList auxUnits = datastore::allInputsOf(reader).auxUnits;
    file.NumOfAux = int(auxUnits.size());
    file.curves = curvesOf(auxUnits);
    // Limits which variables can be plotted and listed; curvesOf still makes all of them.
    file.NumOfVar = header.FileType == formats::LegacyFile ? 15 : mostVariables;
    file.FadeRateInitCyc = before ? before->FadeRateInitCyc : usualReferenceCycle;
    file.DCResStep = before ? before->DCResStep : 1;
    if (before) {
        inherit(file.curves, before->curves);
        // Only Plotted is cleared. Variable 16 of a LegacyFile disappears from the chart, but the
        // rest of its settings stay in the record.
        for (TCurveSettings &curve : file.curves)
            curve.Plotted = curve.Plotted && !(isVariable(curve) && curve.Number > file.NumOfVar);
        // The inputs come last.
        for (const bool ofAuxInputs : {false, true}) {
            for (TCurveSettings &curve : file.curves) {
                // The first pass leaves out the inputs and the second takes only them, so the
                // variables get their colours earlier although they stand behind the inputs.
                // Curves that aren't plotted use up no colour.
                if (curve.Plotted && isAuxInput(curve) == ofAuxInputs)
                    curve.CurveColor = colors.next();
            }
        }
    } else {
        for (const auto &[curve, color] : {std::pair(CycleCurve::CC, red), {CycleCurve::DC, blue}}) {
            file.curves[size_t(curve)].Plotted = true;
            file.curves[size_t(curve)].CurveColor = color;
        }
        // Restarts the caller's sequence and passes over two colours for the two curves coloured
        // by hand, so the next call to next() gives the third.
        colors = {};
        colors.next();
        colors.next();
    }

    // The legends are set last, because inherit has copied the old ones with the other settings.
    const QString label = legendLabel(file, header, settings);
    for (TCurveSettings &curve : file.curves)
        curve.Legend = legendOf(curve, label);
}

bool CycleChartKind::fits(const TCurveSettings &curve, int YData) const
{
    const CycleQuantity quantity = infoOf(cycleCurveOf(curve)).quantity;
    // A negative YData becomes a huge size_t, so the same test refuses it and the curve fits
    // nowhere.
    return size_t(YData) < cycleYChoices().size() && cycleYChoices()[size_t(YData)].quantity == quantity;
}

QString CycleChartKind::listText(const TDataFileRec &file, size_t index) const
{
    const TCurveSettings &curve = file.curves.at(index);
    const QString name = infoOf(cycleCurveOf(curve)).name;
    return curve.Number > 0 ? name + QString::number(curve.Number) : name;
}

// The variables come last.
size_t CycleChartKind::listedCurves(const TDataFileRec &file) const
{
    // NumOfVar must not exceed mostVariables. For a LegacyFile the last mostVariables - 15 curves
    // are left out; a missing file lists none.
    return file.isMissing ? 0 : file.curves.size() - size_t(mostVariables - file.NumOfVar);
}

std::unique_ptr<ChartReader> CycleChartKind::makeReader() const
{
    // Passes a factory, so a PlottedCycles is made for a path only when the reader asks for it.
    return std::make_unique<EachFileReader>(
        [](const QString &path) { return std::make_unique<PlottedCycles>(path); });
}

} // namespace datamgmt
