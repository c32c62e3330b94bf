#pragma once

#include "utilities/problemreport/core/problem.h"

#include <functional>

namespace problemreport {

// Called on the thread that makes the report.
struct ReportWatch {
    std::function<void(const QString &status)> showStatus;
    std::function<void(double done)> showProgress; // of the file that is being added, from 0 to 1
    std::function<bool()> isCancelled;
};

// Packs the problem, its data files and the system's configuration into one archive below the system folder.
// Its path, or nothing when it was cancelled. Only a whole archive is ever left there.
Result<std::optional<QString>> createReport(const TesterSystem &system, const Problem &problem,
                                            const ReportWatch &watch);

// What to do with the archive. Without a support address in System.ini, or far from the maker, it goes to the
// local representative.
QString sendingAdvice(const TesterSystem &system, const QString &contact, const QString &archive);

} // namespace problemreport
