#pragma once

#include "datamgmt/timechart/reading/curveline.h"

namespace datamgmt {

// Which steps are the levels of one pulse.
enum LevelOption { ConnectAllPoints, splitByProcedure, splitByList };

// A curve of a test with pulses. Its points lie on one line for the first level and one for the second; or,
// where each step is a level, on a line for each.
std::unique_ptr<CurveLine> makePulseLine(const LineOptions &options, const RecordOptions &records,
                                         ValuesOf valuesOf);

} // namespace datamgmt
