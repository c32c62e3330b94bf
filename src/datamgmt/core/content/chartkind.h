#pragma once

#include "datamgmt/core/content/charttable.h"
#include "datamgmt/core/files/settingskeys.h"
#include "formats/datafile/readdatafile.h"
#include "platform/result.h"

#include <set>

namespace datamgmt {

// Hands out the colours of new curves in turn.
class AutoColors
{
public:
    TColor next();

private:
    size_t m_next = 0;
};

// While a load runs. Both are called on its threads, on several at once.
struct LoadProgress {
    std::function<bool(int percent)> goOn = [](int) { return true; }; // false: cancelled, return at once
    std::function<void(PlotPtr)> show = [](const PlotPtr &) {};       // what there is so far
};

struct LoadOutcome {
    PlotPtr plot;
    struct Problem {
        int file; // TDataFileRec::id
        QString sentence;
    };
    std::vector<Problem> problems; // files that couldn't be read; the window keeps their former curves
    std::vector<Problem> damages;  // of files that were read all the same; each is told once
    // By file: how many parts its curves have by now. New ones look like their curve.
    std::map<int, size_t> partCounts;
    std::set<int> withNewInputs; // files that have more inputs than curves for them
};

// Reads the data files of one window, on a thread of its own. It keeps what it has read, and does no more
// than it must for the next call: nothing for another axis, only the new records of a file that has grown.
// The outcome equals that of a reader that starts afresh.
class ChartReader
{
public:
    virtual ~ChartReader() = default;
    virtual LoadOutcome load(const ChartContent &content, const ShownRanges &shown,
                             LoadProgress progress) = 0;
};

// What a curve has beside its look, edited in a form of its own.
enum class CurveExtras { None, DifferentialCapacity, DifferentialVoltage, Reference, Bits };

// Which of the dialogs' controls there are.
enum class PlotType { Time, Cycle, Impedance };

// "Specific Capacity/Ah/g", by the basis that the settings name.
QString specificTitle(const TChartSettings &settings, const QString &quantity);
const char *basisUnit(const TChartSettings &settings); // of specific values: "cm2"

// What the legend says of a file behind the name of each curve.
QString legendLabel(const TDataFileRec &file, const formats::THeaderData &header,
                    const TChartSettings &settings);

// What one kind of chart brings to what all kinds do alike: its quantities, its curves, how a file fills
// them, and its own keys in a chart file. It has no state, and no window.
class ChartKind
{
public:
    virtual ~ChartKind() = default;

    PlotType type;
    QString sectionName; // "Time Chart": in chart files, and the window's caption
    // Chart files keep the index, so these only grow at their end.
    QStringList YDataNames, XDataNames;
    QList<double> XScales; // of the quantities on X, where it isn't 1

    QString autoRefreshCaption = "Auto Refresh"; // the item in "&File"

    // What the mouse does differently.
    QString undoZoomCaption = "Undo Zoom"; // the item with Esc in "&File"; empty: there is none
    int highlightWidth = 3;                // of a curve while the pointer is on its legend entry
    bool rightClickColors = false;         // a right click on a curve chooses its colour
    bool clickTellsRecord = false;         // a click on a point also names its record

    virtual TChartSettings newSettings() const = 0;

    // The title of an axis that the user gave none, and what stands behind any title.
    virtual QString quantityTitle(const ChartContent &content, int axis) const;
    virtual QString titleSuffix(const TChartSettings &, int /*axis*/) const { return {}; }
    // Whether only whole numbers stand on X.
    virtual bool countsOnX(const TChartSettings &) const { return false; }
    // Whether the axes are so near that only a few more zooms make sense.
    virtual bool isNearest(const TChartSettings &, const ShownRanges &, const Plot &) const { return false; }

    // The file's curves, with the settings that a new file gets: those of the file before it, if there is
    // one.
    virtual void makeCurves(TDataFileRec &file, formats::TReadDataFile &reader,
                            const formats::THeaderData &header, const TDataFileRec *before,
                            const TChartSettings &settings, AutoColors &colors) const = 0;
    // Whether an axis of this quantity can show the curve.
    virtual bool fits(const TCurveSettings &curve, int YData) const = 0;
    // In the data file settings. Some kinds keep more curves than the file can have.
    virtual QString listText(const TDataFileRec &file, size_t curve) const = 0;
    virtual size_t listedCurves(const TDataFileRec &file) const { return file.curves.size(); }
    virtual CurveExtras extrasOf(const TCurveSettings &) const { return CurveExtras::None; }

    // The numbers behind the curves of a file; `X` is the range that the chart shows.
    virtual ChartTable tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                               ShownRange X) const;
    // How its values are written in a table: "0.0000".
    virtual QString tableFormat(const TCurveSettings &, int /*YData*/) const { return "0.0000"; }

    virtual std::unique_ptr<ChartReader> makeReader() const = 0;

    // Its keys in a chart file, behind the window's place.
    virtual SettingsKeys settingsKeys() const = 0;
    // The lines of a file behind its name. readCurveLine is false for a value that can't be read, which
    // leaves the default.
    virtual void writeCurves(SectionWriter &writer, const TChartSettings &settings, const TDataFileRec &file,
                             SaveMode mode) const = 0;
    virtual bool readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const = 0;

protected:
    void setQuantities(const auto &YChoices, const auto &XChoices)
    {
        for (const auto &choice : YChoices)
            YDataNames << choice.title;
        for (const auto &choice : XChoices) {
            XDataNames << choice.title;
            XScales << choice.XScale;
        }
    }
};

} // namespace datamgmt
