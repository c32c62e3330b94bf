#include "datamgmt/cyclechart/cyclechart.h"

#include "datamgmt/cyclechart/cyclereader.h"
#include "platform/paths.h"

namespace datamgmt {
namespace {

// In a chart file all variables have their place, whatever the data file carries.
constexpr int fixedCurves = 50, arrayCurves = fixedCurves + mostVariables;

CycleCurve typeOf(const TCurveSettings &curve)
{
    return CycleCurve(curve.CurveType);
}

bool isVariable(const TCurveSettings &curve)
{
    return typeOf(curve) == CycleCurve::VARiable;
}

bool isAuxInput(const TCurveSettings &curve)
{
    return typeOf(curve) > CycleCurve::VARiable;
}

int variablesIn(const formats::THeaderData &header)
{
    return header.FileType == formats::LegacyFile ? 15 : mostVariables;
}

std::vector<TCurveSettings> curvesOf(const formats::TReadDataFile &reader, const formats::THeaderData &header)
{
    std::vector<TCurveSettings> curves;
    for (const CycleCurveInfo &info : cycleCurves())
        curves.push_back({.CurveType = int(info.curve)});
    for (int number = 1; number <= std::min<int>(header.AUXtot, mostAuxInputs); ++number) {
        QString unit;
        reader.GetAuxUnits(number - 1, unit);
        curves.push_back({.CurveType = int(auxUnitOf(unit).curve), .Number = number});
    }
    for (int number = 1; number <= variablesIn(header); ++number)
        curves.push_back({.CurveType = int(CycleCurve::VARiable), .Number = number});
    return curves;
}

void inherit(std::vector<TCurveSettings> &curves, const std::vector<TCurveSettings> &before)
{
    for (TCurveSettings &curve : curves) {
        const auto same = std::ranges::find_if(before, [&](const TCurveSettings &other) {
            return other.CurveType == curve.CurveType && other.Number == curve.Number;
        });
        if (same == before.end())
            continue;
        curve = *same;
        curve.CurveColor = noColor;
    }
}

QString legendOf(const TCurveSettings &curve, const QString &label)
{
    const QString prefix = infoOf(typeOf(curve)).prefix;
    if (isVariable(curve))
        return QString("%1%2 of %3").arg(prefix).arg(curve.Number).arg(label);
    return isAuxInput(curve) ? QString("AUX%1%2%3").arg(curve.Number).arg(prefix, label) : prefix + label;
}

// Files written before the coefficients changed their names have them in each other's place.
CycleCurve typeAt(size_t place, CycleCurve read)
{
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
    if (prefix.isEmpty() || mode == SaveMode::Chart)
        writer.key(prefix.isEmpty() ? "DataType" : prefix + "Type", number, infoOf(typeOf(curve)).code);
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

// By its place in the array of a chart file, from 0: the variables come directly behind the fixed curves
// there. Null for a variable that the data file can't carry.
template<typename File>
auto curveAt(File &file, size_t place) -> decltype(&file.curves[0])
{
    const size_t index = place < fixedCurves ? place : place + auxCurvesOf(file);
    return index < file.curves.size() ? &file.curves[index] : nullptr;
}

const char *basisUnit(const TChartSettings &settings)
{
    const bool byMass = settings.PlotSpecificMass;
    return !byMass && settings.PlotSpecificArea     ? "cm2"
           : !byMass && settings.PlotSpecificVolume ? "cm3"
                                                    : "g";
}

// Whether values are divided by the mass, area or volume.
bool isDivided(CycleQuantity quantity)
{
    using enum CycleQuantity;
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
    return std::ranges::any_of(content.files, [](const TDataFileRec &file) {
        return std::ranges::any_of(
            file.curves, [](const TCurveSettings &c) { return c.Plotted && typeOf(c) == CycleCurve::DCRES; });
    });
}

} // namespace

CycleChartKind::CycleChartKind()
{
    type = PlotType::Cycle;
    sectionName = "Cycle Chart";
    for (const CycleYChoice &choice : cycleYChoices())
        YDataNames << choice.title;
    for (const CycleXChoice &choice : cycleXChoices()) {
        XDataNames << choice.title;
        XScales << choice.XScale;
    }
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
    const quint8 choice = settings.axis(axis).Data;
    const bool isOnX = axis == XAxis;
    const bool isMultiplied = !isOnX && cycleYChoices()[choice].quantity == CycleQuantity::Resistance;
    if (isMultiplied ? plotsDCResistance(content)
                     : !(isOnX ? isDivided(cycleXChoices()[choice].quantity)
                               : isDivided(cycleYChoices()[choice].quantity)))
        return quantity;
    return QString("Specific %1%2%3").arg(quantity, isMultiplied ? "*" : "/", basisUnit(settings));
}

void CycleChartKind::makeCurves(TDataFileRec &file, formats::TReadDataFile &reader,
                                const formats::THeaderData &header, const TDataFileRec *before,
                                const TChartSettings &settings, AutoColors &colors) const
{
    constexpr TColor red = 0x0000FF, blue = 0xFF0000;
    constexpr int usualReferenceCycle = 5;
    file.curves = curvesOf(reader, header);
    file.FadeRateInitCyc = before ? before->FadeRateInitCyc : usualReferenceCycle;
    file.DCResStep = before ? before->DCResStep : 1;
    if (before) {
        inherit(file.curves, before->curves);
        // The inputs come last.
        for (const bool ofAuxInputs : {false, true}) {
            for (TCurveSettings &curve : file.curves) {
                if (curve.Plotted && isAuxInput(curve) == ofAuxInputs)
                    curve.CurveColor = colors.next();
            }
        }
    } else {
        for (const auto &[curve, color] : {std::pair(CycleCurve::CC, red), {CycleCurve::DC, blue}}) {
            file.curves[size_t(curve)].Plotted = true;
            file.curves[size_t(curve)].CurveColor = color;
        }
        colors = {};
        colors.next();
        colors.next();
    }

    QString label = platform::fileNameOf(file.DataFileName);
    if (settings.ProcNameInLegend)
        label += "; " + header.ProcName;
    if (settings.ProcDescInLegend)
        label += "; " + header.ProcDesc;
    for (TCurveSettings &curve : file.curves)
        curve.Legend = legendOf(curve, label);
}

bool CycleChartKind::fits(const TCurveSettings &curve, int YData) const
{
    const CycleQuantity quantity = infoOf(typeOf(curve)).quantity;
    return size_t(YData) < cycleYChoices().size() && cycleYChoices()[size_t(YData)].quantity == quantity;
}

QString CycleChartKind::listText(const TDataFileRec &file, size_t index) const
{
    const TCurveSettings &curve = file.curves.at(index);
    const QString name = infoOf(typeOf(curve)).name;
    return curve.Number > 0 ? name + QString::number(curve.Number) : name;
}

std::unique_ptr<ChartReader> CycleChartKind::makeReader() const
{
    return std::make_unique<CycleReader>();
}

SettingsKeys CycleChartKind::settingsKeys() const
{
    SettingsKeys keys = titleKeys();
    keys.append(YAxisKeys(false));
    keys.add(
        "XData", [](auto &s) -> auto & { return s.X.Data; });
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
    keys.addFont(
        "AxisFont", [](auto &s) -> auto & { return s.AxisFont; });
    keys.add(
        "NegDis", [](auto &s) -> auto & { return s.NegDis; });
    keys.add(
        "PlotSpecific", [](auto &s) -> auto & { return s.PlotSpecific; });
    keys.add(
        "PlotSpecificMass", [](auto &s) -> auto & { return s.PlotSpecificMass; });
    keys.add(
        "PlotSpecificArea", [](auto &s) -> auto & { return s.PlotSpecificArea; });
    keys.add(
        "PlotSpecificVolume", [](auto &s) -> auto & { return s.PlotSpecificVolume; });
    keys.append(legendKeys());
    keys.append(axisPlaceKeys());
    return keys;
}

void CycleChartKind::writeCurves(SectionWriter &writer, const TChartSettings &settings,
                                 const TDataFileRec &file, SaveMode mode) const
{
    fileKeys().write(writer, file);
    for (int number = 1; number <= arrayCurves; ++number) {
        const TCurveSettings absent{.CurveType = int(CycleCurve::VARiable)};
        const TCurveSettings *curve = curveAt(file, size_t(number - 1));
        writeCurve(writer, curve ? *curve : absent, {}, number, mode, settings);
        if (number > fixedCurves)
            writer.key("VarNum", number, QString::number(number - fixedCurves));
    }
    massKeys(mode).write(writer, file);
    const int auxCount = int(auxCurvesOf(file));
    writer.key("NumOfAux", QString::number(auxCount));
    for (int number = 1; number <= auxCount; ++number) {
        writeCurve(writer, file.curves[size_t(fixedCurves + number - 1)], auxPrefix, number, mode, settings);
        writer.key("AuxNum", number, QString::number(number));
    }
}

bool CycleChartKind::readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const
{
    KeyTable<TDataFileRec> keys = fileKeys();
    keys.append(massKeys(mode));
    if (const auto read = keys.read(line.key, line.field(0), file); read != KeyTable<TDataFileRec>::Unknown)
        return read == KeyTable<TDataFileRec>::Read;

    const bool isAux = line.key.startsWith(QLatin1StringView(auxPrefix));
    const std::optional<size_t> place = line.element(isAux ? mostAuxInputs : arrayCurves);
    if (!place)
        return line.fields.size() < 2; // no curve's, or that of none
    TCurveSettings *curve = !isAux                       ? curveAt(file, *place)
                            : *place < auxCurvesOf(file) ? &file.curves[fixedCurves + *place]
                                                         : nullptr;
    if (!curve)
        return true;
    if (line.key == u"DataType" && *place < fixedCurves)
        curve->CurveType = int(typeAt(*place + 1, cycleCurveOf(line.field(1))));
    const QString key = isAux ? line.key.sliced(std::strlen(auxPrefix)) : line.key;
    return curveKeys(mode, false).read(key, line.field(1), *curve) != KeyTable<TCurveSettings>::Bad;
}

} // namespace datamgmt
