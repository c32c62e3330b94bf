/*
 * Tells the general chart code how recorded data plotted against time, or against another running
 * quantity, is titled, listed, formatted and saved. The constructor hands the Y and X choices to
 * the base class. From then on the `Data` of an axis is an index into these lists, by which
 * isNearest(), fits() and tableFormat() look up what is shown. What a curve is comes from its
 * `CurveType`, cast to TimeCurve. Making curves, reading files and the saved form of the settings
 * are delegated to free functions and to TimeReader.
 */
#include "datamgmt/timechart/timechart.h"

#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/chartfile/timekeys.h"
#include "datamgmt/timechart/newcurves.h"
#include "datamgmt/timechart/reading/timereader.h"
#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace datamgmt {

TimeChartKind::TimeChartKind(bool UseTimeStamp) : UseTimeStamp(UseTimeStamp)
{
    type = PlotType::Time;
    sectionName = "Time Chart";
    rightClickColors = true;
    clickTellsRecord = true;
    setQuantities(timeYChoices(), timeXChoices());
}

TChartSettings TimeChartKind::newSettings() const
{
    TChartSettings settings;
    // Both right axes start with Y choice 1; the other axes keep the defaults of TChartSettings.
    settings.Y[RightAxis].Data = settings.Y[AddRightAxis].Data = 1;
    settings.XScale = XScales.first();
    return settings;
}

QString TimeChartKind::quantityTitle(const ChartContent &content, int axis) const
{
    const TChartSettings &settings = content.settings;
    const QString quantity = ChartKind::quantityTitle(content, axis);
    // Current turns specific on the Y axes alone; capacity and energy do so on X as well.
    const bool isSpecific = quantity.contains("Capacity") || quantity.contains("Energy")
                            || (axis != XAxis && quantity.contains("Current"));
    return settings.PlotSpecific && isSpecific ? specificTitle(settings, quantity) : quantity;
}

QString TimeChartKind::titleSuffix(const TChartSettings &settings, int axis) const
{
    const TAxisSettings &shown = settings.axis(axis);
    const bool hasLevel = axis != XAxis && shown.VLevelAct && hasVLevel(shown.Data);
    return hasLevel ? " to " + platform::shownNumber(u"0.0### V", shown.VLevel) : QString();
}

bool TimeChartKind::isNearest(const TChartSettings &settings, const ShownRanges &shown,
                              const Plot &plot) const
{
    constexpr double nearest = 2; // s
    constexpr size_t fewTraces = 2;
    // XScale turns the visible range back into seconds: 0.0005 at a scale of 3600 is 1.8 s and
    // counts as nearest, 0.001 is 3.6 s and doesn't.
    return timeXChoice(settings.X.Data).quantity == TimeXQuantity::Time
           && (shown.X.max - shown.X.min) * settings.XScale <= nearest && plot.scopeTraces <= fewTraces;
}

void TimeChartKind::makeCurves(TDataFileRec &file, formats::TReadDataFile &reader,
                               const formats::THeaderData &header, const TDataFileRec *before,
                               const TChartSettings &settings, AutoColors &colors) const
{
    makeTimeCurves(file, reader, header, before, settings, colors);
}

bool TimeChartKind::fits(const TCurveSettings &curve, int YData) const
{
    // A negative index becomes huge as size_t, so this one comparison guards both ends of the
    // list.
    return size_t(YData) < timeYChoices().size()
           && timeYChoices()[size_t(YData)].quantity == infoOf(TimeCurve(curve.CurveType)).quantity;
}

QString TimeChartKind::listText(const TDataFileRec &file, size_t index) const
{
    const TCurveSettings &curve = file.curves.at(index);
    const TimeCurve type = TimeCurve(curve.CurveType);
    // Comes ahead of the general case, which would show the designation without its prefix.
    if (type == TimeCurve::SMB)
        return "SMB " + curve.AddDesignation;
    if (!curve.AddDesignation.isEmpty())
        return curve.AddDesignation;
    return curve.Number > 0 ? infoOf(type).name + QString::number(curve.Number) : infoOf(type).name;
}

CurveExtras TimeChartKind::extrasOf(const TCurveSettings &curve) const
{
    // The three dots take two digits and the closing bracket, so a longer number such as
    // "(0x0016)" doesn't match.
    static const QRegularExpression registerWithBits(R"(\(0x...$)"); // "BatteryStatus(0x16)"
    switch (TimeCurve(curve.CurveType)) {
    case TimeCurve::DC:
        return CurveExtras::DifferentialCapacity;
    case TimeCurve::DV:
        return CurveExtras::DifferentialVoltage;
    case TimeCurve::Vref:
        return CurveExtras::Reference;
    case TimeCurve::SMB:
        return curve.AddDesignation.contains(registerWithBits) ? CurveExtras::Bits : CurveExtras::None;
    default:
        return CurveExtras::None;
    }
}

QString TimeChartKind::tableFormat(const TCurveSettings &curve, int YData) const
{
    constexpr int ofInputs = 4;
    const TimeCurve type = TimeCurve(curve.CurveType);
    // Also keeps an index outside the choices away from the lookup below.
    if (type == TimeCurve::GLOBFLAG || size_t(YData) >= timeYChoices().size())
        return "0";
    // Relies on the inputs standing next to each other in TimeCurve, from AV to AZ.
    const bool isInput = type >= TimeCurve::AV && type <= TimeCurve::AZ;
    return "0." + QString(isInput ? ofInputs : timeYChoices()[size_t(YData)].decimals, u'0');
}

std::unique_ptr<ChartReader> TimeChartKind::makeReader() const
{
    return std::make_unique<TimeReader>(UseTimeStamp);
}

SettingsKeys TimeChartKind::settingsKeys() const
{
    return timeSettingsKeys();
}

void TimeChartKind::writeCurves(SectionWriter &writer, const TChartSettings &settings,
                                const TDataFileRec &file, SaveMode mode) const
{
    writeTimeCurves(writer, settings, file, mode);
}

bool TimeChartKind::readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const
{
    return readTimeCurveLine(line, file, mode);
}

} // namespace datamgmt
