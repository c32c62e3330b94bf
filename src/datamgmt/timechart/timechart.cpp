#include "datamgmt/timechart/timechart.h"

#include "datamgmt/timechart/timereader.h"
#include "platform/numbers.h"
#include "platform/paths.h"

namespace datamgmt {
namespace {

constexpr int currents[] = {1, 2, 27}; // in YDataNames
constexpr const char *names[] = {"V", "I"};

QString prefixOf(const TCurveSettings &curve) // of its keys in a chart file
{
    return QString(names[curve.CurveType]) + "Data";
}

bool isTime(int XData)
{
    return XData <= 3 || XData == 9;
}

KeyTable<TDataFileRec> makeFileKeys(SaveMode mode)
{
    KeyTable<TDataFileRec> keys;
    keys.add(
        "MultiLevelData_Option", [](auto &f) -> auto & { return f.MultiLevelData.Option; });
    keys.add(
        "MultiLevelData_ManStr", [](auto &f) -> auto & { return f.MultiLevelData.ManStr; });
    keys.add(
        "MultiLevelData_LastDPonly", [](auto &f) -> auto & { return f.MultiLevelData.LastDPonly; });
    keys.add(
        "PulseHiLoPlot", [](auto &f) -> auto & { return f.PulseHiLoPlot; });
    keys.add(
        "TimeOffset", [](const TDataFileRec &f) { return textOfScientific(f.TimeOffset); },
        [](TDataFileRec &f, const QString &text) { return readValue(text, f.TimeOffset); });
    keys.append(massKeys(mode));
    return keys;
}

const KeyTable<TDataFileRec> &fileKeys(SaveMode mode)
{
    static const KeyTable<TDataFileRec> ofChart = makeFileKeys(SaveMode::Chart),
                                        ofTemplate = makeFileKeys(SaveMode::Template);
    return mode == SaveMode::Template ? ofTemplate : ofChart;
}

} // namespace

TimeChartKind::TimeChartKind()
{
    type = PlotType::Time;
    sectionName = "Time Chart";
    rightClickColors = true;
    XDataNames = {"Time/h",       "Time/min",     "Time/s",    "Time/ms",    "Capacity/Ah",
                  "Capacity/mAh", "Voltage/V",    "Energy/Wh", "Energy/mWh", "Time/days",
                  "P-Cycle",      "Capacity/uAh", "Energy/uWh"};
    XScales = {3600, 60, 1, 0.001, 1, 1000, 1, 1, 1000, 86400, 1, 1e6, 1e6};
    YDataNames = {"Voltage/V",
                  "Current/A",
                  "Current/mA",
                  "Temperature/degC",
                  "Temperature/degF",
                  "Temperature/K",
                  "Resistance/Ohm",
                  "Resistance/mOhm",
                  "Capacity/Ah",
                  "Capacity/mAh",
                  "Capacity/C",
                  "Energy/Wh",
                  "Energy/mWh",
                  "Energy/J",
                  "Diff. Capacity/[Ah/V]",
                  "Diff. Capacity/[mAh/V]",
                  "Diff. Capacity/[C/V]",
                  "Power/W",
                  "Power/mW",
                  "Conductivity/S",
                  "Conductivity/mS",
                  "Conductivity/uS",
                  "Pressure/Bar",
                  "Pressure/kPa",
                  "Pressure/PSI",
                  "SMB/CAN/VAR/arbitrary",
                  "Rel. Hum./%",
                  "Current/uA",
                  "Capacity/uAh",
                  "Energy/uWh",
                  "Power/uW",
                  "Diff. Voltage/[V/Ah]",
                  "Diff. Voltage/[V/mAh]",
                  "Diff. Voltage/[V/uAh]"};
}

TChartSettings TimeChartKind::newSettings() const
{
    TChartSettings settings;
    settings.Y[RightAxis].Data = settings.Y[AddRightAxis].Data = 1;
    settings.XScale = XScales.first();
    return settings;
}

QString TimeChartKind::quantityTitle(const ChartContent &content, int axis) const
{
    const TChartSettings &settings = content.settings;
    const QString quantity = ChartKind::quantityTitle(content, axis);
    const bool isSpecific = quantity.contains("Capacity") || quantity.contains("Energy")
                            || (axis != XAxis && quantity.contains("Current"));
    return settings.PlotSpecific && isSpecific ? specificTitle(settings, quantity) : quantity;
}

QString TimeChartKind::titleSuffix(const TChartSettings &settings, int axis) const
{
    constexpr int firstCapacity = 8, lastCapacity = 10; // in YDataNames
    const TAxisSettings &shown = settings.axis(axis);
    const bool hasLevel =
        axis != XAxis && shown.VLevelAct && shown.Data >= firstCapacity && shown.Data <= lastCapacity;
    return hasLevel ? " to " + platform::formatMask(u"0.0### V", shown.VLevel) : QString();
}

bool TimeChartKind::isNearest(const TChartSettings &settings, const ShownRanges &shown, const Plot &) const
{
    constexpr double nearest = 2; // s
    return isTime(settings.X.Data) && (shown.X.max - shown.X.min) * settings.XScale <= nearest;
}

void TimeChartKind::makeCurves(TDataFileRec &file, formats::TReadDataFile &,
                               const formats::THeaderData &header, const TDataFileRec *before,
                               const TChartSettings &settings, AutoColors &colors) const
{
    QString label = platform::fileNameOf(file.DataFileName);
    if (settings.ProcNameInLegend)
        label += "; " + header.ProcName;
    if (settings.ProcDescInLegend)
        label += "; " + header.ProcDesc;
    file.curves = {{.CurveType = VoltageCurve, .Plotted = true, .Yaxis = LeftAxis},
                   {.CurveType = CurrentCurve, .Plotted = true, .Yaxis = RightAxis}};
    if (before)
        file.curves = before->curves;
    for (TCurveSettings &curve : file.curves) {
        curve.Legend = QString("%1 of %2").arg(names[curve.CurveType], label);
        curve.CurveColor = curve.Plotted ? colors.next() : noColor;
    }
}

bool TimeChartKind::fits(const TCurveSettings &curve, int YData) const
{
    return curve.CurveType == VoltageCurve ? YData == 0
                                           : std::ranges::find(currents, YData) != std::end(currents);
}

QString TimeChartKind::listText(const TDataFileRec &file, size_t curve) const
{
    return file.curves.at(curve).CurveType == VoltageCurve ? "Voltage" : "Current";
}

QString TimeChartKind::tableFormat(const TCurveSettings &curve, int YData) const
{
    constexpr int milliamperes = 2;
    if (curve.CurveType == VoltageCurve)
        return "0.0000";
    return YData == milliamperes ? "0.00000" : "0.00000000";
}

std::unique_ptr<ChartReader> TimeChartKind::makeReader() const
{
    return std::make_unique<TimeReader>();
}

SettingsKeys TimeChartKind::settingsKeys() const
{
    SettingsKeys keys = titleKeys();
    keys.append(YAxisKeys(true));
    keys.add(
        "XData", [](auto &s) -> auto & { return s.X.Data; });
    // Files keep the minutes of a unit of time.
    keys.add(
        "XScale", [](const TChartSettings &s) { return textOf(isTime(s.X.Data) ? s.XScale / 60 : s.XScale); },
        [](TChartSettings &s, const QString &text) {
            const bool isRead = readValue(text, s.XScale);
            if (isRead && isTime(s.X.Data))
                s.XScale *= 60;
            return isRead;
        });
    addXLimitKeys(keys);
    keys.add(
        "XCapMode", [](auto &s) -> auto & { return s.XCapMode; });
    keys.add(
        "XCapRangeStr", [](auto &s) -> auto & { return s.XCapRangeStr; });
    addXFormatKeys(keys);
    keys.add(
        "XStepTime", [](auto &s) -> auto & { return s.XStepTime; });
    keys.add(
        "XUseDataPtTime", [](auto &s) -> auto & { return s.XUseDataPtTime; });
    keys.add(
        "XAltCaption", [](auto &s) -> auto & { return s.X.AltCaption; });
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

void TimeChartKind::writeCurves(SectionWriter &writer, const TChartSettings &, const TDataFileRec &file,
                                SaveMode mode) const
{
    const KeyTable<TCurveSettings> &keys = curveKeys(mode, true);
    for (const TCurveSettings &curve : file.curves)
        keys.write(writer, curve, prefixOf(curve));
    fileKeys(mode).write(writer, file);
}

bool TimeChartKind::readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const
{
    const KeyTable<TCurveSettings> &keys = curveKeys(mode, true);
    for (TCurveSettings &curve : file.curves) {
        const QString prefix = prefixOf(curve);
        if (line.key.startsWith(prefix))
            return keys.read(line.key.mid(prefix.size()), line.field(0), curve)
                   != KeyTable<TCurveSettings>::Bad;
    }
    return fileKeys(mode).read(line.key, line.field(0), file) != KeyTable<TDataFileRec>::Bad;
}

} // namespace datamgmt
