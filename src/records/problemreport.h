#pragma once

// What the engine and the program TvkProblemReport agree on.
namespace records {

// The program holds this InstanceLock while it runs.
inline constexpr char problemReportLockName[] = "Report Problem";
// At this broadcast it brings its window to the front.
inline constexpr char raiseProblemReportMessage[] = "TrevikRaiseProblemReport";

} // namespace records
