/*
 * Checks how TReadDataFile finds points in damaged or still growing files, and how it stores its
 * position and returns to it. FileBuilder assembles file images in memory, with tears, garbage and
 * patched headers, and save() puts them where a reader can open them. Helpers such as
 * recordNumbers() read on from the reader's present place, so the order of calls within a test
 * matters. Positions stored in headers count from 1, while offsets into the bytes count from 0.
 */
#include "formats/datafile/headerdata.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/files/file.h"
#include "testing/mutation.h"

using namespace formats;
using namespace test::legacy;
using testing::ElementsAre;

namespace {

// 700 bytes are two record lengths of 264 and 172 more, so the records behind them are off the
// grid of those before.
const QByteArray garbage(700, '\x21');
// The 500 bytes overflow a 264-byte chunk, so the 7 behind them arrives in a later one. A point
// with this extension takes four chunks, 1056 bytes.
const QByteArray longExtension = entry(9, QByteArray(500, 'x')) + entry(3, packed(7.0f));

void untag(QByteArray &record)
{
    // The tag is the last byte of a 264-byte record.
    record[263] = 0;
}

FileBuilder twoSections()
{
    return FileBuilder().records(1, 3).section().records(4, 5);
}

// The header of a start that failed keeps the zeros in place of its pointers.
FileBuilder withFailedStarts()
{
    FileBuilder file = FileBuilder().records(1, 3);
    for (int i = 0; i < 2; ++i) {
        // section() has just appended a complete header at this offset. Everything from there on
        // is replaced, and the second round puts another failed start behind the first.
        const qsizetype header = file.section().headers.back();
        file.bytes = file.bytes.left(header) + QByteArray(416, 0) + garbage;
    }
    return file.section().records(4, 5);
}

} // namespace

// Whatever the damage, the points 1 to 5 come out once and in order. NoBugs is the code left after
// the walk: a case can yield all its points and still report 9 or 22.
TEST(LegacyRecords, EveryWholeRecordIsFoundOnce)
{
    // Of the four chunks, left(400) ends 136 bytes into the second, left(528) keeps two and
    // mid(264) drops the point itself. Point 3 has to come out even when its extension is cut
    // short, and chunks without their point must not yield another one.
    const QByteArray extended = bytesOf({.number = 3, .extension = longExtension});
    // Counted from 1 like the pointers in a header. firstRecord + 264 is thus the second record,
    // and firstRecord + 300 lies 36 bytes into it.
    const qint32 firstRecord = qint32(FileBuilder().bytes.size()) + 1;
    const struct {
        const char *what;
        FileBuilder file;
        int NoBugs;
    } cases[] = {
        {"torn record", FileBuilder().records(1, 3).tear(100).records(4, 5), 0},
        {"garbage", FileBuilder().records(1, 3).append(garbage.repeated(300)).records(4, 5), 0},
        {"correction before a header",
         FileBuilder().records(1, 2).tear(9).records(3, 3).section().records(4, 5), 0},
        {"garbage from within a record",
         FileBuilder().records(1, 3).tear(100).append(garbage.repeated(3)).records(4, 5), 0},
        {"torn into a header", FileBuilder().records(1, 3).tear(100).section().records(4, 5), 22},
        {"torn date into a header", FileBuilder().records(1, 3).tear(3).section().records(4, 5), 22},
        {"garbage into a header", FileBuilder().records(1, 3).append(garbage).section().records(4, 5), 0},
        {"garbage at the end", FileBuilder().records(1, 5).append(garbage), 22},
        {"empty slot", FileBuilder().records(1, 3).append(QByteArray(263, 0) + '4').records(4, 5), 0},
        {"no tags",
         FileBuilder().add({.number = 1, .edit = untag}).records(2, 4).add({.number = 5, .edit = untag}), 0},
        {"no tags, and a hole",
         FileBuilder()
             .records(1, 3)
             .append(QByteArray(528, 0))
             .add({.number = 4, .edit = untag})
             .add({.number = 5, .edit = untag}),
         0},
        {"torn chunk", FileBuilder().records(1, 2).append(extended.left(400)).records(4, 5), 0},
        {"chunks lost", FileBuilder().records(1, 2).append(extended.left(528)).records(4, 5), 0},
        {"chunks lost at a header",
         FileBuilder().records(1, 2).append(extended.left(264)).section().records(4, 5), 0},
        {"chunks without a point", FileBuilder().records(1, 3).append(extended.mid(264)).records(4, 5), 0},
        {"link backward", twoSections().patchHeader(0, 46, 2), 22},
        {"link beyond the file", twoSections().patchHeader(0, 46, 1 << 30), 22},
        {"link to itself", twoSections().patchHeader(1, 46, qint32(twoSections().headers[1] + 1)), 0},
        {"link into the start record", FileBuilder().records(1, 5).patchHeader(0, 46, firstRecord - 1), 0},
        {"link to a record", FileBuilder().records(1, 5).patchHeader(0, 46, firstRecord + 264), 0},
        {"link into a record", FileBuilder().records(1, 5).patchHeader(0, 46, firstRecord + 300), 0},
        {"link into the header", twoSections().patchHeader(0, 46, qint32(twoSections().headers[1] + 9)), 22},
        {"link to zeros and a pointer",
         twoSections().patchHeader(0, 46, qint32(twoSections().headers[1] + 119)), 22},
        {"first dataPtr beyond the file", twoSections().patchHeader(0, 32, 1 << 30), 9},
        {"first dataPtr too far", twoSections().patchHeader(0, 32, firstRecord + 300), 9},
        {"first dataPtr too near", twoSections().patchHeader(0, 32, firstRecord - 900), 9},
        {"start date lost", twoSections().patchHeader(0, firstRecord - 265, 0.0), 0},
        {"later dataPtr backward", twoSections().patchHeader(1, 32, 2), 9},
        {"dataPtr of a return", FileBuilder().records(1, 3).returnTo(0).records(4, 5).patchHeader(1, 32, 0),
         9},
        {"dataPtr of an empty section",
         FileBuilder().records(1, 3).section().section().records(4, 5).patchHeader(1, 32, 0), 9},
        {"failed starts", withFailedStarts(), 9},
    };
    for (const auto &c : cases) {
        TReadDataFile file(c.file.save());
        EXPECT_THAT(recordNumbers(file), ElementsAre(1, 2, 3, 4, 5)) << c.what;
        // The reader is at the end now. A damaged link that leads back must not make it deliver
        // points again.
        EXPECT_THAT(recordNumbers(file), ElementsAre()) << c.what;
        EXPECT_EQ(file.GetNoBugs(), c.NoBugs) << c.what;
    }
}

// Numbers also leap where none was lost: behind a spectrum.
TEST(LegacyRecords, TheOneBehindLostOnesIsKnown)
{
    const auto behindLosses = [](const FileBuilder &content) {
        std::vector<int> numbers;
        TReadDataFile file(content.save());
        for (TTimeData point; file.LoadNextTimeData(point) == Delivered;) {
            if (file.followsLoss())
                numbers.push_back(int(point.RecNum));
        }
        return numbers;
    };
    // Room for ten records: behind point 3 the numbers 4 to 13 are lost and 14 is the next whole
    // one. Point 15 follows directly and is not reported.
    const QByteArray damaged(10 * 264, 'x');
    EXPECT_THAT(behindLosses(FileBuilder().records(1, 3).tear(100).append(damaged).records(14, 15)),
                ElementsAre(14));
    // The second stretch takes the place of 16 to 25 and ends at a header, so the loss must still
    // be known in the next section for 26 to be reported.
    EXPECT_THAT(
        behindLosses(
            FileBuilder().records(1, 3).append(damaged).records(14, 15).append(damaged).section().records(
                26, 27)),
        ElementsAre(14, 26));
    // The torn record cost no number, as 4 follows 3, and no damaged bytes lie between 5 and 9.
    EXPECT_THAT(behindLosses(FileBuilder().records(1, 3).tear(100).records(4, 5).records(9, 9)),
                ElementsAre());
}

TEST(LegacyRecords, TheHeaderBehindATornRecordKnowsTheLastWholeOne)
{
    TReadDataFile file(FileBuilder().records(1, 3).tear(100).section().save());
    // No point has been loaded yet, so the 3 cannot come from the reader's own progress.
    ASSERT_EQ(file.LoadNextHeader(), 0);
    EXPECT_EQ(headerOf(file).LastRecNum, 3);
}

// The file grows byte by byte behind the open reader. A point is held back until its last chunk is
// complete, and the attempts before that must neither lose it nor count as bugs.
TEST(LegacyRecords, AGrowingFileYieldsEachPointWhenItIsWhole)
{
    const QByteArray bytes = FileBuilder().records(1, 1).add({.number = 2, .extension = longExtension}).bytes;
    const qsizetype start = FileBuilder().bytes.size();
    TReadDataFile file(test::putFile(dataFilePath, bytes.left(start)));
    auto writer = test::must(platform::File::open(dataFilePath, platform::File::Mode::Update));
    std::vector<qsizetype> sizes;
    for (qsizetype size = start; size < bytes.size(); ++size) {
        test::must(writer.writeAt(size, bytes.mid(size, 1)));
        // Notes the number of record bytes written so far, once for each point just read, and
        // nothing while no point is ready.
        sizes.resize(sizes.size() + pointsOf(file).size(), size + 1 - start);
    }
    // Point 2 comes at 5 * 264 = 1320 bytes and not at 528, where its first chunk ends.
    EXPECT_THAT(sizes, ElementsAre(264, 5 * 264));
    float variable = 0;
    file.GetVARdata(1, variable);
    EXPECT_EQ(variable, 7);
    EXPECT_EQ(file.GetNoBugs(), 0);
}

// The tester links a new header, writes it without its pointers, then the sections, and the pointers last.
TEST(LegacyRecords, AHeaderThatIsBeingWrittenIsWaitedFor)
{
    for (const int torn : {0, 100}) {
        FileBuilder content = FileBuilder().records(1, 2).tear(torn);
        TReadDataFile file(content.save());
        EXPECT_THAT(recordNumbers(file), ElementsAre(1, 2));

        // This changes the image in memory. The file receives the new bytes piece by piece below.
        const qsizetype header = content.section({.comment = "Again"}).headers[1];
        const QByteArray parts = content.bytes.mid(header + 416);
        auto writer = test::must(platform::File::open(dataFilePath, platform::File::Mode::Update));
        // The order matters: after the first write the link leads to a place without a header,
        // after the second to zeros, and after the third to zeros with sections behind them.
        const std::pair<qsizetype, QByteArray> writes[] = {
            {46, packed(qint32(header + 1))}, {header, QByteArray(416, 0)}, {header + 416, parts}};
        for (const auto &[offset, bytes] : writes) {
            test::must(writer.writeAt(offset, bytes));
            EXPECT_THAT(recordNumbers(file), ElementsAre());
            // Asking too early must not move the reader on, or it would miss the section once the
            // pointers are there.
            EXPECT_EQ(file.LoadNextHeader(), 1);
        }
        test::must(writer.writeAt(header, content.records(3, 4).bytes.mid(header)));
        EXPECT_THAT(recordNumbers(file), ElementsAre(3, 4));
        EXPECT_EQ(headerOf(file).TestInfo, "Again");
    }
}

// A return from a subroutine appends its copy, corrects the copy's dataPtr and only then links it.
TEST(LegacyRecords, AReturnThatIsBeingWrittenYieldsNoPoint)
{
    // With the link set to 0, the first header does not lead to the copy.
    FileBuilder content = FileBuilder().records(1, 2).returnTo(0).patchHeader(0, 46, 0);
    // The start record is the last 264 bytes of an empty file, so its position counted from 1 is
    // size - 264 + 1.
    const qint32 firstDataPtr = qint32(FileBuilder().bytes.size()) - 263;
    // The patch goes to a copy, which leaves the right dataPtr in content for the write below. The
    // dataPtr patched in here leads back to points 1 and 2, which must not come out twice.
    TReadDataFile file(FileBuilder(content).patchHeader(1, 32, firstDataPtr).save());
    EXPECT_THAT(recordNumbers(file), ElementsAre(1, 2));

    auto writer = test::must(platform::File::open(dataFilePath, platform::File::Mode::Update));
    test::must(writer.writeAt(0, content.records(3, 3).bytes));
    EXPECT_THAT(recordNumbers(file), ElementsAre(3));
    EXPECT_EQ(headerOf(file).HeaderIndex, 1);
    EXPECT_EQ(file.GetNoBugs(), 0);
}

TEST(LegacyRecords, SeeksByTimeAndNumber)
{
    TReadDataFile file(twoSections().save());
    EXPECT_EQ(file.SeekToTestTime(1.5), 0);
    // Progress is a file offset in percent of the size, here the bytes of an empty file plus one
    // record.
    EXPECT_EQ(file.GetProgress(),
              std::lround(100.0 * (FileBuilder().bytes.size() + 264) / headerOf(file).Size));
    EXPECT_EQ(file.SeekToRecNum(4), 0);
    // The point that was sought counts as read, so 5 is next.
    EXPECT_THAT(recordNumbers(file), ElementsAre(5));
    // Number 1 lies behind the reader. The seek fails and leaves it at the end.
    EXPECT_EQ(file.SeekToRecNum(1), 1);
    EXPECT_EQ(file.GetProgress(), 100);
}

namespace {

QByteArray positionOf(const TReadDataFile &file)
{
    QByteArray text(1 << 20, '?');
    int size = int(text.size());
    // size goes in as the capacity and comes back as the length written, including a closing byte
    // that is dropped here. A failure gives an empty array.
    return file.GetFilePositionData(text.data(), size) == 0 ? text.left(size - 1) : QByteArray();
}

// The highest and the lowest bit together need all 64 bits. A double has 53 significant ones and
// would lose the lowest on the way through the stored text.
constexpr quint64 allFlags = 0x8000'0000'0000'0001;

// Something of everything.
FileBuilder richFile()
{
    FileBuilder file({.boardType = 3,
                      .steps = {{" Charge "}, {"Dischrge"}},
                      .withXml = true,
                      .compiled = {{.type = 0x113, .ends = {{.type = 21, .oper = 5}}},
                                   {.type = 0x102, .ends = {{}}, .reports = {{}}}},
                      .auxInputs = QByteArray(29, 0) + packed(1.0f).leftJustified(48, '\0'),
                      .canProfile = "[Common]\nDataReqs=1\n[Data00]\nID=7\nBits=8\nCalculate=X*2\n"});
    file.add({.number = 1, .mode = 19, .kind = 1})
        .section({.subLevel = 1, .steps = {{" Charge "}}, .auxInputs = QByteArray(77, 1)});
    file.add({.number = 2, .mode = 27}).returnTo(0).tear(50);
    // The flags, the variable and the CAN value are given with this point alone, so later points
    // depend on the reader carrying them on. The profile above doubles the raw 21 to 42.
    file.add({.number = 3,
              .aux = {42},
              .extension =
                  entry(5, packed(allFlags)) + entry(3, packed(0.1f)) + entry(1, packed(7, quint64(21)))});
    return file.add({.number = 4, .mode = 26, .kind = 4}).add({.number = 5, .mode = 2, .step = 2});
}

} // namespace

TEST(LegacyPosition, BringsAnotherReaderToThePlaceWithAllCarriedValues)
{
    // The two readers are initialised in this order, so the file is saved before the second one
    // opens it by its path.
    TReadDataFile first(richFile().save()), second(dataFilePath);
    first.SeekToRecNum(3);
    const QByteArray position = positionOf(first);
    EXPECT_TRUE(position.startsWith(R"({"Version":"1.0","File type":"TvkTest32","TimeStamp":")"))
        << position.data();
    ASSERT_EQ(second.SeekToStoredPos(position), 0);

    float aux = 0, variable = 0, can = 0;
    second.GetAuxData(0, aux);
    second.GetVARdata(1, variable);
    second.GetCANdata(0, can);
    EXPECT_THAT((std::array{aux, variable, can}), ElementsAre(42, 0.1f, 42));
    const auto rest = pointsOf(second);
    ASSERT_EQ(rest.size(), 2u);
    EXPECT_EQ(rest[0].RecNum, 4u);
    // Point 4 does not bring these flags itself. They were restored with the position at point 3.
    EXPECT_EQ(rest[0].GlobFlags, allFlags);
}

TEST(LegacyPosition, IsFoundAgainBehindADamagedLink)
{
    TReadDataFile file(twoSections().patchHeader(0, 46, 2).save());
    file.SeekToRecNum(4);
    ASSERT_EQ(file.SeekToStoredPos(positionOf(file)), 0);
    EXPECT_THAT(recordNumbers(file), ElementsAre(5));
}

TEST(LegacyPosition, RefusesWhatDoesNotFitAndStaysAtTheStart)
{
    TReadDataFile file(twoSections().save());
    file.SeekToRecNum(4);
    const QByteArray good = positionOf(file);
    // good lacks the closing byte, so a buffer of its length is one byte too short.
    QByteArray buffer(good.size(), '?');
    int size = int(buffer.size());
    EXPECT_EQ(file.GetFilePositionData(buffer.data(), size), 3);
    EXPECT_EQ(size, 0);

    // Works on a copy of good. If the text to replace did not occur in it, the position would stay
    // valid and the case would fail.
    const auto with = [&](const char *before, const char *after) {
        return QByteArray(good).replace(before, after);
    };
    const std::pair<QByteArray, int> cases[] = {
        {"", 2},
        {"[1]", 3},
        {"{1}", 4},
        {with("\"LastV\"", "\"X\""), 5},
        {with("Cell7", "Cell8"), 6},
        {with("\"RecIndex\":1", "\"RecIndex\":-9"), 6},
        {with("\"HeaderIndex\":1", "\"HeaderIndex\":2"), 6},
    };
    for (const auto &[text, code] : cases) {
        EXPECT_EQ(file.SeekToStoredPos(text), code) << text.data();
        // After a refusal the reader is at the start, although the case before had read to the
        // end.
        EXPECT_THAT(recordNumbers(file), ElementsAre(1, 2, 3, 4, 5));
    }
}

namespace {

void askForEverything(TReadDataFile &file)
{
    const THeaderData header = headerOf(file);
    float number = 0;
    quint16 word = 0;
    QString text;
    StepParamStr step;
    // A total of 0 gives the index -1, and the last index of one kind may be out of range for
    // another. The getters have to cope with both, and their results do not matter here.
    for (const int index : {0, header.AUXtot - 1, header.SMBtot - 1, header.CANtot - 1}) {
        file.GetAuxUnits(index, text);
        file.GetAuxData(index, number);
        file.GetSMBData(index, word, number, text);
        file.GetCANdata(index, number);
    }
    file.GetFWTestStepStr(1, step);
}

} // namespace

TEST(LegacyRecords, MutatedFilesAreReadToTheirEnd)
{
    const test::Operator nobody;
    FileBuilder original = richFile();
    original.section({.smbVersion = 4, .smbSettings = QByteArray(4189, 3), .smbHeader = QByteArray(1040, 9)})
        .records(6, 7);
    test::forEachMutation(original.bytes, [](const QByteArray &bytes) {
        auto writer = test::must(platform::File::open("C:\\mutated.001", platform::File::Mode::Create));
        test::must(writer.writeAt(0, bytes));
        TReadDataFile file(writer.path());
        qsizetype points = 0;
        qint32 halfCycle = 0;
        for (TTimeData point; file.LoadNextTimeData(point) == 0;) {
            // Stops a walk that goes round in circles: 26400 bytes allow 100 * 16 = 1600 points. A
            // failure leaves the lambda and so ends this mutation.
            ASSERT_LE(++points, bytes.size() / 264 * 16);
            file.LoadCycleNum(halfCycle);
            askForEverything(file);
        }
        file.SeekToStoredPos(positionOf(file));
        // The walk before ran until nothing more came, so the next search needs a reset to see the
        // file from its start.
        file.ResetFile();
        for (THalfCycleData summary; file.LoadNextHalfCycleData(summary) == 0;) {
        }
        file.ResetFile();
        for (TImpedData spectrum; file.LoadNextImpData(spectrum) == 0;) {
        }
    });
}
