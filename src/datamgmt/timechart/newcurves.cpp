/*
 * Lists the curves that a time chart offers for one data file and settles which are shown, in
 * which colour and under which legend. makeTimeCurves takes the input names from the reader,
 * builds the fixed curves and then the numbered ones, and takes over the settings of the file
 * before, if there is one. Colours, reference checks and legends follow. The steps change one
 * vector in place, and some find a fixed curve by its enum value as index, so nothing may be moved
 * or inserted among the fixed curves at the front.
 */
#include "datamgmt/timechart/newcurves.h"

#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datastore/storefiller.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {
namespace {

using enum TimeCurve;

// Auxiliary inputs, SMB fields and CAN signals are cut off separately: of 300 CAN signals, numbers
// 1 to 256 get a curve, however few the other inputs are.
constexpr int mostInputs = 256; // of each kind

// Numbers count from 1. The functions below tell an input from a fixed curve by Number > 0.
TCurveSettings numbered(TimeCurve curve, int number, const QString &designation = {})
{
    return {.CurveType = int(curve), .Number = number, .Yaxis = RightAxis, .AddDesignation = designation};
}

// Put in front by listedName and cut off again by nameInLegend, so both must use this one
// constant.
constexpr char ofCAN[] = "CAN ";

// A register or signal that the file has no name for is listed as such.
QString listedName(TimeCurve curve, const QString &name)
{
    const bool isNamed = name != u"N/A";
    if (curve == SMB)
        return isNamed ? name : "N/A SMB";
    return isNamed ? ofCAN + name : "N/A CAN";
}

std::vector<TCurveSettings> curvesOf(const datastore::InputNames &inputs, formats::FileType type)
{
    constexpr int electrodes = 3, registerBits = 16;
    std::vector<TCurveSettings> curves;
    // Pushed in enum order, so that a curve's place equals its CurveType. The indexing below and
    // in checkReferences relies on that.
    for (int curve = 0; curve < fixedCurves; ++curve)
        curves.push_back({.CurveType = curve});
    curves[size_t(V)].Plotted = curves[size_t(I)].Plotted = true;
    curves[size_t(I)].Yaxis = RightAxis;
    for (const TimeCurve derivative : {DC, DV})
        curves[size_t(derivative)].parts.resize(electrodes);

    for (int number = 1; number <= std::min<int>(inputs.auxUnits.size(), mostInputs); ++number)
        curves.push_back(numbered(auxCurveOf(inputs.auxUnits[number - 1]), number));
    for (int number = 1; number <= std::min<int>(inputs.smbFields.size(), mostInputs); ++number) {
        curves.push_back(numbered(SMB, number, listedName(SMB, inputs.smbFields[number - 1])));
        // One part for each bit of the register, all hidden at first.
        curves.back().parts.resize(registerBits, {.Plotted = false});
    }
    for (int number = 1; number <= std::min<int>(inputs.canSignals.size(), mostInputs); ++number)
        curves.push_back(numbered(CAN, number, listedName(CAN, inputs.canSignals[number - 1])));
    // Variables and flags are listed by the type of the file alone, not by what the reader found:
    // 15 and 32 for a legacy file, 50 and 64 for others.
    const bool isSmall = type == formats::LegacyFile;
    for (int number = 1; number <= (isSmall ? 15 : 50); ++number)
        curves.push_back(numbered(VARiable, number, QString("VAR%1").arg(number)));
    for (int number = 1; number <= (isSmall ? 32 : 64); ++number)
        curves.push_back(numbered(GLOBFLAG, number, QString("GLOBFLAG%1").arg(number)));
    return curves;
}

// Curves are matched by type and number, not by name. If input 3 measured a voltage before and a
// temperature now, its type differs and it counts as new, so it is hidden.
void inherit(std::vector<TCurveSettings> &curves, const std::vector<TCurveSettings> &before)
{
    for (TCurveSettings &curve : curves) {
        const auto same = std::ranges::find_if(before, [&](const TCurveSettings &other) {
            return other.CurveType == curve.CurveType && other.Number == curve.Number;
        });
        if (same == before.end()) {
            curve.Plotted = false;
            continue;
        }
        // The assignment below overwrites the whole curve, so what belongs to the new file is put
        // aside first: its name for the input and the parts as just listed.
        const QString designation = curve.AddDesignation;
        const bool hasElectrodes = curve.Number == 0;
        const std::vector<TCurvePart> parts = curve.parts;
        curve = *same;
        curve.AddDesignation = designation;
        // A colour taken over would be the same as in the file before. Cleared here, it is dealt
        // out anew by colour() if the curve is plotted.
        curve.CurveColor = noColor;
        // Only a fixed curve keeps the choice of parts from before. The register bits of a
        // numbered one go back to hidden.
        if (!hasElectrodes)
            curve.parts = parts;
        for (TCurvePart &part : curve.parts)
            part.CurveColor = noColor;
    }
}

// Voltage and current come first, and the other fixed curves behind the inputs.
void colour(std::vector<TCurveSettings> &curves, AutoColors &colors)
{
    // Pointers are sorted instead of the curves, whose places in the vector must not change.
    std::vector<TCurveSettings *> inOrder;
    for (TCurveSettings &curve : curves)
        inOrder.push_back(&curve);
    // The pairs form three groups: legend places 0 and 1 give (0, place), an input gives (1, 0),
    // and a fixed curve at place 5 gives (2, 5). All inputs compare equal, so the stable sort
    // leaves them in the order of the list.
    std::ranges::stable_sort(inOrder, {}, [](const TCurveSettings *curve) {
        const int place = infoOf(TimeCurve(curve->CurveType)).legendPlace;
        return curve->Number > 0 ? std::pair(1, 0) : std::pair(place <= 1 ? 0 : 2, place);
    });
    for (TCurveSettings *curve : inOrder) {
        if (!curve->Plotted)
            continue;
        // A fixed curve with parts is drawn as its parts and takes no colour for itself, whereas a
        // register takes one besides those of its plotted bits.
        if (curve->Number > 0 || curve->parts.empty())
            curve->CurveColor = colors.next();
        for (TCurvePart &part : curve->parts)
            part.CurveColor = part.Plotted ? colors.next() : noColor;
    }
}

// The electrodes need an input that measures a voltage.
void checkReferences(std::vector<TCurveSettings> &curves)
{
    const auto hasReference = [&](const TCurveSettings &curve) {
        return std::ranges::any_of(curves, [&](const TCurveSettings &input) {
            return input.CurveType == int(AV) && input.Number == curve.AuxNum;
        });
    };
    TCurveSettings &derivative = curves[size_t(DC)], &reference = curves[size_t(Vref)];
    // Part 0 is the total, which needs no reference. Parts 1 and 2 are the anode and the cathode,
    // in the order of the names in nameInLegend.
    if (!hasReference(derivative))
        derivative.parts[1].Plotted = derivative.parts[2].Plotted = false;
    reference.Plotted = reference.Plotted && hasReference(reference);
}

void nameInLegend(TCurveSettings &curve, const QString &file)
{
    const TimeCurve type = TimeCurve(curve.CurveType);
    const QString prefix = infoOf(type).prefix;
    switch (type) {
    case DC:
    case DV: {
        static constexpr const char *electrodes[] = {"Total", "Anode", "Cathode"};
        for (size_t i = 0; i < curve.parts.size(); ++i)
            curve.parts[i].Legend = QString(prefix).replace("Total", electrodes[i]) + file;
        curve.Legend = prefix + file;
        break;
    }
    case SMB:
    case VARiable:
    case GLOBFLAG:
        curve.Legend = curve.AddDesignation + " of " + file;
        break;
    case CAN:
        // "CAN Speed" becomes "Speed of" and the file, while "N/A CAN" does not start with the
        // prefix and stays whole.
        curve.Legend =
            curve.AddDesignation.sliced(curve.AddDesignation.startsWith(ofCAN) ? qstrlen(ofCAN) : 0) + " of "
            + file;
        break;
    default:
        // The two texts go into one arg call, which fills both places at once, so a percent sign
        // with a digit in the prefix is not taken for a place to fill.
        curve.Legend =
            curve.Number > 0 ? QString("AUX%1%2%3").arg(curve.Number).arg(prefix, file) : prefix + file;
    }
}

} // namespace

void makeTimeCurves(TDataFileRec &file, formats::TReadDataFile &reader, const formats::THeaderData &header,
                    const TDataFileRec *before, const TChartSettings &settings, AutoColors &colors)
{
    const datastore::InputNames inputs = datastore::allInputsOf(reader);
    file.NumOfAux = int(inputs.auxUnits.size());
    file.NumOfSMB = int(inputs.smbFields.size());
    file.NumOfCAN = int(inputs.canSignals.size());
    file.curves = curvesOf(inputs, formats::FileType(header.FileType));
    file.hasScopeTraces = header.FileType == formats::NGFile;
    if (before) {
        inherit(file.curves, before->curves);
        file.MultiLevelData = before->MultiLevelData;
        file.PulseHiLoPlot = before->PulseHiLoPlot;
        file.TimeOffset = before->TimeOffset;
    }
    // Has to come after inherit, which decides what is plotted: hidden curves use up no colour.
    colour(file.curves, colors);
    checkReferences(file.curves);

    const QString label = legendLabel(file, header, settings);
    for (TCurveSettings &curve : file.curves)
        nameInLegend(curve, label);
}

} // namespace datamgmt
