/*
 * Measures two costs around starting tests: cutting a large data file behind a record, and
 * starting 511 channels while one already runs. The first is compared with a plain read of the
 * same file, so the goal doesn't depend on the speed of the disk. The second drives the engine's
 * start, poll, state and file steps by hand, in a loop, and watches how long the running board
 * waits for its poll.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/api/start.h"
#include "engine/library/linkedengine.h"
#include "engine/start/files/continuation.h"
#include "engine/start/files/datafile.h"
#include "engine/start/request/request.h"
#include "platform/files/files.h"
#include "platform/time/datetime.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "testing/bench/bench.h"
#include "testing/bench/procedure.h"

using namespace engine;
using records::ChannelState;
using test::must;

namespace {

// Records are written and read in blocks of this many, so both the making of the file and the
// yardstick work in large pieces.
constexpr qint64 recordsPerBlock = 4096;

// One section with records numbered from 0.
platform::File largeDataFile(const QString &path, qint64 size)
{
    auto file = must(platform::File::open(path, platform::File::Mode::Create));
    // dataPtr counts from 1: the first record lies at offset sizeof header, and the field holds
    // one more.
    const records::HeaderType header{.dataPtr = sizeof header + 1, .datalen = start::recordSize};
    must(file.writeAt(0, platform::bytesOf(header)));
    std::vector block(recordsPerBlock, records::dtType{platform::now()});
    const QByteArrayView bytes(std::as_bytes(std::span(block)));
    qint32 number = 0;
    // Only whole blocks are written, so the file may end up to one block short of `size`. The
    // block is reused, and just the record numbers change from one write to the next.
    for (qint64 offset = sizeof header; offset + bytes.size() <= size; offset += bytes.size()) {
        for (records::dtType &record : block)
            record.chInfo.Rec_Number = number++;
        must(file.writeAt(offset, bytes));
    }
    return file;
}

TEST(Start, CutsADataFileAtTheSpeedOfReadingIt)
{
    test::Bench tester(linkedApi());
    const QString path = tester.sysPath + "\\Active\\Large.001";
    const platform::File file = largeDataFile(path, 2'000'000'000);
    std::vector<char> buffer(recordsPerBlock * start::recordSize);
    const double reading = bench::secondsOf(
        [&] {
            // A short read at the end still moves the offset by a whole buffer. That puts it past
            // the end, where the next read gets nothing and the loop stops.
            for (qint64 offset = 0; must(file.readAt(offset, buffer)) > 0;)
                offset += std::ssize(buffer);
        },
        3);
    // Timed once, because after the first cut the file is small and a second run would measure
    // nothing.
    const double cutting = bench::secondsOf([&] { must(start::TruncateDataFileAtRecord(path, 5)); }, 1);

    // Record 5 itself stays, and numbering begins at 0, so six records are left.
    EXPECT_EQ(must(file.size()), qint64(sizeof(records::HeaderType)) + 6 * start::recordSize);
    bench::report("Cutting a 2 GB data file behind record 5", cutting / reading, 3, "times reading it");
}

TEST(Start, KeepsARunningBoardPolledWhileAllOtherChannelsAreLoaded)
{
    constexpr int channels = 512;
    test::Bench tester(linkedApi(), {.channels = channels});
    tester.settings.MaxPingRate = 100;
    for (std::size_t board = 0; board < tester.boards.size(); ++board)
        tester.addBoard();
    InitLAN(tester.adapter, tester.sysPath.toLatin1());
    tester.initialize();
    LoadPosXX();
    test::putProcedure(
        tester.rootPath + "\\Procedur\\Long.000", "",
        {test::rest().end("StepTime", " = ", "9:0:0").report("StepTime", "0:0:1"), test::endStep()});

    // Selects those of the first `count` channels that are still available, then turns the
    // engine's loop until no start is pending. Channels that already run keep their state, so the
    // call with 512 after the call with 1 starts the other 511.
    const auto startUpTo = [&](int count, const QString &name) {
        for (records::VBPositionData &position : std::span(tester.positions).first(count)) {
            if (position.Stat == ChannelState::Available)
                position.Stat = ChannelState::Selected;
        }
        start::StartTestOnChannels({.PName = "Long.000", .TName = name});
        // Polling is part of each turn, so time that the other steps take shows up as a gap
        // between polls.
        while (tester.startPending) {
            NewSentStartMsg();
            MainPollTester(0);
            UpdateStat();
            ManageDataFiles();
        }
    };
    // Gives the first board a running test before the measurement, whose gap is taken on that same
    // board.
    startUpTo(1, "First");
    double seconds = 0;
    const double gap = bench::longestPollGapMs(*tester.simulatedBoards.front(), [&] {
        seconds = bench::secondsOf([&] { startUpTo(channels, "Rest"); }, 1);
    });

    EXPECT_EQ(platform::findFiles(tester.sysPath + "\\Active", "*").size(), channels);
    bench::report("Longest wait of a running board in a start of 512 channels", gap, 50, "ms");
    // The first channel was started outside the timed part, hence the division by 511.
    bench::report("Time for each channel of that start", seconds * 1000 / (channels - 1), 150, "ms");
}

} // namespace
