#pragma once

#include "calibration/core/results/verifydata.h"

// One file for each tester and day of certification: a header, and every verified point.
namespace calibration {

// The day that the certificate names; invalid when none was set.
QDate certificationDate(const ReportSettings &report);
// A certificate can't be older than what it certifies.
Result<void> checkCertificationDate(const Tester &tester, const ReportSettings &report,
                                    const VerifyData &data);

// "SERIAL_TYPE_20260907.txt" in the system's folder.
Result<QString> consolidatedLogPath(const Tester &tester, const ReportSettings &report);
Result<QStringList> consolidatedHeader(const Tester &tester, const Settings &settings);

// Nothing is saved unless all of it can be made.
Result<void> UpdateConsolidatedLog(const Tester &tester, const Settings &settings, const VerifyData &all);
// For a file that exists; its points stay.
Result<void> rewriteConsolidatedHeader(const Tester &tester, const Settings &settings);

} // namespace calibration
