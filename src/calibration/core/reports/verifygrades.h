#pragma once

#include "calibration/core/results/criteria.h"

// The verifications as the tab "Verification Settings" shows and saves them.
namespace calibration {

struct VerifyDisplay {
    bool isVoltage = false;
    VerifyType type = VerifyType::PreCal;
};
QString reportNameOf(const VerifyDisplay &display); // "As Found - Current"

struct GradedRecord {
    Target target;
    std::shared_ptr<const VerifyParam> record;
    bool passes = false;
    int shownChannel = 0; // as people count them
};
// By channel, range and direction. What was left so is true of the constants in force only.
std::vector<GradedRecord> gradeVerifications(const Tester &tester, const VerificationPoints &points,
                                             const AdvancedVerify &advanced, const VerifyData &data,
                                             const VerifyDisplay &display);

enum class VerifyGrid { All, Passing, Failed };
bool belongsTo(VerifyGrid grid, const GradedRecord &graded);
QStringList titlesOf(const VerifyDisplay &display, VerifyGrid grid);
QString cellOf(const VerifyDisplay &display, VerifyGrid grid, const GradedRecord &graded, int column);
QString placeholderOf(VerifyGrid grid); // of a grid without a row

// Titles, then two rows for each channel.
std::vector<QStringList> summaryOf(const VerifyDisplay &display, const Tester &tester,
                                   const std::vector<GradedRecord> &graded);
// The file that holds the last summary shown.
Result<void> saveSummaryLog(const Tester &tester, const VerifyDisplay &display,
                            const std::vector<QStringList> &summary);

// "Calibration Reports": one file for each grid and the summary, and the slopes and offsets.
Result<void> saveVerifyReports(const Tester &tester, const VerifyDisplay &display,
                               const std::vector<GradedRecord> &graded);

// Takes over as left what was found so good that it needn't be calibrated. Says how many records.
int copySkippedRecords(const Tester &tester, const AdvancedVerify &advanced, VerifyData &data);

} // namespace calibration
