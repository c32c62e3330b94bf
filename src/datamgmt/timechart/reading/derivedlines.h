#pragma once

#include "datamgmt/timechart/reading/curveline.h"

namespace datamgmt {

// The potential of the electrode that isn't measured.
ValuesOf referenceValues(const LineOptions &options, const datastore::RecordStore &store);

// Of a curve that no single record tells; null for any other.
std::unique_ptr<CurveLine> makeDerivedLine(const LineOptions &options, const RecordOptions &records,
                                           const datastore::RecordStore &store);

} // namespace datamgmt
