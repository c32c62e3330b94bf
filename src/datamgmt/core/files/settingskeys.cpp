/*
 * Builds the tables that tie the keys of a chart file to the fields of the settings, of a curve
 * and of a data file. Small helpers yield one group each, and the functions at the end join them
 * into the pieces that a kind of chart strings together. The order of the add calls is the order
 * in which KeyTable::write puts the lines, while reading finds a key by its name. The accessors
 * are generic lambdas that return references, so that one serves both the const record when
 * writing and the mutable one when reading.
 */
#include "datamgmt/core/files/settingskeys.h"

namespace datamgmt {
namespace {

// The field of an axis, as the field of the chart's settings that the table needs.
template<typename Axis, typename Field>
auto of(Axis axis, Field TAxisSettings::*field)
{
    // Captures by value, because the table keeps the lambda after this call has ended. The return
    // type `auto &` is needed too: plain auto would yield a copy, which readValue couldn't fill.
    return [ axis, field ](auto &settings) -> auto &
    {
        return axis(settings).*field;
    };
}

template<typename Axis>
void addLimits(SettingsKeys &keys, const QString &name, Axis axis)
{
    keys.add(name + "Min", of(axis, &TAxisSettings::Min));
    keys.add(name + "MinAuto", of(axis, &TAxisSettings::MinAuto));
    keys.add(name + "Max", of(axis, &TAxisSettings::Max));
    keys.add(name + "MaxAuto", of(axis, &TAxisSettings::MaxAuto));
    // For the axis "Y1" this makes Y1FontName, Y1FontColor, Y1FontSize and Y1FontStyle.
    keys.addFont(name + "Font", of(axis, &TAxisSettings::Font));
    keys.add(
        name + "GridON", [axis](auto &s) -> auto & { return axis(s).GridStyle.GridON; });
    keys.add(
        name + "GridColor", [axis](auto &s) -> auto & { return axis(s).GridStyle.GridColor; });
    keys.add(
        name + "GridWidth", [axis](auto &s) -> auto & { return axis(s).GridStyle.GridWidth; });
    keys.add(
        name + "GridStyle", [axis](auto &s) -> auto & { return axis(s).GridStyle.GridPenStyle; });
}

// Separate from addLimits, so a caller can put other X keys between the two groups. YAxisKeys
// calls them back to back.
template<typename Axis>
void addFormat(SettingsKeys &keys, const QString &name, Axis axis)
{
    keys.add(
        name + "FormatNumeric", [axis](auto &s) -> auto & { return axis(s).Format.Numeric; });
    keys.add(
        name + "FormatDateTime", [axis](auto &s) -> auto & { return axis(s).Format.DateTime; });
    keys.add(name + "AxisPos", of(axis, &TAxisSettings::AxisPos));
    keys.add(name + "LogAxis", of(axis, &TAxisSettings::LogAxis));
    keys.add(name + "Increment", of(axis, &TAxisSettings::Increment));
    keys.add(name + "AutIncr", of(axis, &TAxisSettings::AutIncr));
    keys.add(name + "MinorTicks", of(axis, &TAxisSettings::MinorTicks));
}

// Has the same shape as the accessors of the Y axes, so addLimits and addFormat serve both.
constexpr auto X = [](auto &settings) -> auto &
{
    return settings.X;
};

KeyTable<TCurveSettings> makeCurveKeys(SaveMode mode, bool withSign)
{
    KeyTable<TCurveSettings> keys;
    keys.add(
        "Plotted", [](auto &c) -> auto & { return c.Plotted; });
    keys.add(
        "DataMarksON", [](auto &c) -> auto & { return c.DataMarksON; });
    if (withSign)
        keys.add(
            "PlotNegative", [](auto &c) -> auto & { return c.PlotNeg; });
    keys.add(
        "YAxis", [](auto &c) -> auto & { return c.Yaxis; });
    // A key left out of a table is Unknown to KeyTable::read, not Bad, so a caller can tell a
    // "Legend" line in a template from a damaged value.
    if (mode == SaveMode::Chart)
        keys.add(
            "Legend", [](auto &c) -> auto & { return c.Legend; });
    keys.add(
        "CurveColor", [](auto &c) -> auto & { return c.CurveColor; });
    keys.add(
        "CurveStyle", [](auto &c) -> auto & { return c.Style; });
    keys.add(
        "PointerStyle", [](auto &c) -> auto & { return c.PointerStyle; });
    keys.add(
        "Width", [](auto &c) -> auto & { return c.Width; });
    return keys;
}

SettingsKeys titleKeys()
{
    SettingsKeys keys;
    keys.add(
        "Title", [](auto &s) -> auto & { return s.Title; });
    keys.addFont(
        "TitleFont", [](auto &s) -> auto & { return s.TitleFont; });
    keys.add(
        "Foot", [](auto &s) -> auto & { return s.Foot; });
    keys.addFont(
        "FootFont", [](auto &s) -> auto & { return s.FootFont; });
    return keys;
}

SettingsKeys YAxisKeys(bool withVLevel)
{
    SettingsKeys keys;
    for (int number = 0; number < YAxisCount; ++number) {
        // Keys count from 1, the array from 0: Y1Data belongs to settings.Y[0].
        const QString name = QString("Y%1").arg(number + 1);
        // `number` must be captured by value, as the entries outlive the loop.
        const auto axis = [number](auto &s) -> auto &
        {
            return s.Y[number];
        };
        keys.add(name + "Data", of(axis, &TAxisSettings::Data));
        addLimits(keys, name, axis);
        addFormat(keys, name, axis);
        if (withVLevel) {
            keys.add(name + "VLevel", of(axis, &TAxisSettings::VLevel));
            keys.add(name + "VLevelAct", of(axis, &TAxisSettings::VLevelAct));
        }
        keys.add(name + "AltCaption", of(axis, &TAxisSettings::AltCaption));
    }
    return keys;
}

SettingsKeys specificKeys()
{
    SettingsKeys keys;
    keys.add(
        "PlotSpecific", [](auto &s) -> auto & { return s.PlotSpecific; });
    keys.add(
        "PlotSpecificMass", [](auto &s) -> auto & { return s.PlotSpecificMass; });
    keys.add(
        "PlotSpecificArea", [](auto &s) -> auto & { return s.PlotSpecificArea; });
    keys.add(
        "PlotSpecificVolume", [](auto &s) -> auto & { return s.PlotSpecificVolume; });
    return keys;
}

SettingsKeys legendKeys()
{
    SettingsKeys keys;
    keys.add(
        "LegendON", [](auto &s) -> auto & { return s.LegendON; });
    keys.add(
        "LegendAlign", [](auto &s) -> auto & { return s.LegendAlign; });
    keys.add(
        "LegendPos", [](auto &s) -> auto & { return s.LegendPos; });
    keys.add(
        "LegendUseCusPos", [](auto &s) -> auto & { return s.LegendUseCusPos; });
    keys.add(
        "LegendCusTopPos", [](auto &s) -> auto & { return s.LegendCusTopPos; });
    keys.add(
        "LegendCusLeftPos", [](auto &s) -> auto & { return s.LegendCusLeftPos; });
    // The last argument replaces the ending of the first key only. The others are still
    // LegendFontColor, LegendFontSize and LegendFontStyle.
    keys.addFont(
        "LegendFont", [](auto &s) -> auto & { return s.LegendFont; }, "");
    keys.add(
        "MaxRows", [](auto &s) -> auto & { return s.MaxRows; });
    keys.add(
        "ProcNameInLegend", [](auto &s) -> auto & { return s.ProcNameInLegend; });
    keys.add(
        "ProcDescInLegend", [](auto &s) -> auto & { return s.ProcDescInLegend; });
    return keys;
}

SettingsKeys axisPlaceKeys()
{
    SettingsKeys keys;
    // The switch must stand before the positions in the file. KeyTable::read asks it for each
    // position, and while it is still false, passes over the value and returns Read.
    keys.add(
        "AxisUseCusPos", [](auto &s) -> auto & { return s.AxisUseCusPos; });
    // Gives the five positions their condition, so write leaves them out while the switch is off.
    const auto add = [&](const QString &key, auto field) {
        keys.addWhile([](const TChartSettings &settings) { return settings.AxisUseCusPos; }, key, field);
    };
    add(
        "LeftAxisCusPos", [](auto &s) -> auto & { return s.LeftAxisCusPos; });
    add(
        "RightAxisCusPos", [](auto &s) -> auto & { return s.RightAxisCusPos; });
    add(
        "AddLeftAxisCusPos", [](auto &s) -> auto & { return s.AddLeftAxisCusPos; });
    add(
        "AddRightAxisCusPos", [](auto &s) -> auto & { return s.AddRightAxisCusPos; });
    add(
        "BottomAxisCusPos", [](auto &s) -> auto & { return s.BottomAxisCusPos; });
    return keys;
}

} // namespace

SettingsKeys firstKeys(bool withVLevel)
{
    SettingsKeys keys = titleKeys();
    keys.append(YAxisKeys(withVLevel));
    // Just the quantity of the X axis. Its limits and format have functions of their own, to be
    // called afterwards if the file is to keep its order.
    keys.add(
        "XData", [](auto &s) -> auto & { return s.X.Data; });
    return keys;
}

void addXLimitKeys(SettingsKeys &keys)
{
    addLimits(keys, "X", X);
}

void addXFormatKeys(SettingsKeys &keys)
{
    addFormat(keys, "X", X);
}

SettingsKeys lastKeys(bool withSpecific)
{
    SettingsKeys keys;
    keys.addFont(
        "AxisFont", [](auto &s) -> auto & { return s.AxisFont; });
    keys.add(
        "NegDis", [](auto &s) -> auto & { return s.NegDis; });
    if (withSpecific)
        keys.append(specificKeys());
    keys.append(legendKeys());
    keys.append(axisPlaceKeys());
    return keys;
}

const KeyTable<TCurveSettings> &curveKeys(SaveMode mode, bool withSign)
{
    using enum SaveMode;
    // The tables are built on the first call and live until the program ends, so a caller may keep
    // the reference.
    static const KeyTable<TCurveSettings> ofChart[] = {makeCurveKeys(Chart, false),
                                                       makeCurveKeys(Chart, true)},
                                          ofTemplate[] = {makeCurveKeys(Template, false),
                                                          makeCurveKeys(Template, true)};
    // `withSign` serves as the index: false is 0, the table without PlotNegative, and true is 1.
    // The initialisers must keep that order.
    return (mode == Template ? ofTemplate : ofChart)[withSign];
}

KeyTable<TDataFileRec> massKeys(SaveMode mode)
{
    KeyTable<TDataFileRec> keys;
    // An empty table writes nothing and answers Unknown to each key.
    if (mode == SaveMode::Template)
        return keys;
    keys.add(
        "Spec_Cap", [](auto &f) -> auto & { return f.Spec_Cap; });
    keys.add(
        "Area", [](auto &f) -> auto & { return f.Area; });
    keys.add(
        "Volume", [](auto &f) -> auto & { return f.Volume; });
    return keys;
}

bool isInTemplate(const QString &key)
{
    // Must name the same keys as massKeys.
    static const QStringList masses{"Spec_Cap", "Area", "Volume"};
    // Only the end of the key counts, so EX2Legend needs its exception. Ask this for lines of a
    // data file only: ProcNameInLegend of the settings ends the same way and would be refused.
    return !masses.contains(key) && (!key.endsWith(u"Legend") || key == u"EX2Legend");
}

} // namespace datamgmt
