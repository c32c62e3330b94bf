/*
 * Declares how a chart of recorded data is set up, titled, read, tabulated and saved, as overrides
 * of the general ChartKind interface. Apart from one constant flag the class adds no data of its
 * own: content, settings and files come in as arguments with each call, and all overrides are
 * const.
 */
#pragma once

#include "datamgmt/core/content/chartkind.h"

namespace datamgmt {

// Recorded data against time, or against capacity, energy, voltage or the programmed cycle.
class TimeChartKind : public ChartKind
{
public:
    // With `UseTimeStamp` X is always the time of the data points.
    explicit TimeChartKind(bool UseTimeStamp = false);

    TChartSettings newSettings() const override;
    QString quantityTitle(const ChartContent &content, int axis) const override;
    QString titleSuffix(const TChartSettings &settings, int axis) const override;
    bool isNearest(const TChartSettings &settings, const ShownRanges &shown, const Plot &plot) const override;
    void makeCurves(TDataFileRec &file, formats::TReadDataFile &reader, const formats::THeaderData &header,
                    const TDataFileRec *before, const TChartSettings &settings,
                    AutoColors &colors) const override;
    // `YData` is an index into the Y choices; one outside of them fits no curve.
    bool fits(const TCurveSettings &curve, int YData) const override;
    QString listText(const TDataFileRec &file, size_t curve) const override;
    CurveExtras extrasOf(const TCurveSettings &curve) const override;
    ChartTable tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                       ShownRange X) const override; // timetable.cpp
    QString tableFormat(const TCurveSettings &curve, int YData) const override;
    std::unique_ptr<ChartReader> makeReader() const override;
    SettingsKeys settingsKeys() const override;
    void writeCurves(SectionWriter &writer, const TChartSettings &settings, const TDataFileRec &file,
                     SaveMode mode) const override;
    bool readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const override;

private:
    // Set once by the constructor and handed to the reader in makeReader(). Being const, it also
    // rules out assigning one kind to another.
    const bool UseTimeStamp;
};

} // namespace datamgmt
