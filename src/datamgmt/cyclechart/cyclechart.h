#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/cycles/catalogue/cyclecurves.h"

namespace datamgmt {

inline CycleCurve cycleCurveOf(const TCurveSettings &curve)
{
    return CycleCurve(curve.CurveType);
}

// Values of each charge and discharge against the cycle number, or against another of them. The curves of a
// file are those of cycleCurves(), its auxiliary inputs, and its user variables.
class CycleChartKind : public ChartKind
{
public:
    CycleChartKind();

    TChartSettings newSettings() const override { return {}; }
    QString quantityTitle(const ChartContent &content, int axis) const override;
    bool countsOnX(const TChartSettings &settings) const override;
    void makeCurves(TDataFileRec &file, formats::TReadDataFile &reader, const formats::THeaderData &header,
                    const TDataFileRec *before, const TChartSettings &settings,
                    AutoColors &colors) const override;
    bool fits(const TCurveSettings &curve, int YData) const override;
    QString listText(const TDataFileRec &file, size_t curve) const override;
    size_t listedCurves(const TDataFileRec &file) const override;
    std::unique_ptr<ChartReader> makeReader() const override;
    // cycletable.cpp
    ChartTable tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                       ShownRange X) const override;

    // sections.cpp
    SettingsKeys settingsKeys() const override;
    void writeCurves(SectionWriter &writer, const TChartSettings &settings, const TDataFileRec &file,
                     SaveMode mode) const override;
    bool readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const override;
};

} // namespace datamgmt
