#pragma once

#include "datamgmt/timechart/reading/curveline.h"
#include "datastore/storefiller.h"

#include <set>

namespace datamgmt {

// The fast samples before some records, which are too many to keep.
struct ScopeTraces {
    std::vector<Series> lines;
    std::set<quint32> records; // theirs: the lines lead to the points of these
};

// In a part of the X axis. It gives up what it has when `goOn` says so.
ScopeTraces readScopeTraces(const datastore::StoreFiller &filler, const StepLog &steps,
                            const RecordOptions &records,
                            const std::vector<std::pair<LineOptions, CurveScale>> &curves, ShownRange part,
                            const std::function<bool()> &goOn);

// Breaks the curves of a file before the points to which such a line leads.
void makeRoomFor(const ScopeTraces &traces, std::vector<Series> &curves);

} // namespace datamgmt
