/*
 * Measures what recording costs the engine with 1,000 channels: data points, flushing and closing
 * their files, system events and stored positions. The fixture gives each channel an active data
 * file before anything is recorded. The tests record whole seconds of points, and a first, untimed
 * second leaves the files open, so that later ones show the steady state.
 */
#include "benchmarks/figures.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/recording/datafiles.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "testing/bench/bench.h"

#include <fstream>

using namespace engine::base;

namespace {

constexpr int channels = 1000;
constexpr int pointsPerSecond = 10;
constexpr double microseconds = 1e6;

// Of this thread so far.
qint64 writeCalls()
{
    std::ifstream counters("/proc/thread-self/io");
    qint64 value = 0;
    for (std::string name; counters >> name >> value;) {
        if (name == "syscw:")
            return value;
    }
    throw std::runtime_error("The kernel doesn't count write calls.");
}

struct Recording : testing::Test {
    Recording()
    {
        tester.initialize();
        LoadPosXX();
        for (int channel = 0; channel < channels; ++channel) {
            const QString path = ActiveDataFilePath("Cell." + FormatChannelNumber(channel));
            // These 680 bytes stand in front of the records and return in the size check of
            // DataPoints.
            test::must(platform::appendToFile(path, QByteArray(680, '\0')));
        }
    }

    void recordOneSecond()
    {
        // Goes round the channels, so successive points go to different files and each channel
        // gets ten.
        for (int point = 0; point < channels * pointsPerSecond; ++point)
            WriteStatusDataRecord(point % channels, tester.status[point % channels], platform::now(),
                                  {1, can});
    }

    test::Bench tester{engine::linkedApi(), {.channels = channels}};
    const QByteArray can = QByteArray(100, 'c');
};

TEST_F(Recording, DataPoints)
{
    constexpr double points = channels * pointsPerSecond;
    recordOneSecond();
    bench::report("data point with a chunk, 1,000 held files",
                  bench::secondsOf([&] { recordOneSecond(); }) / points * microseconds, 10, "us");

    // The order matters: writeCalls opens a stream, which may allocate, so it is called before the
    // first allocation count and again only after the second.
    const qint64 calls = writeCalls();
    const qint64 allocations = bench::allocations();
    recordOneSecond();
    const qint64 allocated = bench::allocations() - allocations;
    bench::report("write calls a data point", double(writeCalls() - calls) / points, 1, "");
    bench::report("allocations in 10,000 data points", double(allocated), 0, "");
    // Each point takes two records of 264 bytes. The 70 points are seven seconds: one to warm up,
    // one to count and five timed, so this depends on how often secondsOf runs its work by
    // default.
    EXPECT_EQ(test::must(platform::fileSize(findActiveDataFile(channels - 1))), 680 + 70 * 2 * 264);
}

TEST_F(Recording, FlushAndClose)
{
    recordOneSecond();
    // Timed once only, as a second run would find the files already flushed.
    bench::report("ManageDataFiles flushing 1,000 files", bench::secondsOf(ManageDataFiles, 1) * 1000, 500,
                  "ms");
    bench::report("a second of data points during those syncs",
                  bench::secondsOf([&] { recordOneSecond(); }, 1) * 1000, 500, "ms");
    // Passes a time 101 s ahead instead of waiting for the files to become idle.
    const qint64 later = platform::counter() + 101 * platform::counterFrequency;
    bench::report("ManageDataFiles closing 1,000 files",
                  bench::secondsOf([&] { manageDataFilesAt(later); }, 1) * 1000, 500, "ms");
}

TEST_F(Recording, SystemEvents)
{
    const auto reportOne = [] { ReportSysEvent({.SysEventType = 1, .SysEventID = 31, .Brd = 2}); };
    bench::report("ReportSysEvent", bench::secondsOf(reportOne, 2001) * microseconds, 200, "us");
}

TEST_F(Recording, Positions)
{
    const auto storeOne = [&] {
        // Changes the position before each store, so that there is always something new to write.
        ++tester.positions[500].ID;
        StorePosXX(500);
    };
    const auto storeAll = [&] {
        for (auto &position : tester.positions)
            ++position.ID;
        StorePosXX(-1);
    };
    bench::report("StorePosXX, one channel", bench::secondsOf(storeOne, 2001) * microseconds, 200, "us");
    bench::report("StorePosXX, 1,000 channels", bench::secondsOf(storeAll) * 1000, 25, "ms");
}

} // namespace
