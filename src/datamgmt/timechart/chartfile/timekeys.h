#pragma once

#include "datamgmt/core/files/settingskeys.h"

// The time chart's own keys in a chart file.
namespace datamgmt {

SettingsKeys timeSettingsKeys();

// The lines of a data file behind its name.
void writeTimeCurves(SectionWriter &writer, const TChartSettings &settings, const TDataFileRec &file,
                     SaveMode mode);
bool readTimeCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode); // false: a bad value

} // namespace datamgmt
