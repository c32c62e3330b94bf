#pragma once

#include <QStringList>

#include <chrono>

// The tester under full load with all the programs around it, while everything fails in turn. See README.md.
namespace soak {

struct Plan {
    int channels = 32;
    std::chrono::seconds length{60};
    quint32 seed = 1;

    // Long enough for every kind of work to come to its end several times
    bool isLong() const { return length >= std::chrono::minutes(5); }
};

// Of one program, since the tester has been through every mishap once
struct Growth {
    QString program;
    double processorPercent = 0; // of one core
    double memoryMB = 0;
    double memory = 0; // %
    double openFiles = 0;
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
    int alarmsArrived = 0;
    QStringList lostAlarms; // by mail or at the broker
    QStringList wrongTemperatures;
    QStringList outdatedViewers;
    QStringList neverCameAbout; // procedures, mishaps and the like

    double longestPollGapMs = 0; // that neither a mishap nor the machine's other programs explain
    std::vector<Growth> growth;
};

// Needs the private network and an empty home. Tells what it does on the standard error.
Outcome run(const Plan &plan);

} // namespace soak
