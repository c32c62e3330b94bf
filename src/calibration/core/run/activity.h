#pragma once

#include "calibration/core/results/verifydata.h"

#include <QTime>

#include <deque>
#include <set>

// What a run shows while it goes on: the rows of the running summary and of the readings.
namespace calibration {

enum class Phase { VerifyBefore, Calibrate, VerifyAfter };

inline Phase phaseOf(VerifyType type)
{
    return type == VerifyType::PreCal ? Phase::VerifyBefore : Phase::VerifyAfter;
}

struct SummaryRow {
    Target target;
    Phase phase = Phase::Calibrate;
    QTime started;
    bool isDone = false;
    std::optional<bool> passed; // of a verification, or of a calibration that failed
    struct Point {
        QString tolerance, error, percentError;
    };
    std::array<Point, 3> points{}; // the high point first
};

struct ReadingRow {
    Target target;
    double command = 0, meter = 0, tester = 0;
};

struct Activity {
    std::deque<SummaryRow> summary; // a row stays where it is until the next run
    std::vector<ReadingRow> readings;
    int TotalActions = 0, ActionsComplete = 0;
    QDateTime started;

    // A repeat writes over the row of the attempt before.
    SummaryRow &begin(const Target &target, Phase phase);
    // By the last look at each of their targets.
    std::set<int> failedChannels() const;
};

// For the operator, once a run is complete: the time that it took, and the channels that failed.
QString outcomeText(const Activity &activity, const Tester &tester);

// The 15 and the 6 cells of a row.
// A window names the channel by another number than a file.
QStringList cellsOf(const SummaryRow &row, int channelNumber);
QStringList cellsOf(const ReadingRow &row, int channelNumber);
QStringList summaryTitles();

} // namespace calibration
