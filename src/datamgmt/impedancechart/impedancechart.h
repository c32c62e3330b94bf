#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/cycles/catalogue/impedancecurves.h"

namespace datamgmt {

inline ImpedanceCurve impedanceCurveOf(const TCurveSettings &curve)
{
    return ImpedanceCurve(curve.CurveType);
}

// Impedance spectra, as a Nyquist plot unless the user chooses other axes. A file has six curves. A curve's
// colour is that of the first spectrum; its parts have those of the others.
class ImpedanceChartKind : public ChartKind
{
public:
    ImpedanceChartKind();

    TChartSettings newSettings() const override;
    void makeCurves(TDataFileRec &file, formats::TReadDataFile &reader, const formats::THeaderData &header,
                    const TDataFileRec *before, const TChartSettings &settings,
                    AutoColors &colors) const override;
    bool fits(const TCurveSettings &curve, int YData) const override;
    QString listText(const TDataFileRec &file, size_t curve) const override;
    std::unique_ptr<ChartReader> makeReader() const override;
    // impedancetable.cpp
    ChartTable tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                       ShownRange X) const override;

    // sections.cpp
    SettingsKeys settingsKeys() const override;
    void writeCurves(SectionWriter &writer, const TChartSettings &settings, const TDataFileRec &file,
                     SaveMode mode) const override;
    bool readCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode) const override;
};

} // namespace datamgmt
