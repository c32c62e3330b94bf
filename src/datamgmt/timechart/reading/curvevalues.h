#pragma once

#include "datamgmt/timechart/reading/curveline.h"

namespace datamgmt {

// What the store must hold beside its records for this curve.
std::optional<datastore::SeriesKey> storedSeriesOf(TimeCurve curve, int Number);

// Of the curves that have a value at every record.
ValuesOf valuesOf(TimeCurve curve, int Number, const datastore::RecordStore &store);

} // namespace datamgmt
