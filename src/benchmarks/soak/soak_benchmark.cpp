#include "benchmarks/figures.h"
#include "testing/soak/diary.h"
#include "testing/soak/soak.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

namespace {

int setting(const char *name, int usual)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

void reportNone(const char *name, const QStringList &cases)
{
    constexpr int mostTold = 20;
    for (const QString &each : cases.mid(0, mostTold))
        soak::tell(name + (": " + each));
    bench::report(name, double(cases.size()), 0, "");
}

TEST(Soak, TwentyMinutesOfMishaps)
{
    const soak::Plan plan{
        .channels = setting("TREVIK_SOAK_CHANNELS", 512),
        .length = std::chrono::seconds(setting("TREVIK_SOAK_SECONDS", 20 * 60)),
        .seed = quint32(setting("TREVIK_SOAK_SEED", QRandomGenerator::global()->bounded(1'000'000)))};
    const soak::Outcome outcome = soak::run(plan);

    std::printf(
        "figure: seed %u: %d tests, %d stops, %lld data points handed out, %lld in the files, %lld died with "
        "the program; %.0f MB, %d open files\n",
        plan.seed, outcome.testsStarted, outcome.stopsAsked, outcome.pointsHandedOut, outcome.pointsInFiles,
        outcome.pointsDiedWithProgram, outcome.memoryMB, outcome.openFiles);
    reportNone("data points lost", outcome.lostPoints);
    reportNone("data points doubled", outcome.doubledPoints);
    reportNone("data points out of order", outcome.pointsOutOfOrder);
    reportNone("stops that never reached their board", outcome.lostStops);
    reportNone("damaged files", outcome.damagedFiles);
    reportNone("crashes", outcome.crashes);
    reportNone("tests that a nearly full disk didn't stop", outcome.runsOnLowDisk);
    reportNone("what never came about", outcome.neverCameAbout);
    bench::report("longest poll gap without a mishap", outcome.longestPollGapMs, 100, "ms");
    bench::report("the program's share", outcome.processorPercent, 50, "% of a core");
    bench::report("growth of its memory", outcome.memoryGrowthPercent, 3, "%");
    bench::report("growth of its open files", outcome.openFilesGrowth, 8, "");
}

} // namespace
