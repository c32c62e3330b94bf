/*
 * Fills an archive folder with 100,000 empty files, keeps a one-step test running on a simulated
 * board and opens the archive window meanwhile. One pass yields both figures: the time until the
 * grid holds a row for each file, and the longest gap between two polls of the board during that
 * time.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/library/linkedengine.h"
#include "platform/files/paths.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QFile>
#include <QTableView>

namespace {

TEST(Archive, IsListedAndSortedWhileTheBoardsArePolled)
{
    constexpr int files = 100'000;
    test::Tester tester(engine::linkedApi());
    const QString folder = platform::nativePath(
        platform::folderOf(test::putFile(test::Tester::sysPath + "\\Archive\\First.001", {})));
    // First.001 counts as the first file, so this loop starts at 1. The extensions run from 001 to
    // 512 and start again: index 511 gives 512, index 512 gives 001.
    for (int index = 1; index < files; ++index)
        ASSERT_TRUE(QFile(folder + QString::asprintf("/Cell %d.%03d", index, index % 512 + 1))
                        .open(QFile::WriteOnly));
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.settings.MaxPingRate = 100; // a poll on every tick
    tester.switchOn();
    tester.start({test::charge("1").end("StepTime", " = ", "1:0:0", "002"), test::endStep()}, {0});
    ASSERT_TRUE(tester.reaches(0, records::ChannelState::Active));

    double seconds = 0;
    const auto list = [&] {
        tester.engine->DelArchive();
        const auto &grid = test::child<QTableView>(*test::openWindow("TDelArchiveForm"), "Grid");
        EXPECT_TRUE(test::eventually([&] { return grid.model()->rowCount() == files; }));
    };
    // The listing is timed inside the work whose poll gaps are watched, so `seconds` is set by the
    // time this returns.
    const double gap = bench::longestPollGapMs(board, [&] { seconds = bench::secondsOf(list, 1); });
    bench::report("100,000 archived files listed and sorted", seconds, 1, "s");
    bench::report("longest pause in the polling meanwhile", gap, 50, "ms");
}

} // namespace
