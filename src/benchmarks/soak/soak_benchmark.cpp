/*
 * Runs one soak with random mishaps and turns its outcome into figures. The plan comes from
 * environment variables or their usual values; the run itself happens entirely in soak::run, and
 * what follows only reports. Most figures have the goal 0 and list their cases, while the poll
 * gap, processor share and growth have limits of their own.
 */
#include "benchmarks/figures.h"
#include "testing/soak/diary.h"
#include "testing/soak/soak.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

namespace {

// A variable that is set but holds no number gives 0 and not `usual`, as
// qEnvironmentVariableIntValue does on a failed conversion.
int setting(const char *name, int usual)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

void reportNone(const char *name, const QStringList &cases)
{
    // Only the listing is cut short. With 35 cases, 20 are told and the figure is still 35.
    constexpr int mostTold = 20;
    for (const QString &each : cases.mid(0, mostTold))
        soak::tell(name + (": " + each));
    bench::report(name, double(cases.size()), 0, "");
}

TEST(Soak, TwentyMinutesOfMishaps)
{
    // Without a given seed each run draws one below 1,000,000. It is printed below, so that the
    // same plan can be asked for again.
    const soak::Plan plan{
        .channels = setting("TREVIK_SOAK_CHANNELS", 512),
        .length = std::chrono::seconds(setting("TREVIK_SOAK_SECONDS", 20 * 60)),
        .seed = quint32(setting("TREVIK_SOAK_SEED", QRandomGenerator::global()->bounded(1'000'000)))};
    const soak::Outcome outcome = soak::run(plan);

    std::printf(
        "figure: seed %u: %d tests, %d stops, %lld data points handed out, %lld in the files, %lld died with "
        "the program; %d alarms by mail and at the broker\n",
        plan.seed, outcome.testsStarted, outcome.stopsAsked, outcome.pointsHandedOut, outcome.pointsInFiles,
        outcome.pointsDiedWithProgram, outcome.alarmsArrived);
    reportNone("data points lost", outcome.lostPoints);
    reportNone("data points doubled", outcome.doubledPoints);
    reportNone("data points out of order", outcome.pointsOutOfOrder);
    reportNone("stops that never reached their board", outcome.lostStops);
    reportNone("damaged files", outcome.damagedFiles);
    reportNone("crashes", outcome.crashes);
    reportNone("alarms lost", outcome.lostAlarms);
    reportNone("wrong temperatures in the chambers", outcome.wrongTemperatures);
    reportNone("viewers that don't show what is newest", outcome.outdatedViewers);
    reportNone("tests that a nearly full disk didn't stop", outcome.runsOnLowDisk);
    reportNone("what never came about", outcome.neverCameAbout);
    constexpr int channelsPerBoard = 8, slowestBoardMs = 6; // with a second reply
    // The goal grows with the channels: 512 / 8 boards * 6 ms = 384 ms for a pass, and with the
    // 100 ms added the limit is 484 ms.
    const int slowestPassMs = plan.channels / channelsPerBoard * slowestBoardMs;
    bench::report("longest poll gap without a mishap", outcome.longestPollGapMs, 100 + slowestPassMs, "ms");
    // The first entry of `growth` is taken for the tester, so the list must not be empty and its
    // order matters.
    bench::report("the tester's share", outcome.growth.front().processorPercent, 50, "% of a core");
    for (const soak::Growth &growth : outcome.growth) {
        // `what` may hold %1, which becomes the program's name. The converted text lives until
        // bench::report returns.
        const auto report = [&](const char *what, double measured, double goal, const char *unit) {
            bench::report(qPrintable(QString(what).arg(growth.program)), measured, goal, unit);
        };
        report("growth of the memory of %1", growth.memory, 3, "%");
        report("growth of the open files of %1", growth.openFiles, 8, "");
    }
}

} // namespace
