#pragma once

#include "datamgmt/core/content/chartkind.h"

namespace datamgmt {

// The curves of a data file that is added to a time chart: those of the file before it are shown again.
void makeTimeCurves(TDataFileRec &file, formats::TReadDataFile &reader, const formats::THeaderData &header,
                    const TDataFileRec *before, const TChartSettings &settings, AutoColors &colors);

} // namespace datamgmt
