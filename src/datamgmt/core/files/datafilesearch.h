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
// `path`, or where the same test lies in the Archive. A namesake elsewhere may be another test.
QString currentPath(const QString &path);

} // namespace datamgmt
