#pragma once

#include "datamgmt/core/settings/generalsettings.h"

#include <optional>

namespace datamgmt {

struct FoundDataFile {
    QString path;
    bool hasMoved = false;    // to another sub-folder, of which the user is told
    bool isElsewhere = false; // neither where it was saved nor in that tester's archive
};

// Where the data file of a chart is now: a chart file may be older than its place, or come from elsewhere.
std::optional<FoundDataFile> findDataFile(const QString &path, const TGeneralSettings &settings);
// The same, or `path` itself where there is none or it may be another test of that name.
QString currentPath(const QString &path, const TGeneralSettings &settings);

} // namespace datamgmt
