#include "datamgmt/timechart/chartfile/timekeys.h"

#include "datamgmt/timechart/catalogue/timecurves.h"

namespace datamgmt {
namespace {

bool isTime(int XData)
{
    return timeXChoice(XData).quantity == TimeXQuantity::Time;
}

QString prefixOf(const TCurveSettings &curve)
{
    return QString(infoOf(TimeCurve(curve.CurveType)).key) + "Data";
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

SettingsKeys timeSettingsKeys()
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

void writeTimeCurves(SectionWriter &writer, const TChartSettings &, const TDataFileRec &file, SaveMode mode)
{
    const KeyTable<TCurveSettings> &keys = curveKeys(mode, true);
    std::array<const TCurveSettings *, fixedCurves> inOrder{};
    for (const TCurveSettings &curve : std::span(file.curves).first(fixedCurves))
        inOrder.at(size_t(infoOf(TimeCurve(curve.CurveType)).legendPlace)) = &curve;
    for (const TCurveSettings *curve : inOrder)
        keys.write(writer, *curve, prefixOf(*curve));
    fileKeys(mode).write(writer, file);
}

bool readTimeCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode)
{
    const KeyTable<TCurveSettings> &keys = curveKeys(mode, true);
    for (TCurveSettings &curve : std::span(file.curves).first(fixedCurves)) {
        const QString prefix = prefixOf(curve);
        if (line.key.startsWith(prefix))
            return keys.read(line.key.mid(prefix.size()), line.field(0), curve)
                   != KeyTable<TCurveSettings>::Bad;
    }
    return fileKeys(mode).read(line.key, line.field(0), file) != KeyTable<TDataFileRec>::Bad;
}

} // namespace datamgmt
