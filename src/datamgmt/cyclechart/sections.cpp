/*
 * Writes and reads the part of a chart file that describes a cycle chart: its settings and the
 * curves of each data file. Curves have two numberings, which indexOf() and indexOfAux()
 * translate: in the chart file, variables follow the first 50 curves and inputs form an array of
 * their own, while in memory the catalogue's curves come first, then the inputs, then the
 * variables. Key tables serve both directions, so writeCurves() and readCurveLine() share them and
 * handle a few keys by hand.
 */
#include "datamgmt/cyclechart/cyclechart.h"

#include <cstring>

// How a cycle chart stands in a chart file.
namespace datamgmt {
namespace {

// All variables have their place there, whatever the data file carries: behind the first 50 curves, and
// before those that came later.
constexpr size_t firstCurves = 50;

bool isVariable(size_t place)
{
    return place >= firstCurves && place < firstCurves + mostVariables;
}

size_t curvesInFile()
{
    return cycleCurves().size() + mostVariables;
}

// Files written before the coefficients changed their names have them in each other's place.
CycleCurve typeAt(size_t place, CycleCurve read)
{
    // The numbers count from 1. Both place and type must match, so Dcoef at 25, where the
    // catalogue has it, stays as it is, and Ccoef found there is read as Dcoef.
    static constexpr std::tuple<size_t, CycleCurve, CycleCurve> exchanged[] = {
        {25, CycleCurve::Ccoef, CycleCurve::Dcoef},
        {26, CycleCurve::Ceff, CycleCurve::Deff},
        {41, CycleCurve::Dcoef, CycleCurve::Ccoef},
        {42, CycleCurve::Deff, CycleCurve::Ceff}};
    for (const auto &[number, found, meant] : exchanged) {
        if (place == number && read == found)
            return meant;
    }
    return read;
}

CycleYChoice unitOf(const TChartSettings &settings, const TCurveSettings &curve)
{
    // The index is checked before the lookup; a curve that isn't plotted, or a choice beyond the
    // table, gets the default scale and offset.
    const quint8 choice = settings.Y.at(std::min<int>(curve.Yaxis, AddRightAxis)).Data;
    return curve.Plotted && choice < cycleYChoices().size() ? cycleYChoices()[choice] : CycleYChoice{};
}

constexpr char auxPrefix[] = "AUXData";

// The lines of one curve of an array. Its type and unit follow from the data file and the axis; they are
// written for other readers.
void writeCurve(SectionWriter &writer, const TCurveSettings &curve, const QString &prefix, int number,
                SaveMode mode, const TChartSettings &settings)
{
    const CycleYChoice unit = unitOf(settings, curve);
    // The type of an input is written in Chart mode alone, that of the other curves in each mode.
    if (prefix.isEmpty() || mode == SaveMode::Chart)
        writer.key(prefix.isEmpty() ? "DataType" : prefix + "Type", number, infoOf(cycleCurveOf(curve)).code);
    curveKeys(mode, false).write(writer, curve, prefix, number);
    writer.key(prefix + "YScale", number, textOf(unit.YScale));
    writer.key(prefix + "YOffset", number, textOf(unit.YOffset));
}

KeyTable<TDataFileRec> fileKeys()
{
    KeyTable<TDataFileRec> keys;
    keys.add(
        "FadeRateInitCyc", [](auto &f) -> auto & { return f.FadeRateInitCyc; });
    keys.add(
        "DCResStep", [](auto &f) -> auto & { return f.DCResStep; });
    return keys;
}

size_t auxCurvesOf(const TDataFileRec &file)
{
    return size_t(std::min(file.NumOfAux, mostAuxInputs));
}

size_t indexOfAux(size_t place)
{
    return cycleCurves().size() + place;
}

// `place` is from 0.
size_t indexOf(size_t place, const TDataFileRec &file)
{
    // With 50 catalogue curves and 4 inputs, place 52 is the third variable and stands at 50 + 4 +
    // 52 - 50 = 56 in memory.
    if (isVariable(place))
        return indexOfAux(auxCurvesOf(file)) + place - firstCurves;
    return place < firstCurves ? place : place - mostVariables;
}

} // namespace

SettingsKeys CycleChartKind::settingsKeys() const
{
    SettingsKeys keys = firstKeys(false);
    keys.add(
        "XScale", [](auto &s) -> auto & { return s.XScale; });
    addXLimitKeys(keys);
    keys.add(
        "XCapRangeStr", [](auto &s) -> auto & { return s.XCapRangeStr; });
    addXFormatKeys(keys);
    keys.add(
        "XAltCaption", [](auto &s) -> auto & { return s.X.AltCaption; });
    keys.add(
        "Accumulated", [](auto &s) -> auto & { return s.Accumulated; });
    keys.add(
        "UsePCycle", [](auto &s) -> auto & { return s.UsePCycle; });
    keys.append(lastKeys(true));
    return keys;
}

void CycleChartKind::writeCurves(SectionWriter &writer, const TChartSettings &settings,
                                 const TDataFileRec &file, SaveMode mode) const
{
    fileKeys().write(writer, file);
    for (size_t place = 0; place < curvesInFile(); ++place) {
        const TCurveSettings &curve = file.curves[indexOf(place, file)];
        writeCurve(writer, curve, {}, int(place) + 1, mode, settings);
        if (isVariable(place))
            writer.key("VarNum", int(place) + 1, QString::number(curve.Number));
    }
    massKeys(mode).write(writer, file);
    const int auxCount = int(auxCurvesOf(file));
    // The capped count is written, so that it agrees with the input curves that follow.
    writer.key("NumOfAux", QString::number(auxCount));
    for (int number = 1; number <= auxCount; ++number) {
        writeCurve(writer, file.curves[indexOfAux(size_t(number - 1))], auxPrefix, number, mode, settings);
        writer.key("AuxNum", number, QString::number(number));
    }
}

bool CycleChartKind::readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const
{
    KeyTable<TDataFileRec> keys = fileKeys();
    keys.append(massKeys(mode));
    if (const auto read = keys.read(line.key, line.field(0), file); read != KeyTable<TDataFileRec>::Unknown)
        return read == KeyTable<TDataFileRec>::Read;

    // What the test got since the chart was saved isn't shown as in the file before it.
    if (line.key == u"NumOfAux" && mode == SaveMode::Chart) {
        // If the chart was saved with 2 inputs and the test now has 4, places 2 and 3 are switched
        // off.
        for (int place = std::max(line.field(0).toInt(), 0); place < int(auxCurvesOf(file)); ++place)
            file.curves[indexOfAux(size_t(place))].Plotted = false;
        return true;
    }

    const bool isAux = line.key.startsWith(QLatin1StringView(auxPrefix));
    const std::optional<size_t> place = line.element(isAux ? mostAuxInputs : curvesInFile());
    if (!place)
        return line.fields.size() < 2; // no curve's, or that of none
    // A line for an input that the test doesn't have is passed over without an error.
    if (isAux && *place >= auxCurvesOf(file))
        return true;
    TCurveSettings &curve = file.curves[isAux ? indexOfAux(*place) : indexOf(*place, file)];
    // A variable keeps its type whatever the line says. For the others, typeAt() wants the place
    // counted from 1, and a code that isn't known arrives as CC.
    if (line.key == u"DataType" && !isVariable(*place))
        curve.CurveType = int(typeAt(*place + 1, cycleCurveOf(line.field(1))));
    // Without the prefix, AUXDataYScale and YScale are looked up alike. A key that the table
    // doesn't know is accepted; Bad alone refuses the line.
    const QString key = isAux ? line.key.sliced(std::strlen(auxPrefix)) : line.key;
    return curveKeys(mode, false).read(key, line.field(1), curve) != KeyTable<TCurveSettings>::Bad;
}

} // namespace datamgmt
