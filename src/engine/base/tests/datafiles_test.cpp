/*
 * Tests the writing of data files: where they lie, how points and their extensions are laid out,
 * and what becomes of points that cannot be written at once. A point goes to the channel's file or
 * is held in memory, and held points follow with the next write or the next round of managing.
 * Files are moved, replaced or kept from growing under the engine's hands to bring this about, and
 * events count the outages and the lost points. Most tests read the file back as a list of record
 * numbers.
 */
#include "engine/base/recording/datafiles.h"

#include "engine/base/neighbours/link.h"
#include "engine/base/stores/disksync.h"
#include "engine/base/tests/storefixture.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "testing/fulldisk.h"

#include <QFile>

using namespace engine::base;
using test::Image;
using test::must;
using testing::ElementsAre;

namespace {

// Header and start record together take 680 bytes, which is where the first point of a new file
// lies.
constexpr int headerSize = 416;
constexpr int recordSize = 264;
// Stands in the lists of record numbers for a record that carries a part of an extension.
constexpr int chunk = -1;

// A header at `offset` and its start record.
Image section(int offset = 0)
{
    // The header tells where its start record lies, counted from 1: at offset 0 that is 417.
    return Image(headerSize + recordSize).set(32, offset + headerSize + 1);
}

// Channels 0 and 1 are running. The default file ends in .001 and so belongs to channel 0; files
// for channel 1 end in .002.
struct DataFiles : test::StoreFixture {
    DataFiles()
    {
        bench.initialize();
        bench.positions[0].Stat = bench.positions[1].Stat = records::ChannelState::Active;
        put(file, section());
    }

    // From here on the position names its file, so that the engine can tell this file from another
    // with the same ending. Tests that leave this out have the file found by its ending alone.
    void beginTest()
    {
        bench.positions[0].HdrPtr = 1;
        platform::setField(bench.positions[0].DataFileName, platform::fileNameOf(file));
    }

    // The result is the length that the file had before the write, even when the last point is
    // replaced, and 0 if there is no file to write to. The mode 0xE1 has bits set that the engine
    // must put right.
    static qint64 write(int number, int extensionSize = 0, bool replaceLast = false, int channel = 0)
    {
        return WriteStatusDataRecord(channel, {.RF1 = 0xE1, .Rec_Number = number}, 45000.5,
                                     {1, QByteArray(extensionSize, 'x')}, replaceLast);
    }

    // The record numbers behind the start record.
    static std::vector<int> numbers(const QString &name = file, int from = headerSize + recordSize)
    {
        const QByteArray bytes = content(name);
        // A file that ends within a record fails here.
        EXPECT_EQ((bytes.size() - from) % recordSize, 0);
        std::vector<int> found;
        // Bit 0x40 of the mode byte marks a chunk; any other record has its number at byte 230.
        for (int at = from; at < bytes.size(); at += recordSize)
            found.push_back(bytes[at + 9] & 0x40 ? chunk : platform::valueAt<qint32>(bytes, at + 230));
        return found;
    }

    static inline const QString file = "Active\\Cell.001";
};

TEST_F(DataFiles, NamesAndFoldersFollowTheSystemType)
{
    // Endings count from 1, so channel 130 ends in 131, and its folder is 130 / 128 = 1. With the
    // offset of 1000, channel 4 becomes 1005, written with six digits.
    const struct {
        int type, offset, channel;
        const char *path;
    } cases[] = {{0, 0, 4, "active\\A.005"},          {0, 0, 1200, "active\\A.1201"},
                 {1, 0, 130, "active\\B001\\A.0131"}, {2, 0, 130, "active\\B001\\A.131"},
                 {3, 0, 127, "active\\B000\\A.0128"}, {4, 1000, 4, "active\\A.001005"}};
    for (const auto &c : cases) {
        bench.settings.SystemType = qint16(c.type);
        bench.settings.ChannelNumberOffset = c.offset;
        put(c.path, "");
        EXPECT_EQ(findActiveDataFile(c.channel), path(c.path));
        EXPECT_EQ(ActiveDataFilePath(platform::fileNameOf(c.path)), path(c.path));
    }
}

TEST_F(DataFiles, SpreadsAnExtensionOverChunks)
{
    // A chunk has 264 - 16 = 248 bytes for the extension, so 248 bytes fill one and 249 need a
    // second.
    EXPECT_EQ(write(1), 680);
    EXPECT_EQ(write(2, 248), 680 + 264);
    EXPECT_EQ(write(3, 249), 680 + 3 * 264);

    EXPECT_THAT(numbers(), ElementsAre(1, 2, chunk, 3, chunk, chunk));
    // Of the given 0xE1, bit 0x40 is taken away, as this is no chunk, and 0x80 stays only if an
    // extension follows: 0x21 without and 0xA1 with one.
    EXPECT_EQ(stored<quint8>(file, 680 + 9), 0x21);
    EXPECT_EQ(stored<quint8>(file, 680 + 264 + 9), 0xA1);
    Image last(recordSize);
    // The second chunk has the time, the chunk bit, the extension's type 1, its whole length of
    // 249 and its own number 1, counted from 0. One byte of data is left for it.
    last.set(0, 45000.5).set(9, '\x40').set<quint16>(10, 1).set<quint16>(12, 249).set<quint16>(14, 1);
    EXPECT_EQ(content(file).right(recordSize), QByteArray(last.text(16, "x")));
}

TEST_F(DataFiles, KeepsAWholeBatchBehindTheChunksOfItsFirstPoint)
{
    std::array<records::dtType, 3> batch{};
    for (int i = 0; i < 3; ++i)
        batch[i].chInfo = {.RF1 = 0xC1, .Rec_Number = i + 1};

    // The extension belongs to the first point, so its chunk comes before points 2 and 3. An
    // extension of type 0 is not written at all.
    WriteDataRecord(0, batch, {1, "CAN"});
    WriteDataRecord(0, batch, {0, "without a type"});

    EXPECT_THAT(numbers(), ElementsAre(1, chunk, 2, 3, 1, 2, 3));
    // The second point has no extension, so both upper bits of its 0xC1 are cleared.
    EXPECT_EQ(stored<quint8>(file, 680 + 2 * 264 + 9), 0x01);
}

TEST_F(DataFiles, ReplacesTheLastPointWithItsChunksButNeverAStartRecord)
{
    // Only the start record is there, so the point is added although it asks to replace.
    write(1, 0, true);
    write(2, 600);
    // Point 2 took a record and three chunks for its 600 bytes. All four go, and point 3 with its
    // one chunk takes their place.
    EXPECT_EQ(write(3, 1, true), 680 + 5 * 264);
    EXPECT_THAT(numbers(), ElementsAre(1, 3, chunk));
    EXPECT_EQ(write(4, 300, true), 680 + 3 * 264);
    EXPECT_THAT(numbers(), ElementsAre(1, 4, chunk, chunk));

    FlushCloseDataFile(0, closeDataFile);
    const int resumed = 680 + 4 * 264;
    // A second section follows in the same file, as after a resumed test; the first header points
    // to it, counted from 1. Its start record is now the last record and must not be replaced by
    // point 5, while point 6 does replace point 5.
    put(file, Image(0).text(0, content(file)).set(46, resumed + 1) + section(resumed));
    write(5, 0, true);
    write(6, 0, true);
    EXPECT_THAT(numbers(file, resumed + 680), ElementsAre(6));
}

TEST_F(DataFiles, FlushesEvery20SecondsAndClosesAfter100)
{
    // Moves the time on from the last write without waiting, and tells whether the file was
    // flushed at that moment.
    const auto manageAfter = [](int seconds) {
        const qint64 now = dataFileSlot(0).LastWriteStamp + seconds * platform::counterFrequency;
        manageDataFilesAt(now);
        return dataFileSlot(0).LastFlushStamp == now;
    };
    write(1);
    EXPECT_TRUE(manageAfter(0));
    // The sync runs in the background, so its end has to be waited for.
    EXPECT_TRUE(test::eventually([] { return takeFinishedSyncs().size() == 1; }));
    EXPECT_FALSE(manageAfter(30)) << "nothing was written";
    write(2);
    EXPECT_FALSE(manageAfter(1));
    EXPECT_TRUE(manageAfter(21));
    manageAfter(99);
    EXPECT_TRUE(dataFileSlot(0).Handle);
    manageAfter(101);
    EXPECT_FALSE(dataFileSlot(0).Handle);

    write(3);
    // Neither an unknown action nor channel 16, which does not exist, may close the file. Channel
    // -1 stands for all channels.
    FlushCloseDataFile(-1, 3);
    FlushCloseDataFile(16, closeDataFile);
    EXPECT_TRUE(dataFileSlot(0).Handle);
    FlushCloseDataFile(-1, closeDataFile);
    EXPECT_FALSE(dataFileSlot(0).Handle);
    EXPECT_THAT(numbers(), ElementsAre(1, 2, 3));
}

TEST_F(DataFiles, OtherSystemTypesHoldNoFile)
{
    bench.settings.SystemType = 2;
    put("Active\\B000\\Cell.001", section());
    write(1);
    write(2);
    EXPECT_FALSE(dataFileSlot(0).Handle);
    EXPECT_THAT(numbers("Active\\B000\\Cell.001"), ElementsAre(1, 2));
}

TEST_F(DataFiles, AFullDiskLosesNothingAndIsReportedOncePerOutage)
{
    write(1);
    for (int outage = 1; outage <= 2; ++outage) {
        const QByteArray before = content(file);
        {
            // There is room for one record of 264 bytes but not for a point with its chunk. What
            // was written of it has to go again, so the file is the same as before.
            const test::FullDisk full(before.size() + 300);
            write(10 * outage, 10);
            write(99);
            // This replaces point 99, which is still held in memory. Points 10 and 20 stay, since
            // they are no longer the last.
            write(10 * outage + 1, 300, true);
            EXPECT_FALSE(writeHeldPoints(0));
        }
        EXPECT_EQ(content(file), before);
        // Each outage gives one event at its start and one at its end, however many points wait.
        EXPECT_EQ(bench.countEvents(0, 103), outage);
        write(10 * outage + 2);
        EXPECT_EQ(bench.countEvents(0, 105), outage);
        EXPECT_TRUE(test::eventually([&] { return bench.user.seen().size() == outage; }));
    }
    EXPECT_THAT(numbers(), ElementsAre(1, 10, chunk, 11, chunk, chunk, 12, 20, chunk, 21, chunk, chunk, 22));
}

TEST_F(DataFiles, PointsWaitForADiskThatIsOutOfReach)
{
    write(1);
    // With the whole folder away, the engine cannot tell whether the file still exists, so the
    // points must wait.
    must(platform::moveFile(path("Active"), path("Away")));
    write(2);
    ManageDataFiles();
    write(3);
    must(platform::moveFile(path("Away"), path("Active")));
    ManageDataFiles();
    EXPECT_THAT(numbers(), ElementsAre(1, 2, 3));
    EXPECT_EQ(bench.countEvents(1, 20), 1);

    // The file of a test with few points is closed between them.
    beginTest();
    // No file is open now, but the position still names one, so point 4 has to wait for it too.
    FlushCloseDataFile(0, closeDataFile);
    must(platform::moveFile(path("Active"), path("Away")));
    write(4);
    must(platform::moveFile(path("Away"), path("Active")));
    ManageDataFiles();
    EXPECT_THAT(numbers(), ElementsAre(1, 2, 3, 4));
}

TEST_F(DataFiles, PointsWaitForTheFileOfATestThatSomebodyHasDraggedAway)
{
    beginTest();
    write(1);
    must(platform::moveFile(path(file), path("Away.001")));
    // The copy has the ending of the channel but not the name of the test's file. No point may go
    // there.
    put("Active\\A copy.001", section());
    write(2);
    ManageDataFiles();
    write(3);
    must(platform::moveFile(path("Away.001"), path(file)));
    ManageDataFiles();
    EXPECT_THAT(numbers(), ElementsAre(1, 2, 3));
    EXPECT_EQ(bench.countEvents(1, 21), 1);
    EXPECT_EQ(bench.events().back().p1, 0) << "lost points";

    // After the reset no test claims the file, so a point without a file is not held.
    bench.positions[0].Stat = records::ChannelState::Reset;
    must(platform::moveFile(path(file), path("Archive\\Cell.001")));
    must(platform::removeFile(path("Active\\A copy.001")));
    EXPECT_EQ(write(4), 0);
    EXPECT_FALSE(hasActiveDataFile(0));
}

TEST_F(DataFiles, PointsOfARegimesFormerLineWaitForItsOwnFileUntilTheReset)
{
    for (const bool isReset : {false, true}) {
        beginTest();
        must(platform::moveFile(path(file), path(isReset ? "Reset.001" : "Away.001")));
        write(1);
        // While the flag is set, the held point waits for its own file, and in neither round may
        // the outage end yet.
        bench.positions[0].PendingFlags = records::lineIsDueFlag;
        must(writeHeldPoints(0));
        EXPECT_EQ(bench.countEvents(0, 105), int(isReset)) << "the end of the outage";
        bench.positions[0].PendingFlags = 0;
        if (isReset)
            bench.positions[0].Stat = records::ChannelState::Reset;
        else
            put(file, section()); // the regime goes back to that line
        ManageDataFiles();
        EXPECT_EQ(bench.countEvents(0, 105), isReset + 1);
        // The point is lost both times: a new file under the old name is not the one that it was
        // meant for, and after a reset its test is over.
        EXPECT_EQ(bench.events().back().p1, 1) << "lost points";
    }
    EXPECT_THAT(numbers("Reset.001"), ElementsAre());
}

TEST_F(DataFiles, TheFileOfATestGetsItsNameBack)
{
    for (const int systemType : {0, 4}) { // the latter holds none open
        bench.settings.SystemType = quint16(systemType);
        put(file, section());
        beginTest();
        write(1);
        // The file stays in the folder with its ending, so the engine finds it and gives it back
        // the name that the position holds.
        must(platform::moveFile(path(file), path("Active\\Cell 7.001")));
        write(2);
        write(3);
        EXPECT_THAT(numbers(), ElementsAre(1, 2, 3)) << systemType;
        EXPECT_TRUE(platform::isMissing(path("Active\\Cell 7.001")));
        FlushCloseDataFile(0, closeDataFile);
    }
}

TEST_F(DataFiles, HeldPointsNeedNoFurtherPointAndNeverReachAnotherTest)
{
    put("Active\\Old.002", section());
    {
        // Not even one record fits, so the points of both channels are held, and closing the files
        // must not drop them.
        const test::FullDisk full(content(file).size());
        write(1);
        write(2, 0, false, 1);
        FlushCloseDataFile(-1, closeDataFile);
    }
    // Channel 1 gets another file before its point was written. That point is counted as lost,
    // while the one of channel 0 is written without a further point.
    must(platform::removeFile(path("Active\\Old.002")));
    put("Active\\New.002", section());
    ManageDataFiles();
    EXPECT_THAT(numbers(), ElementsAre(1));
    EXPECT_THAT(numbers("Active\\New.002"), ElementsAre());
    EXPECT_EQ(bench.countEvents(0, 105), 1);
    EXPECT_EQ(bench.events().back().p1, 1);
}

TEST_F(DataFiles, PointsBeyondTheMemoryAreCountedAndReplaceNoOthers)
{
    // 64 MiB hold 67 108 864 / 264 000 = 254 whole batches. The two more below do not fit, which
    // makes 2000 lost points.
    constexpr int batch = 1000, batchesThatFit = 64 * 1024 * 1024 / (batch * recordSize);
    const std::vector<records::dtType> points(batch);
    {
        const test::FullDisk full(content(file).size());
        for (int count = 0; count < batchesThatFit + 2; ++count)
            WriteDataRecord(0, points);
    }
    // The point that this one would replace was lost. It must be added, as otherwise it would take
    // the place of a point that was kept, so 254 001 are expected.
    write(7, 0, true);
    EXPECT_EQ(numbers().size(), batchesThatFit * batch + 1);
    // On a busy machine the event of a slow write follows it.
    EXPECT_THAT(bench.events(),
                testing::Contains(testing::AllOf(testing::Field(&test::Bench::Event::code, 105),
                                                 testing::Field(&test::Bench::Event::p1, 2 * batch))));
}

TEST_F(DataFiles, AFileThatIsAwayLeavesMemoryForADiskThatIsOutOfReach)
{
    beginTest();
    put("Active\\Other.002", section());
    write(1, 0, false, 1);
    must(platform::moveFile(path(file), path("Away.001")));
    constexpr int batch = 1000;
    const std::vector<records::dtType> points(batch);
    // Channel 0 holds as much as the memory allows. The point of channel 1 must still find room
    // below.
    for (int held = 0; held < 64 * 1024 * 1024; held += batch * recordSize)
        WriteDataRecord(0, points);
    {
        const test::FullDisk full(content("Active\\Other.002").size());
        write(2, 0, false, 1);
    }
    ManageDataFiles();
    EXPECT_THAT(numbers("Active\\Other.002"), ElementsAre(1, 2));
}

TEST_F(DataFiles, TheStartCutsOffWhatACrashLeftOfAWrite)
{
    write(1, 248);
    // The file now has the records 1, chunk, 2, chunk, chunk. The cases cut it from the end.
    write(2, 249);
    const QByteArray whole = content(file);
    // If a chunk is missing or incomplete, the point stays without its extension, and its mode
    // goes from 0xA1 to 0x21. If the point itself is cut, it goes as well. With 4 * 264 + 1 bytes
    // missing not even point 1 is whole, and point 3 is the only one left, so there is no third
    // record.
    const struct {
        int missing;
        std::vector<int> numbers;
        int mode; // of the third record
        int zeros = 0;
    } cases[] = {{0, {1, chunk, 2, chunk, chunk, 3}, 0xA1},
                 {1, {1, chunk, 2, 3}, 0x21},
                 {0, {1, chunk, 2, chunk, chunk, 3}, 0xA1, 9000},
                 {recordSize, {1, chunk, 2, 3}, 0x21, 9000},
                 {recordSize, {1, chunk, 2, 3}, 0x21},
                 {2 * recordSize, {1, chunk, 2, 3}, 0x21},
                 {2 * recordSize + 1, {1, chunk, 3}, 0x21},
                 {4 * recordSize + 1, {3}, 0}};
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << c.missing << ", zeros " << c.zeros);
        // Zeros at the end are what a crash may leave of space that was given to the file but not
        // filled. They are no records and must go, also where 9000 bytes make no whole number of
        // them.
        put(file, whole.chopped(c.missing) + QByteArray(c.zeros, 0));
        const int events = bench.countEvents(0, 103);
        // Forgets the open file, as a new start of the program does; the mending comes after it
        // and before the first write.
        InitDataFileSlots();
        bench.positions[0].HdrPtr = c.missing; // of an earlier test
        mendInterruptedWrites();
        write(3);
        EXPECT_EQ(numbers(), c.numbers);
        EXPECT_EQ(stored<quint8>(file, 680 + 2 * recordSize + 9), c.mode);
        // A whole file is left alone without an event.
        EXPECT_EQ(bench.countEvents(0, 103) - events, c.missing + c.zeros > 0);
    }
}

TEST_F(DataFiles, ReportsASlowWrite)
{
    {
        const test::FullDisk full(content(file).size());
        // The signal comes when a write would pass the limit on the file's size. Sleeping in its
        // handler makes that write last longer than the 500 ms from which it counts as slow.
        std::signal(SIGXFSZ, [](int) { platform::sleepMs(510); }); // within the write call
        write(1);
    }
    ASSERT_EQ(bench.countEvents(0, 218), 1);
    const test::Bench::Event event = bench.events().back();
    EXPECT_GE(event.p2, 500'000);
    // The first parameter is the total time, so it covers the two parts in the others.
    EXPECT_GE(event.p1, event.p2 + event.p3);
    EXPECT_THAT(content("WinEvent.txt").toStdString(),
                testing::ContainsRegex("Tot time: [0-9.]+ ms(; T[1-7]: [0-9.]+ ms){7}; DataType: 1"));
}

TEST_F(DataFiles, ReportsAFailingSyncOnce)
{
    // It takes every write and refuses every sync.
    ASSERT_TRUE(QFile::link("/dev/null", platform::nativePath(path("Active\\Void.002"))));
    for (int round = 0; round < 2; ++round) {
        write(1, 0, false, 1);
        FlushCloseDataFile(1, flushDataFile);
        // Once the background sync is done, it gives up its share of the handle. Only then can the
        // managing below find the failure.
        ASSERT_TRUE(test::eventually([] { return dataFileSlot(1).Handle.use_count() == 1; }));
        ManageDataFiles();
        EXPECT_EQ(bench.countEvents(0, 103), 1);
    }
}

TEST_F(DataFiles, DoesNotFollowAFileIntoTheArchive)
{
    write(1);
    // No test names this file, so its move to the archive ends it for the channel; points 2 and 3
    // go nowhere.
    must(platform::moveFile(path(file), path("Archive\\Cell.001")));
    EXPECT_EQ(write(2), 0);
    write(3);
    EXPECT_EQ(bench.countEvents(1, 21), 1);

    put("Active\\Next.001", section());
    write(4);
    EXPECT_THAT(numbers("Active\\Next.001"), ElementsAre(4));
    // The engine still holds the earlier file open. Point 5 must reach the one that now has the
    // name.
    put("Active\\Next.001", section()); // another file under the same name
    write(5);
    EXPECT_THAT(numbers("Active\\Next.001"), ElementsAre(5));
    EXPECT_THAT(numbers("Archive\\Cell.001"), ElementsAre(1));
}

TEST_F(DataFiles, AnOutageOfAllChannelsIsToldOnceAndNamesThemOnlyIfItLasts)
{
    write(1);
    must(platform::moveFile(path(file), path("Away.001")));
    // Three channels get three points each, and none has a file.
    for (int point = 0; point < 9; ++point)
        write(90, 0, false, point % 3);
    const qint64 now = platform::counter();
    manageDataFilesAt(now + 50 * platform::counterFrequency);
    EXPECT_EQ(bench.countEvents(1, 21), 1);
    // The later rounds add one event in all, which names a channel; the outage must not be told
    // again in each round.
    for (const int seconds : {70, 80, 150})
        manageDataFilesAt(now + seconds * platform::counterFrequency);
    EXPECT_EQ(bench.countEvents(1, 21), 2);
    EXPECT_THAT(content("WinEvent.txt").toStdString(), testing::HasSubstr("of channel 2."));

    must(platform::moveFile(path("Away.001"), path(file)));
    write(2);
    EXPECT_THAT(numbers(), ElementsAre(1, 2));
    ASSERT_TRUE(test::eventually([&] { return !bench.user.seen().isEmpty(); }));
    // Leaves time for a second message to the user, which must not come.
    test::processEventsFor(std::chrono::milliseconds(100));
    EXPECT_EQ(bench.user.seen().size(), 1);
}

TEST_F(DataFiles, ReportsAFileThatCannotBeOpenedAndAChannelThatDoesNotExist)
{
    // Not even the administrator may write to a running program.
    ASSERT_TRUE(QFile::link("/proc/self/exe", platform::nativePath(path("Active\\Busy.002"))));
    write(1, 0, false, 1);
    write(2, 0, false, 1);
    EXPECT_EQ(bench.countEvents(1, 20), 1);

    // Channels run from 0 to 15, so 16 is the first that does not exist. Its event is the last but
    // one.
    EXPECT_EQ(write(1, 0, false, 16), 0);
    const test::Bench::Event event = bench.events().end()[-2];
    EXPECT_EQ(std::tuple(event.code, event.p1, event.p2, event.channel), std::tuple(102, 260, 260, 16));
}

TEST_F(DataFiles, CopiesTheRawReplyOnRequest)
{
    bench.debugSwitches.LogRawData = 1;
    must(platform::makeFolders(path("Active\\RawLog")));
    // Stands in for the board's reply. The copy must hold the whole block of 256 bytes, from the
    // channel in the first byte to the tag in the last.
    engine::neighbours::link().GetLastReplyBlock = [] { return records::chInfoType{.Chan = 9, .Tag = '4'}; };
    write(1);
    EXPECT_EQ(content("Active\\RawLog\\RawLog_Cell.001"),
              QByteArray(Image(256).set(0, '\x09').set(255, '4')));
}

} // namespace
