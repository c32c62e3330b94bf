/*
 * Checks how the reader walks through points, summaries and added blocks and what it derives on
 * the way: half-cycle numbers, resistance, inputs and spectra. The later tests set links wrong,
 * tear points, let the file grow under an open reader and damage bytes, and expect whole points to
 * come out in order. everyStructure() gives several of them one file with the various kinds of
 * block. OpenFile::growTo puts new content into the file that a reader may already have open.
 */
#include "formats/tests/indexed/indexedfile.h"
#include "testing/mutation.h"

using namespace formats;
using namespace test;
using testing::ElementsAre;

namespace {

const std::vector oneToFour = {1, 2, 3, 4};

// Points 1 to 4 are spread over three headers, the middle one without points. Blocks of types 1, 2
// and 9 and a full and a shortened summary lie between them, so a walk meets each change from one
// kind to another.
IndexedBytes everyStructure()
{
    IndexedBytes bytes;
    bytes.points(1, 1).summary(1).added(2, packed<float>({1.5})).points(2, 2).added(1, impedanceEntry(10), 2);
    return bytes.restart().restart().points(3, 3).added(9, "odd").summary(3, 'D', 97).points(4, 4);
}

} // namespace

TEST(IndexedWalk, ConvertsPointsAndTheirAddedData)
{
    IndexedBytes bytes;
    // Float 56 / 4 = 14 is the last of the variables that is read; 60 / 4 = 15 lies behind them
    // and must not show up.
    bytes.point({7, 3, 0x20 | 2, 133, 4})
        .added(1, impedanceEntry(1000))
        .added(2, Image(200).put<float>(56, 15).put<float>(60, 16));
    bytes.added(5, packed<quint32>({0x80000001, 7}))
        .points(8, 9)
        .added(1, impedanceEntry(1000) + impedanceEntry(1))
        .points(10, 10);
    OpenFile file(bytes);
    const TTimeData p = file.next().TimeData;
    // The stored mode 0x22 loses its flag bit and becomes mode 2, a discharge.
    EXPECT_THAT((std::array<qint64, 6>{p.RecNum, p.CycleNumProc, p.StepNum, p.Mode, p.EndCode, p.MainMode}),
                ElementsAre(7, 3, 4, 2, 133, 'D'));
    EXPECT_THAT((std::array{p.DPtTime, p.TestTime, p.StepTime, p.Capacity, p.Energy, p.Current, p.Voltage}),
                ElementsAre(40007.5, 120, 30, 1.5, 6, 0.25, 3.5));
    file.next();
    // This is record 9, two points behind the added blocks: single impedance, flags and variables
    // are carried forward. Record 10 follows a block of two entries, a spectrum, and has no single
    // impedance.
    const TAllTimeData carried = file.next();
    EXPECT_EQ(carried.TimeData.ACZ, 0.5);
    EXPECT_EQ(carried.TimeData.GlobFlags, 0x80000001);
    EXPECT_EQ(carried.TimeData.HasGlobFlags, 32);
    EXPECT_EQ(carried.VarData[14], 15);
    EXPECT_EQ(carried.VarData[15], 0);
    EXPECT_EQ(file.next().TimeData.ACZ, 0);
}

TEST(IndexedWalk, NumbersHalfCycles)
{
    struct Case {
        qint16 regimePos;
        IndexedPoint point;
        int number;
    };
    // With regime 0 the number is the cycle plus one: 3 gives 4. With regime 2 a cycle counts
    // twice: 2 * 3 + 1 = 7, and 8 when the mode has bit 0x80. A file whose record 1 already says
    // cycle 1 still begins with half cycle 1.
    for (const Case &c : {Case{0, {5, 3}, 4}, Case{2, {5, 3}, 7}, Case{2, {5, 3, 0x81}, 8},
                          Case{2, {1, 1}, 1}, Case{0, {1, 0}, 1}}) {
        // The second header holds one point in another mode, which has to raise the number by one
        // in each case.
        OpenFile file(IndexedBytes()
                          .field<qint16>(125, c.regimePos)
                          .point(c.point)
                          .restart()
                          .point({6, c.point.cycle, 0x82}));
        EXPECT_EQ(file.next().TimeData.HalfCycleNumCalc, c.number);
        file.next();
        qint32 number = 0;
        file.LoadCycleNum(number);
        EXPECT_EQ(number, c.number + 1);
    }
}

TEST(IndexedWalk, FindsTheDcResistanceOfAPulse)
{
    const auto discharge = [](const char *amps) { return binaryRow("Dischrge", "Current ", amps); };
    IndexedBytes bytes;
    // Five rows but a count of 4, since the first row is no step. Step 2 is the pulse of 2 A
    // between two steps at zero current.
    bytes.section(
        54, binaryRow("") + discharge("0") + discharge("2") + discharge("0") + binaryRow("  End   "), 4);
    bytes.point({1, 0, 2, 0, 1, 4, 0})
        .point({2, 0, 2, 0, 2, 3.5, 2})
        .point({3, 0, 2, 0, 3, 4, 0})
        .point({4, 0, 0, 193, 4});
    OpenFile file(bytes);
    // Going straight to record 3 means that the reader has to fetch the pulse points itself: (4 -
    // 3.5) / 2 = 0.25.
    file.SeekToRecNum(3);
    EXPECT_EQ(file.next().TimeData.DCIR, 0.25);
}

TEST(IndexedWalk, ReadsAsMuchOfASummaryAsIsStored)
{
    // The lengths end at group borders: 125 stops before the DC resistances, 109 before the mean
    // current, and 97 before the pulse resistances.
    OpenFile file(IndexedBytes()
                      .summary(1, 'D')
                      .summary(2, '?', 125)
                      .summary(3, 'C', 109)
                      .summary(4, 'C', 97)
                      .points(1, 3));
    const std::vector<THalfCycleData> halves = file.halfCycles();
    ASSERT_EQ(halves.size(), 4U);
    const THalfCycleData &h = halves[0];
    EXPECT_THAT((std::array{h.Capacity, h.MeanV, h.MeanP, h.Energy, h.IEnd, h.VEnd, h.VEnd1, h.VEnd2}),
                ElementsAre(25, 29, 33, 37, 65, 69, 81, 85));
    EXPECT_THAT((std::array{h.PulseRFirst, h.PulseRMean, h.PulseRLast, h.MeanI, h.MeanR, h.MeanS, h.VStart}),
                ElementsAre(97, 101, 105, 109, 113, 117, 121));
    EXPECT_THAT((std::array{h.DCIRFirst, h.DCIRMean, h.DCIRLast, h.ACImpFirst, h.ACImpMean, h.ACImpLast}),
                ElementsAre(125, 129, 133, 137, 141, 145));
    EXPECT_THAT((std::array<double, 5>{h.TimeAct, h.TimeTot, h.HalfCycleTime, 1.0 * h.CycleNumProc,
                                       1.0 * h.HalfCycleNumCalc}),
                ElementsAre(41, 49, 89, 3, 5));
    // One value of each group is enough, as a group is stored whole or not at all here.
    const auto groups = [](const THalfCycleData &s) {
        return std::array{s.PulseRFirst, s.MeanI, s.DCIRFirst, s.VarData[14]};
    };
    // The groups that are cut off read as 0, but the variable stays at 205, which only the first
    // summary stores, so it is carried over.
    EXPECT_THAT(groups(halves[1]), ElementsAre(97, 109, 0, 205));
    EXPECT_THAT(groups(halves[2]), ElementsAre(97, 0, 0, 205));
    EXPECT_THAT(groups(halves[3]), ElementsAre(0, 0, 0, 205));
    // The letter '?' is no known mode; the summary gets D, like the one before it.
    EXPECT_EQ(halves[1].HCMode, TModeType::D);
    EXPECT_EQ(halves[2].HCMode, TModeType::C);
}

TEST(IndexedWalk, ASummaryHasTheInputsOfThePointBehindItAndElseOfTheLast)
{
    const auto point = [](int number) {
        // The one input of a point equals its number, so a summary's input tells which point it
        // came from.
        return IndexedPoint{.number = number, .tail = packed<float>({float(number)})};
    };
    const auto inputsOf = [](TReadDataFile &file) {
        std::vector<float> inputs;
        for (THalfCycleData half; file.LoadNextHalfCycleData(half) == Delivered;)
            file.GetAuxData(0, inputs.emplace_back());
        return inputs;
    };
    IndexedBytes bytes;
    // Summary 1 takes point 2, found beyond the added block. Summary 2 has a header behind it and
    // falls back to point 2, the last one read.
    bytes.section(60, "V  ", 1).point(point(1)).summary(1).added(5, "flag").point(point(2)).summary(2);
    bytes.restart().section(60, "V  ", 1).point(point(3)).point(point(4)).summary(4);
    OpenFile file(bytes);
    EXPECT_EQ(inputsOf(file), (std::vector<float>{2, 2, 4}));
    file.markEnd();
    EXPECT_FALSE(file.isOutdated());
    // The new point brings no further summary, but summary 4 was delivered with input 4 and would
    // now take 5, so what was read before is outdated.
    OpenFile::growTo(bytes.point(point(5)));
    EXPECT_TRUE(inputsOf(file).empty());
    EXPECT_TRUE(file.isOutdated()) << "the last summary now has a point behind it";
}

TEST(IndexedWalk, DeliversEachSpectrumAndOnlyTheFirstOfItsPoints)
{
    IndexedBytes bytes;
    // Records 1 to 3 belong to one spectrum; the added block between them does not end it. Only
    // record 1 is delivered as a point.
    bytes.point({1, 4, 26, 17}).added(5, "flag").point({2, 4, 26, 17}).point({3, 4, 26, 17});
    // Taken before the block is appended, so it is the block's position.
    const qsizetype block = bytes.size();
    bytes.added(1, impedanceEntry(1000) + impedanceEntry(1), 3)
        .points(4, 4)
        .point({5, 4, 26, 17})
        .added(2, "vars");
    // Entry count and payload size claim far more than is stored, yet the two real entries have to
    // come out.
    OpenFile file(bytes.put<qint32>(block + 24, 0x7fffffff).put<qint32>(block + 28, 0x7fffffff));
    EXPECT_EQ(file.recordNumbers(), (std::vector{1, 4, 5}));
    // The points have been read to the end, so the spectra need a fresh start.
    file.ResetFile();
    const std::vector<TImpedData> spectra = file.spectra();
    ASSERT_EQ(spectra.size(), 1U);
    EXPECT_EQ(spectra[0].RecNum, 3U);
    EXPECT_EQ(spectra[0].CycleNumProc, 4);
    EXPECT_EQ(spectra[0].HalfCycleNumCalc, 7);
    EXPECT_EQ(spectra[0].TestTime, 120);
    // 40000.5 + 3, the date of the record the spectrum names.
    EXPECT_EQ(spectra[0].StartTime, 40003.5);
    ASSERT_EQ(spectra[0].FRARec.size(), 2U);
    EXPECT_EQ(spectra[0].FRARec[1].FRAFreq, 1);
    EXPECT_EQ(spectra[0].FRARec[1].TestVoltage, 3.7F);
}

TEST(IndexedWalk, DeliversEveryWholePoint)
{
    const auto start = [] { return IndexedBytes().points(1, 2); };
    // Where the next block begins behind one header and two points: 531.
    const qint32 third = 427 + 2 * 52;
    const QByteArray torn = IndexedPoint{9}.bytes().left(30);
    // A point whose cycle number equals its position resembles a block, which stores its own
    // position at offset 4, and still has to count as a point. In the last case the summary names
    // 427 as the place behind it; reading goes on at the next header, without points 8 and 9 and
    // without repeating 1 and 2.
    const std::pair<const char *, QByteArray> cases[] = {
        {"sound", everyStructure()},
        {"cycle number equal to the position", start().point({3, third}).point({4, third})},
        {"torn before a header", start().raw(torn).restart().points(3, 4)},
        {"torn before a summary", start().raw(torn).summary(2).points(3, 4).raw(torn)},
        {"header link backward", start().restart().points(3, 4).field<qint32>(28, third)},
        {"summary link to itself",
         start().summary(2).points(3, 3).summary(3).points(4, 4).put<qint32>(third + 12, third)},
        {"added link to itself", start().added(5, "flag").points(3, 4).put<qint32>(third + 16, third)},
        {"summary that leads back",
         start().summary(2).points(8, 9).restart().points(3, 4).put<qint32>(third, 427)},
    };
    for (const auto &[name, bytes] : cases) {
        EXPECT_EQ(OpenFile(bytes).recordNumbers(), oneToFour) << name;
        readEverything(bytes);
    }
}

TEST(IndexedWalk, LosesNoPointToAWrongLink)
{
    const IndexedBytes bytes = everyStructure();
    putFile(OpenFile::path, bytes);
    // The three links of the first header: next header, first summary, first added block. Each is
    // aimed at each position up to the end of the file.
    for (const int link : {28, 38, 120}) {
        for (qint32 target = 0; target <= bytes.size(); ++target) {
            OpenFile::growTo(Image(bytes).put<qint32>(link, target));
            EXPECT_EQ(OpenFile().recordNumbers(), oneToFour) << link << " to " << target;
        }
    }
}

TEST(IndexedWalk, FollowsAFileThatGrowsInPieces)
{
    const QByteArray whole = everyStructure();
    // Twenty bytes are less than a header, so the reader opens a file that cannot be read yet.
    OpenFile file(IndexedBytes().left(20));
    std::vector<int> numbers;
    // The limit lies 7 above the size so that the last round holds the whole file; left() stops at
    // its end.
    for (qsizetype size = 20; size < whole.size() + 7; size += 7) {
        OpenFile::growTo(whole.left(size));
        for (TTimeData point; file.LoadNextTimeData(point) == Delivered; numbers.push_back(int(point.RecNum)))
            EXPECT_EQ(point.Voltage, 3.5);
    }
    EXPECT_EQ(numbers, oneToFour);

    IndexedBytes bytes = IndexedBytes().summary(1);
    OpenFile summaries(bytes);
    EXPECT_EQ(summaries.halfCycles().size(), 1U);
    OpenFile::growTo(bytes.summary(2));
    // The second call returns just the new summary, not the first again.
    EXPECT_EQ(summaries.halfCycles().at(0).RecNum, 2U);

    OpenFile::growTo(bytes.summary(3));
    summaries.ResetFile();
    EXPECT_EQ(summaries.header().Size, quint64(bytes.size()));
}

TEST(IndexedWalk, SurvivesAnyDamage)
{
    IndexedBytes bytes = everyStructure();
    bytes.restart()
        .section(54, binaryRow("") + binaryRow("Dischrge"), 1)
        .section(60, "mV ", 1)
        .section(66, "sb", 2);
    bytes.section(133, Image(200).put<quint8>(2, 1))
        .field<qint32>(137, 1)
        .field<qint32>(145, 1)
        .words(149, "Speed");
    // One input, two battery words and one CAN value take 4 + 4 + 4 = 12 bytes.
    bytes.point({.tail = Image(12)});
    forEachMutation(bytes, readEverything);
    // Writes the largest and the smallest number at each offset, aligned or not, so that counts,
    // sizes and pointers of the last header take extreme values.
    for (qsizetype offset = bytes.header + 18; offset < bytes.header + 157; ++offset) {
        readEverything(Image(bytes).put<qint32>(offset, std::numeric_limits<qint32>::max()));
        readEverything(Image(bytes).put<qint32>(offset, std::numeric_limits<qint32>::min()));
    }
}
