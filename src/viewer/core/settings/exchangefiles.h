#pragma once

#include "viewer/core/columns/catalogue.h"
#include "viewer/core/search/filter.h"

// The files in which users pass on their columns (*.Options) and their filters (*.Filter).
namespace viewer {

Result<void> exportOptions(const QString &path, const Catalogue &catalogue, const Entries &displayed);
// The displayed entries, whose looks and marks go into the catalogue. A section that names no entry is
// skipped.
Result<Entries> importOptions(const QString &path, Catalogue &catalogue);

// Conditions, joins and grouping.
Result<void> exportFilter(const QString &path, const TFilters &filters);
Result<TFilters> importFilter(const QString &path);

} // namespace viewer
