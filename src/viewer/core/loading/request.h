#pragma once

#include "viewer/core/checks/tolerance.h"
#include "viewer/core/columns/gridcolumns.h"
#include "viewer/core/search/filter.h"
#include "viewer/core/store.h"

namespace viewer {

// All that a grid depends on, beside the content of the file.
struct LoadRequest {
    QString FileName;
    ColumnChoice columns;
    TFilters Filters;
    std::optional<RecordRange> scopeTraces;
    bool ShowLostRec = false;
    ToleranceChoice tolerances;
};

} // namespace viewer
