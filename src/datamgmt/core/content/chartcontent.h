#pragma once

#include "platform/time/moment.h"
#include "printing/canvas/style.h"

#include <array>
#include <optional>
#include <vector>

// All that a user arranges in a chart, as plain values: what the dialogs edit and the chart files keep.
// The names in a chart file and those of the fields are the same.
namespace datamgmt {

using printing::TColor;
using printing::TFont;
using printing::TPenStyle;

// A curve of this colour has not been given one yet.
inline constexpr TColor noColor = printing::clWhite;
inline const TFont DefaultChartFont{.Name = "Arial", .Size = 10};

enum YAxis : quint8 { LeftAxis, RightAxis, AddLeftAxis, AddRightAxis, YAxisCount };
inline constexpr int XAxis = YAxisCount; // where any of the five axes is named by its number

enum class PointerStyle : quint8 {
    Rectangle,
    Circle,
    Triangle,
    DownTriangle,
    Cross,
    DiagCross,
    Star,
    Diamond,
    SmallDot,
};

struct TGridStyle {
    bool GridON = false;
    TColor GridColor = printing::clGray;
    TPenStyle GridPenStyle = printing::psDot;
    int GridWidth = 1; // 1 to 10

    bool operator==(const TGridStyle &) const = default;
};

struct TFormat {
    QString Numeric = "#,##0.###";
    QString DateTime;

    bool operator==(const TFormat &) const = default;
};

struct TAxisSettings {
    quint8 Data = 0; // the quantity, an index into the kind's YDataNames or XDataNames
    double Min = 0, Max = 0;
    bool MinAuto = true, MaxAuto = true;
    TFont Font = DefaultChartFont; // of its title
    TGridStyle GridStyle;
    TFormat Format;
    int AxisPos = 12; // 0 to 20
    bool LogAxis = false;
    double Increment = 0;
    bool AutIncr = true;
    int MinorTicks = 3;
    double VLevel = 0; // V; a capacity axis then shows the capacity at which each cycle falls below it
    bool VLevelAct = false;
    QString AltCaption; // the user's own title; empty: that of the quantity

    bool operator==(const TAxisSettings &) const = default;
};

struct TChartSettings {
    QString Title, Foot;
    TFont TitleFont = DefaultChartFont, FootFont = DefaultChartFont;
    std::array<TAxisSettings, YAxisCount> Y{
        {{.GridStyle = {.GridON = true}, .AxisPos = 4}, {.AxisPos = 4}, {}, {}}};
    TAxisSettings X{.GridStyle = {.GridON = true}};
    TFont AxisFont = DefaultChartFont; // of the labels at all axes
    TAxisSettings &axis(int number) { return number == XAxis ? X : Y.at(number); }
    const TAxisSettings &axis(int number) const { return number == XAxis ? X : Y.at(number); }

    // What X is and which cycles are drawn. A kind of chart uses some of them.
    double XScale = 1;
    quint16 XCapMode = 1; // 1 "Continuous" to 6 "Individual Chg"
    QString XCapRangeStr = "All", XRangeStr = "All", XAddRangeStr = "All";
    bool XStepTime = false, XUseDataPtTime = false;
    bool Accumulated = false, UsePCycle = false;
    bool NegDis = false;
    bool AllowScopeTrace = true; // zoomed in far enough, the fast samples show too
    bool PlotSpecific = false, PlotSpecificMass = false, PlotSpecificArea = false, PlotSpecificVolume = false;

    bool LegendON = true;
    quint8 LegendAlign = 0; // right, bottom, left, top
    int LegendPos = 10;
    bool LegendUseCusPos = false;
    int LegendCusTopPos = 0, LegendCusLeftPos = 0; // pixels in the chart, wherever it stands
    int MaxRows = 10;
    TFont LegendFont = DefaultChartFont;
    bool ProcNameInLegend = false, ProcDescInLegend = false;

    // Where the user dragged the axes, in per cent: the margins of the chart, the additional axes of the plot
    // (negative: outside it). Else they follow from AxisPos, and the chart notes here where they came to
    // stand.
    bool AxisUseCusPos = false;
    int LeftAxisCusPos = 0, RightAxisCusPos = 0, BottomAxisCusPos = 0;
    double AddLeftAxisCusPos = 0, AddRightAxisCusPos = 0;

    bool operator==(const TChartSettings &) const = default;
};

// A curve that is drawn as several lines has one of these for each: the cell, anode and cathode of a
// derivative, the bits of a battery register, the levels of a pulse, the spectra of a test.
struct TCurvePart {
    bool Plotted = true;
    QString Legend;
    TColor CurveColor = noColor;

    bool operator==(const TCurvePart &) const = default;
};

struct TCurveSettings {
    int CurveType = 0; // the kind of chart numbers its own
    int Number = 0;    // of the auxiliary input, register, field, variable or flag, from 1
    bool Plotted = false;
    bool DataMarksON = false;
    bool PlotNeg = false;
    quint8 Yaxis = LeftAxis;
    QString Legend;
    QString AddDesignation; // how a register, field, variable or flag is listed
    TColor CurveColor = noColor;
    TPenStyle Style = printing::psSolid;
    enum PointerStyle PointerStyle = PointerStyle::Rectangle;
    int Width = 1; // 1 to 25
    std::vector<TCurvePart> parts;

    // Only of curves that are derived with a reference electrode.
    quint8 AuxMType = 1;
    quint16 AuxNum = 1;
    float MinStep = 5; // mV or mAh between two points of a derivative

    bool operator==(const TCurveSettings &) const = default;
};

struct TMultiLevelSettings {
    quint8 Option = 1; // connect all points, split automatically, split by ManStr
    QString ManStr;
    bool LastDPonly = false;

    bool operator==(const TMultiLevelSettings &) const = default;
};

struct TDataFileRec {
    int id = 0; // never given to another file of the window
    QString DataFileName;
    platform::DateTime StartDateTime = 0;     // tells it from another test of the same name; 0: not known
    std::vector<TCurveSettings> curves;       // in the order in which the user sees them listed
    std::vector<TCurveSettings> absentCurves; // that a chart file kept, but this data file has nothing for
    float Spec_Cap = 0, Area = 0, Volume = 0; // g, cm2, cm3
    float E0Mass = 0, E0Area = 0, E0Volume = 0;
    float C_RateC = 0;
    int NumOfAux = 0, NumOfSMB = 0, NumOfCAN = 0; // also of those that a restart has added
    std::optional<int> savedSMB;                  // the battery fields when its chart was saved
    int NumOfVar = 0;                             // user variables that it can carry
    bool hasScopeTraces = false;                  // or may have some

    TMultiLevelSettings MultiLevelData;
    quint8 PulseHiLoPlot = 0; // high and low, high only, low only
    float TimeOffset = 0;     // s
    int FadeRateInitCyc = 1;
    int DCResStep = 1;

    // Not found when its chart was opened: it shows nothing, and is saved with the lines that were read.
    bool isMissing = false;
    QStringList linesAsRead;
};

struct TAnnotation {
    QString Text;
    quint8 Axis = LeftAxis;
    double XPos = 0, YPos = 0; // in values of the axes
    TFont Font = DefaultChartFont;

    bool operator==(const TAnnotation &) const = default;
};

struct TLine {
    quint8 Axis = LeftAxis;
    double XPosStart = 0, YPosStart = 0, XPosEnd = 0, YPosEnd = 0;
    bool Arrow = false; // its head is at the start

    bool operator==(const TLine &) const = default;
};

struct ChartContent {
    TChartSettings settings;
    std::vector<TDataFileRec> files; // in the order of the legend
    std::vector<TAnnotation> annotations;
    std::vector<TLine> lines;

    const TDataFileRec *file(int id) const
    {
        const auto found = std::ranges::find(files, id, &TDataFileRec::id);
        return found == files.end() ? nullptr : &*found;
    }
};

} // namespace datamgmt
