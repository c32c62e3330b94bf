/*
 * Gives one file's part of a cycle chart, from a reader that is kept between calls.
 */
#pragma once

#include "datamgmt/cycles/cyclevalues.h"
#include "datamgmt/cycles/files/eachfilereader.h"

namespace datamgmt {

class PlottedCycles : public PlottedFile
{
public:
    explicit PlottedCycles(const QString &FileName) : m_reader(FileName) {}

    const QString &name() const override { return m_reader.name(); }
    Result<bool> readOn(const TDataFileRec &file, const GoOn &goOn) override;
    // Covers what readOn() has read so far.
    FilePlot plot(const TDataFileRec &file, const TChartSettings &settings, ShownRange part) const override;

private:
    FileCyclesReader m_reader;
};

} // namespace datamgmt
