#pragma once

#include <QStringList>

#include <chrono>

// The tester program under full load, while everything around it fails in turn. See README.md.
namespace soak {

struct Plan {
    int channels = 32;
    std::chrono::seconds length{60};
    quint32 seed = 1;

    // Long enough for every kind of work to come to its end several times
    bool isLong() const { return length >= std::chrono::minutes(5); }
};

struct Outcome {
    qint64 pointsHandedOut = 0, pointsInFiles = 0;
    qint64 pointsDiedWithProgram = 0;
    int testsStarted = 0, stopsAsked = 0;

    // A line for each case
    QStringList lostPoints, doubledPoints, pointsOutOfOrder;
    QStringList lostStops, damagedFiles;
    QStringList runsOnLowDisk;
    QStringList crashes;
    QStringList neverCameAbout; // procedures, mishaps and the like

    double longestPollGapMs = 0; // that neither a mishap nor the machine's other programs explain
    double processorPercent = 0; // of one core
    // Since the program has been through every mishap once; infinite if it ended, or hardly ran after that
    double memoryMB = 0, memoryGrowthPercent = 0;
    int openFiles = 0;
    double openFilesGrowth = 0;
};

// Needs the private network and an empty home. Tells what it does on the standard error.
Outcome run(const Plan &plan);

} // namespace soak
