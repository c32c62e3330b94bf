#pragma once

#include "viewer/core/columns/catalogue.h"
#include "viewer/core/files/folderlist.h"
#include "viewer/core/search/filter.h"
#include "viewer/core/settings/systemsettings.h"

namespace viewer {

enum FolderKind { ActiveDirectory, OtherDirectories };

// What DataScope2.ini keeps between runs.
struct Settings {
    Catalogue OptionalDataSettings = firstStartCatalogue();
    bool SaveOptions = true;
    bool CurrSigned = false;
    std::array<quint8, 2> FolderSortBy = {ByChannel, ByFileName}; // by FolderKind
    TFilters Filters;
};

// What is missing or unreadable has its default.
Settings GetIni(const TSystemSettings &system);
// Writes the columns, the sorting and the filter, each only if it is another than in `known`, which was last
// read or written: another window may have saved its own since.
Result<void> SetIni(const TSystemSettings &system, const Settings &settings, const Settings &known);

} // namespace viewer
