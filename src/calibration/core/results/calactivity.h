#pragma once

#include "calibration/core/constants/constants.h"

// The files of the folder "Cal Activity": what went wrong in a run, and what each run has shown.
namespace calibration {

// One line for constants beyond the limits.
Result<void> logBadCalibration(const Tester &tester, const Target &target, const SlopeOffset &constants);
// For a point so far off that the channel is probably not connected.
Result<void> LogVerifyProblem(const Tester &tester, const Target &target, const QString &error);

// Before a run: carries the bad calibrations over into their backup, and forgets the problems.
Result<void> beginCalActivity(const Tester &tester);
// For the operator after a run; empty when there is nothing to tell.
QString badCalsNotSaved(const Tester &tester);
QString verifyProblemChannels(const Tester &tester);

// The running summary, with its titles, behind what the day's file holds.
Result<void> saveActivity(const Tester &tester, const QList<QStringList> &rows);
bool RecentCalActivity(const Tester &tester); // within a day

} // namespace calibration
