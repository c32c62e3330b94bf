#pragma once

#include "datamgmt/core/content/plot.h"

namespace datamgmt {

// The part of the X axis whose points a chart needs: without an end where the axis finds its own, else some
// visible widths beyond what it shows. So a chart that was zoomed or has fixed limits takes its other axes
// from that part.
ShownRange neededPart(const TAxisSettings &X, const ShownRanges &shown, double widthsBeyond = 1);

// Drops the points beyond it, but keeps both ends of each line that crosses it.
void keepPart(ShownRange part, Values &x, Values &y, RecordNumbers &records);
// The same for many points at once. Series with a common X still have one.
void keepPart(ShownRange part, std::vector<Series> &series);

} // namespace datamgmt
