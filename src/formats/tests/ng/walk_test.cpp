/*
 * Checks how the reader finds its way through an NG file: over wrong links and torn points,
 * through a file still being written, and back to a stored position. Many tests expect simply the
 * record numbers 1 to 4, whatever stands between them. recordNumbers() reads on from the current
 * position, so after a seek its result also shows where the file stood. The last test only demands
 * that mutated input is survived and that reading comes to an end.
 */
#include "formats/tests/ng/ngfile.h"
#include "testing/mutation.h"

using namespace formats;
using namespace test;

namespace {

const std::vector oneToFour = {1, 2, 3, 4};

// The first item carries the record number as a value, which shows whether the block was read; the
// 300 bytes of the second make the point 518 bytes long, so that it is easily cut in two.
NgPoint extended(quint32 number)
{
    return {.number = number, .items = item(3, packed<float>({float(number)})) + item(1, Image(300))};
}

QByteArray positionOf(const OpenFile &file)
{
    QByteArray text(10000, '\0');
    int size = int(text.size());
    // The size goes in as the room in the buffer and comes back as the length with the terminating
    // zero, which is cut off here.
    EXPECT_EQ(file.GetFilePositionData(text.data(), size), PositionDone);
    return text.left(size - 1);
}

} // namespace

TEST(NgWalk, DeliversEveryWholePoint)
{
    const auto start = [] { return NgFile().points(1, 2); };
    // Replaces the link of the first header, which otherwise leads to the section with points 3
    // and 4. The reader must find that section nevertheless.
    const auto linkedTo = [&](qint64 link) { return start().section().points(3, 4).put<qint64>(229, link); };
    NgFile looped = start().section().points(3, 4);
    looped.put<qint64>(looped.headers[1] + 229, looped.headers[1]);
    // Cuts or fills the points to another size and states it both in the points and in the header;
    // leftJustified() cuts only because of its last argument.
    const auto pointsOf = [](quint16 size) {
        NgFile file;
        for (quint32 number = 1; number <= 4; ++number)
            file.raw(NgPoint{number}.bytes().put<quint16>(8, size - 8).leftJustified(size, '\0', true));
        return Image(file.put<quint16>(211, size));
    };

    // Point 3 is expected even where its block is torn, missing or of length 0, and a missing
    // block must not swallow point 4. The link to ProcPtr minus 203 makes the procedure pointer at
    // 127 of the second header look like the data pointer of a false one. A data pointer of 0
    // gives up points 8 and 9, but not the sections behind.
    const std::pair<const char *, QByteArray> cases[] = {
        {"empty sections", NgFile().section().points(1, 2).section().section().points(3, 4).section()},
        {"unnumbered point", start().point({0}).points(3, 4).point({0})},
        {"unnumbered point ends a section", start().point({0}).section().points(3, 4)},
        {"torn point", start().raw(NgPoint{9}.bytes().left(100)).section().points(3, 4)},
        {"torn block", start().raw(extended(3).bytes().chopped(20)).section().points(4, 4)},
        {"lost block", start().raw(extended(3).bytes().left(190)).points(4, 4)},
        {"lost block before a header", start().raw(extended(3).bytes().left(190)).section().points(4, 4)},
        {"block of length 0", start().raw(extended(3).bytes().put<quint16>(198, 0).left(206)).points(4, 4)},
        {"link into the header", linkedTo(8)},
        {"link to a point", linkedTo(NgFile().size() + 190)},
        {"link that makes ProcPtr the data pointer", linkedTo(start().size() + 127 - 203)},
        {"damaged identifier", start().section().points(3, 4).text(start().size() + 8, "????????")},
        {"link out of the file", linkedTo(1LL << 62)},
        {"link to itself", looped},
        {"data pointer of 0", NgFile().points(8, 9).section().points(1, 4).put<qint64>(203, 0)},
        {"short points", pointsOf(104)},
        {"long points", pointsOf(200)},
    };
    for (const auto &[name, bytes] : cases)
        EXPECT_EQ(OpenFile(bytes).recordNumbers(), oneToFour) << name;
    // One unnumbered point at the end is dropped in the cases above, but of two in a row one is
    // delivered, as record 0.
    EXPECT_EQ(OpenFile(start().point({0}).point({0})).recordNumbers(), (std::vector{1, 2, 0}));
}

TEST(NgWalk, FollowsAFileThatGrowsInPieces)
{
    NgFile whole;
    whole.points(1, 1)
        .point(extended(2))
        .raw(NgPoint{9}.bytes().left(100))
        .section()
        .point(extended(3))
        .points(4, 4);
    // While the second header does not exist yet, the link must be 0, or the reader would meet a
    // state that no growing file has.
    const auto upTo = [&](qsizetype size) { // a header is linked just before it is written
        return Image(whole).put<qint64>(229, size >= whole.headers[1] ? whole.headers[1] : 0).left(size);
    };
    OpenFile file(upTo(23));
    std::vector<int> numbers;
    // The last size reached is at least the whole one, and left() then returns all of it.
    for (qsizetype size = 23; size < whole.size() + 37; size += 37) {
        OpenFile::growTo(upTo(size));
        TAllTimeData all;
        for (TTimeData point; file.LoadNextTimeData(point, all) == Delivered;) {
            numbers.push_back(int(point.RecNum));
            EXPECT_NEAR(point.Voltage, 3, 1e-5);
            // Point 2 may come out only when its block is complete, or its value would still be 0.
            // Point 4 has no block and keeps the 3 of the point before it.
            EXPECT_EQ(all.VarData[0], point.RecNum == 1 ? 0 : std::min(point.RecNum, 3U));
        }
    }
    EXPECT_EQ(numbers, oneToFour);
    EXPECT_EQ(file.GetNoBugs(), 0);

    OpenFile::growTo(whole.points(5, 5));
    file.ResetFile();
    // After the growth, ResetFile() must take up the new size too.
    EXPECT_EQ(file.header().Size, quint64(whole.size()));
}

TEST(NgPosition, RestoresCarriedValuesBehindLaterHeaders)
{
    const NgSection equipped{.aux = auxInput(0, 1, 0), .smbScan = olderSmbSettings({{"Volt", 9, 2, 2, 2}})};
    // The flags use bits 63, 32 and 0, which a double with its 53 bits could not keep, and 0.1F
    // must return exactly. The position therefore has to store both without loss.
    const QByteArray items = item(5, packed<quint64>({0x8000000100000001})) + item(4, packed<quint16>({321}))
                             + item(2, packed<quint16>({0, 40000})) + item(3, packed<float>({0.1F}));
    OpenFile file(
        NgFile().points(1, 1).section().section(equipped).point({.number = 2, .items = items}).points(3, 4));
    ASSERT_EQ(file.SeekToRecNum(2), Delivered);
    const QByteArray position = positionOf(file);
    EXPECT_TRUE(position.startsWith(R"({"Version":"1.0","File type":"Next Gen","TimeStamp":")"));
    // Moves the file away, so that the seek has to restore everything itself.
    file.recordNumbers();

    ASSERT_EQ(file.SeekToStoredPos(position), PositionDone);
    const TAllTimeData next = file.next();
    EXPECT_EQ(next.TimeData.RecNum, 3U);
    // Point 3 has no items: flags, values, auxiliary reading and SMB value all come from point 2
    // and can only have been restored from the position. Header index 2 counts from 0 and includes
    // the empty section.
    EXPECT_EQ(next.TimeData.GlobFlags, 0x8000000100000001);
    EXPECT_EQ(next.VarData[0], 0.1F);
    EXPECT_EQ(file.header().HeaderIndex, 2);
    EXPECT_EQ(file.aux(0), 321);
    EXPECT_EQ(file.smb(0), "Volt(0x09)|40000|40000|40000");

    const auto changed = [&](const char *from, const char *to) {
        return QByteArray(position).replace(from, to);
    };
    const std::pair<QByteArray, int> refused[] = {{"", 2},
                                                  {"[1]", 3},
                                                  {"{no}", 4},
                                                  {changed("EVHum", "x"), 5},
                                                  {changed("\"1.0\"", "\"1.1\""), 6},
                                                  {changed("Cell A", "Cell B"), 6}};
    for (const auto &[text, code] : refused) {
        // After a refusal the file stands at its beginning, not where it was, as reading on gives
        // all four records.
        EXPECT_EQ(file.SeekToStoredPos(text), code);
        EXPECT_EQ(file.recordNumbers(), oneToFour) << code;
    }
}

TEST(NgPosition, ReachesBeyondFourGigabytes)
{
    // Five times 2^30 does not fit into 32 bits, so an offset cut short anywhere would miss the
    // points.
    constexpr qint64 far = 5LL << 30;
    OpenFile file(NgFile().put<qint64>(203, far));
    // The points are written straight to their place in the file on disk, which spares building
    // gigabytes in memory.
    must(must(platform::File::open(OpenFile::path, platform::File::Mode::Update))
             .writeAt(far, NgPoint{1}.bytes() + NgPoint{2}.bytes()));
    file.next();
    ASSERT_EQ(file.SeekToStoredPos(positionOf(file)), PositionDone);
    EXPECT_EQ(file.recordNumbers(), std::vector{2});
}

TEST(NgWalk, SurvivesAnyDamage)
{
    const NgSection first{.firmware = Image(34).text(0, "\1\3\2"),
                          .aux = auxInput(3, 1, 0) + auxInput(2, 1, 0)};
    NgFile bytes(first);
    bytes.point({1, 1}).point(
        {.number = 2, .mode = 27, .items = item(7, QByteArray(46, 1)) + item(4, "abcd") + item(2, "ab")});
    bytes.section()
        .point({.number = 3, .mode = 2, .step = 3, .items = item(8, impedanceResult(1))})
        .point(extended(4));
    // Lets the three SMB pointers of the first header lead to the bytes right behind it, so that
    // the mutations reach the code that reads those blocks too.
    for (const int pointer : {271, 279, 316})
        bytes.put<qint64>(pointer, 1024);
    forEachMutation(bytes, readEverything);
    for (qsizetype offset = 23; offset < 324; ++offset) {
        // The extreme values at each offset provoke overflow wherever an offset or length is added
        // to them.
        readEverything(Image(bytes).put<qint64>(offset, std::numeric_limits<qint64>::max()));
        readEverything(Image(bytes).put<qint64>(offset, std::numeric_limits<qint64>::min()));
    }

    OpenFile file(bytes);
    file.next();
    forEachMutation(positionOf(file), [&](const QByteArray &text) {
        // The result does not matter; accepted or refused, the file must afterwards deliver no
        // more records than its size has room for, so it cannot go round in circles.
        file.SeekToStoredPos(text);
        EXPECT_LE(std::ssize(file.recordNumbers()), bytes.size() / 190);
    });
}
