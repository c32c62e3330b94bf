#pragma once

#include "datamgmt/cycles/files/eachfilereader.h"
#include "datamgmt/cycles/files/filespectra.h"

namespace datamgmt {

class PlottedSpectra : public PlottedFile
{
public:
    explicit PlottedSpectra(const QString &FileName) : m_reader(FileName) {}

    const QString &name() const override { return m_reader.name(); }
    Result<bool> readOn(const TDataFileRec &, const GoOn &goOn) override { return m_reader.readOn(goOn); }
    // All curves have the same points. Where the colour changes they go on in another series; two points
    // without a record join them.
    FilePlot plot(const TDataFileRec &file, const TChartSettings &settings, ShownRange part) const override;

private:
    FileSpectraReader m_reader;
};

} // namespace datamgmt
