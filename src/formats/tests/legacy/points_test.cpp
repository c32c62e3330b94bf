/*
 * Writes small legacy files, reads them back with TReadDataFile and compares points, spectra, half
 * cycles and texts with figures worked out by hand. A Point gives the usual fields of a record,
 * and its edit function overwrites raw bytes for the rest; FileBuilder puts the records behind a
 * section and save hands the file to the reader. The reader keeps its place and the state of
 * earlier records, so the order of records matters, and a second pass over a file needs ResetFile
 * first.
 */
#include "formats/tests/legacy/legacyfile.h"
#include "platform/bytes.h"

using namespace formats;
using namespace test::legacy;
using testing::ElementsAre;

namespace {

constexpr int externalPointer = 58, slowChannelOffset = 98; // in a header, and where that leads

// Covers the rounding of the stored words: one count is 5 V / 65535 or 0.08 mV, and 0.3 mA at 20
// A.
constexpr double near = 1e-3;

// Half of the full scale flows; the counters hold an hour at the full scale, the energy one at 5 V.
void halfScale(QByteArray &record)
{
    // 32768 / 65535 is a little over a half, so 200 A of full scale give 100.0015 A.
    put(record, 16, quint16(32768));
    put(record, 37, 65535LL * 360000);
    put(record, 45, 65535LL * 65535 * 360000);
    put(record, 61, 65535LL * 360000 * 2);
    put(record, 234, quint8(0x11)); // range 3
}

} // namespace

TEST(LegacyPoint, CarriesTheRecordsIdentity)
{
    TReadDataFile file(FileBuilder()
                           .add({.number = 77,
                                 .step = 3,
                                 .cycle = 0x0100'0009,
                                 .endCode = 132,
                                 .seconds = 12.34,
                                 .stepSeconds = 2,
                                 .volts = 4.2,
                                 .edit =
                                     [](QByteArray &record) {
                                         putText(record, 258, packed(qint16(-1250), qint16(4000)));
                                         put(record, 77 + 86, quint16(0xA5));
                                     }})
                           .save());
    TTimeData point;
    ASSERT_EQ(file.LoadNextTimeData(point), 0);
    EXPECT_THAT((std::array<int, 5>{int(point.RecNum), point.StepNum, point.CycleNumProc, point.EndCode,
                                    point.DigIO}),
                ElementsAre(77, 3, 9, 132, 0xA5));
    EXPECT_DOUBLE_EQ(point.TestTime, 12.34);
    EXPECT_DOUBLE_EQ(point.StepTime, 2);
    EXPECT_NEAR(point.Voltage, 4.2, near);
    int chamber = 0;
    float temperature = 0, humidity = 0;
    ASSERT_EQ(file.GetEVdata(chamber, temperature, humidity), 0);
    EXPECT_THAT((std::array{float(chamber), temperature, humidity}), ElementsAre(3, -12.5, 40));
}

TEST(LegacyPoint, IsScaledByItsModeAndRange)
{
    // Mode 1 charges from 10 A, range 3 halves that to 5 A, and half of it flows: 2.5 A. With
    // board type 1 the counters stay on range 1, so the same record holds an hour at 1.25 A; type
    // 0 counts at the full 10 A and type 4 at half. Modes 8 and 9 take 100 and 200 A from the
    // external record.
    const struct {
        int mode, step;
        quint8 board;
        double amps, ampHours;
        char16_t MainMode;
    } cases[] = {
        {1, 1, 1, 2.5, 1.25, u'C'}, {24, 3, 1, 5, 2.5, u'D'},  {1, 1, 0, 5, 10, u'C'},
        {8, 1, 1, 50, 100, u'C'},   {9, 3, 1, 100, 200, u'D'}, {4, 2, 1, 0, 1.25, u'R'},
        {5, 1, 1, 0, 2.5, u'R'},    {2, 2, 1, 0, 1.25, u'R'},  {24, 3, 4, 5, 10, u'D'},
        {4, 2, 4, 0, 5, u'R'},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.mode);
        const TTimeData point =
            pointsOf(
                FileBuilder({.boardType = c.board}).add({.mode = c.mode, .step = c.step, .edit = halfScale}))
                .at(0);
        EXPECT_EQ(point.Range, c.board == 0 ? 4 : 3);
        EXPECT_NEAR(point.Current, c.amps, 2 * near);
        EXPECT_NEAR(point.Capacity, c.ampHours, 1e-9);
        EXPECT_NEAR(point.Energy, 5 * c.ampHours, 1e-9);
        EXPECT_NEAR(point.HCCapacity, 2 * c.ampHours, near);
        EXPECT_TRUE(point.MainMode == c.MainMode);
    }
}

TEST(LegacyPoint, FollowsTheSystemTypeInTicksAndEnergyWidth)
{
    // The word at 246 continues the 64-bit energy counter, so a 1 there is worth 2^64 counts, some
    // 74,568 Wh; just type 0 reads it. The second figure of a case is what 1 s, stored as 100
    // ticks, turns into: 32 s for type 1, whose tick is 320 ms.
    const double highWord = std::ldexp(1.0, 64) / 65535 / 65535 * 1.25 * 5 / 360000;
    const std::tuple<int, double, double> cases[] = {{0, 1, highWord}, {1, 32, 0}, {3, 4, 0}, {7, 1, 0}};
    for (const auto &[type, seconds, energy] : cases) {
        const auto edit = [](QByteArray &record) { put(record, 246, quint16(1)); };
        const TTimeData point =
            pointsOf(FileBuilder({.systemType = type}).add({.seconds = 1, .edit = edit})).at(0);
        EXPECT_DOUBLE_EQ(point.TestTime, seconds) << type;
        EXPECT_NEAR(point.Energy, energy, near) << type;

        // In type 0 the extra word is the top of the number, so a negative energy fills it with
        // ones; the other types take the sign from the 64 bits.
        const auto extendSign = [&](QByteArray &record) {
            put(record, 246, quint16(type == 0 ? 0xFFFF : 0));
        };
        const TTimeData countedDown =
            pointsOf(FileBuilder({.systemType = type}).add({.wattHours = -0.5, .edit = extendSign})).at(0);
        EXPECT_NEAR(countedDown.Energy, -0.5 * seconds, near) << type;
    }
}

TEST(LegacyPoint, WaveformCountersRunBothWaysAndEmlpStepsAddTime)
{
    const auto waiting = [](QByteArray &record) {
        put(record, 37, 65535LL * 360000);
        put(record, 45, 65535LL * 65535 * 360000);
    };
    // Below zero the amp-hour counter wraps at 62 bits and the energy at 76, its 64 and the low 12
    // of the extra word. The first thus holds minus an hour at full count, and one count more.
    const auto discharged = [](QByteArray &record) {
        put(record, 37, 0x3FFF'FFFF'FFFF'FFFF - 65535LL * 360000);
        put(record, 45, -65535LL * 65535 * 360000);
        put(record, 246, quint16(0x0FFF));
    };
    // The stop is given step 128, which this procedure of two steps does not have, so the step
    // alone cannot tell how to read its counters.
    const auto points = pointsOf(
        FileBuilder({.steps = {{"Waveform"}, {"EMLP Dis"}}})
            .add({.edit = waiting})
            .add({.edit = discharged})
            .add({.mode = 30, .step = 128, .endCode = 192, .edit = discharged})
            .add({.step = 2, .seconds = 3, .edit = [](QByteArray &record) { put(record, 53, 25LL); }}));
    // The record with mode 0 that opens a section is not delivered, so the indexes count the added
    // records.
    ASSERT_EQ(points.size(), 4u);
    EXPECT_NEAR(points[0].Capacity, 1.25, 1e-9);
    EXPECT_NEAR(points[0].Energy, 6.25, 1e-9);
    for (const size_t index : {1, 2}) { // the second is a stop on the way out of the waveform
        EXPECT_NEAR(points[index].Capacity, -1.25, 1e-9);
        EXPECT_NEAR(points[index].Energy, -6.25, 1e-9);
    }
    // The 25 at offset 53 are units of 0.1 ms and come on top of the stored 3 s.
    EXPECT_DOUBLE_EQ(points[3].TestTime, 3.0025);
}

TEST(LegacyPoint, AStopAndARestKeepLetterAndCountersOfWhatRanBeforeThem)
{
    const auto points = pointsOf(FileBuilder()
                                     .add({.mode = 1, .edit = halfScale})
                                     .add({.mode = 30, .endCode = 192, .edit = halfScale})
                                     .add({.mode = 2, .step = 3, .edit = halfScale})
                                     .add({.mode = 4, .step = 4, .edit = halfScale})
                                     .add({.mode = 8, .edit = halfScale})
                                     .add({.mode = 4, .step = 2, .edit = halfScale}));
    // The follower also takes over the scale: after mode 8 the rest reads 100 Ah, where the same
    // bytes after mode 1 give 1.25.
    for (const size_t running : {0, 2, 4}) {
        const TTimeData &before = points.at(running), &after = points.at(running + 1);
        EXPECT_TRUE(after.MainMode == before.MainMode);
        EXPECT_DOUBLE_EQ(after.Capacity, before.Capacity);
        EXPECT_DOUBLE_EQ(after.Energy, before.Energy);
        EXPECT_FLOAT_EQ(after.HCCapacity, before.HCCapacity);
    }
}

TEST(LegacyPoint, AMultiLevelPulseBecomesOnePointALevel)
{
    // The length is in units of 0.4 us, 2500 to the millisecond, so 2 ms are stored as 5000 and
    // the word is full after 26 ms.
    const auto level = [](quint16 milliseconds, quint8 range) {
        return CompiledStep{
            .type = 20,
            .ends = {{.type = 21, .oper = 5, .range = range, .work = {0, quint16(milliseconds * 2500)}}}};
    };
    std::vector<quint16> aux(8);
    // Behind the first eight words each level has a pair of current and voltage. The full count is
    // 20 A with range byte 0 and 5 A with 0x22, the quarter range.
    aux.insert(aux.end(), {65535, voltageWord(3.5), 65535, voltageWord(3.75), 0, voltageWord(4)});
    const auto points = pointsOf(
        FileBuilder({.boardType = 3,
                     .compiled = {{.type = 4}, level(2, 0), level(5, 0x22), level(10, 0), {.type = 7}}})
            .add({.number = 1, .mode = 4, .seconds = 10})
            .add({.number = 2, .mode = 20, .step = 2, .seconds = 11, .kind = 1, .aux = aux}));
    ASSERT_EQ(points.size(), 4u);
    // Step, time, voltage, current. The lengths add up from the 10 s of the point before to
    // 10.002, 10.007 and 10.017; the 11 s of the pulse's own record do not appear.
    const double expected[][4] = {{2, 10.002, 3.5, 20}, {3, 10.007, 3.75, 5}, {4, 10.017, 4, 0}};
    for (int i = 0; i < 3; ++i) {
        const TTimeData &point = points[i + 1];
        EXPECT_EQ(point.StepNum, expected[i][0]);
        EXPECT_NEAR(point.TestTime, expected[i][1], 1e-9);
        EXPECT_NEAR(point.Voltage, expected[i][2], near);
        EXPECT_NEAR(point.Current, expected[i][3], near);
    }
}

TEST(LegacyPoint, ASpectrumLeavesReportsOutAndEndsWithItsStep)
{
    const auto at = [](int number, int step, float hertz, int endCode = 17) {
        return Point{.number = number,
                     .mode = 26,
                     .step = step,
                     .endCode = endCode,
                     .kind = 4,
                     .edit = [hertz](QByteArray &record) { put(record, 77 + 12, hertz); }};
    };
    for (const int systemType : {0, 7}) {
        FileBuilder content({.systemType = systemType});
        // The record that opens a spectrum gives no frequency, so the 5 Hz of both steps drop out,
        // and end code 201 makes record 3 a report. That leaves 100 and 10 Hz for step 1 and 1 Hz
        // for step 2.
        content.add(at(1, 1, 5)).add(at(2, 1, 100)).add(at(3, 1, 7, 201)).add(at(4, 1, 10));
        content.add(at(5, 2, 5)).add(at(6, 2, 1)).records(7, 7);
        TReadDataFile file(content.save());
        std::vector<std::vector<float>> spectra;
        for (TImpedData spectrum; file.LoadNextImpData(spectrum) == 0;) {
            spectra.emplace_back();
            for (const TFRARecord &point : spectrum.FRARec)
                spectra.back().push_back(point.FRAFreq);
        }
        EXPECT_THAT(spectra, ElementsAre(ElementsAre(100, 10), ElementsAre(1))) << systemType;
    }
}

TEST(LegacyPoint, ImpedanceRecordsAreGatheredIntoSpectra)
{
    const auto at = [](int number, float hertz) {
        return Point{.number = number,
                     .mode = 26,
                     .seconds = double(number),
                     .kind = 4,
                     .edit = [hertz](QByteArray &record) {
                         putText(record, 77 + 12, packed(hertz, 0.0f, 0.25f, -0.5f));
                         put(record, 77 + 84, 0.125f);
                     }};
    };
    FileBuilder content;
    content.add(at(1, 0))
        .add(at(2, 100))
        .add(at(3, 0))
        .section()
        .add(at(4, 10))
        .records(5, 6)
        .add(at(7, 0))
        .add(at(8, 1));
    TReadDataFile file(content.save());
    // Record 1 stands for the first spectrum among the points; 2 to 4 are passed over, although a
    // new section starts between them.
    EXPECT_THAT(recordNumbers(file), ElementsAre(1, 5, 6, 7, 8));
    file.ResetFile();

    TImpedData spectrum;
    ASSERT_EQ(file.LoadNextImpData(spectrum), 0);
    ASSERT_EQ(spectrum.FRARec.size(), 2u);
    const TFRARecord last = spectrum.FRARec[1];
    EXPECT_THAT((std::array{last.FRAFreq, last.fZreal, last.fZImag, last.fCurrMag}),
                ElementsAre(10, 0.25, -0.5, 0.125));
    EXPECT_DOUBLE_EQ(spectrum.StartTime, startDate + 2.0 / 86400) << "its cell has waited since the first";
    ASSERT_EQ(file.LoadNextImpData(spectrum), 0) << "the spectrum that ends the file";
    EXPECT_EQ(spectrum.FRARec.size(), 1u);
    EXPECT_EQ(file.LoadNextImpData(spectrum), 1);
}

TEST(LegacyPoint, ASpectrumHasTheStateOfItsLastPoint)
{
    const auto at = [](int number, int cycle, float hertz, qint32 time = 0) {
        return Point{.number = number,
                     .mode = 26,
                     .step = 4,
                     .cycle = cycle,
                     .seconds = 10.0 * number,
                     .volts = 3 + 0.1 * number,
                     .ampHours = 0.01 * number,
                     .kind = 4,
                     .edit = [=](QByteArray &record) {
                         put(record, 77, time);
                         put(record, 77 + 12, hertz);
                     }};
    };
    FileBuilder content;
    content.records(1, 2).add({.number = 3, .mode = 2, .step = 3});
    // The 10 and 20 are analyzer times at 50 and 60 s of test time, so one tick is a second. The
    // 100 of record 9 comes 10 s after record 8, which makes its ticks tenths.
    content.add(at(4, 1, 0)).add(at(5, 1, 100, 10)).add(at(6, 1, 10, 20)); // in seconds
    content.add({.number = 7, .mode = 1, .cycle = 2, .seconds = 900, .volts = 5});
    content.add(at(8, 2, 0)).add(at(9, 2, 1, 100)); // in tenths
    TReadDataFile file(content.save());
    // Record 6 stores 0.06 Ah on the 10 A scale but comes after a discharge, whose 20 A double it
    // to 0.12; record 9 follows a charge and keeps 0.09. Half cycles 2 and 3 are cycles 1 and 2.
    for (const auto &[number, halfCycle, ampHours] : {std::tuple(6, 2, 0.12), {9, 3, 0.09}}) {
        TImpedData spectrum;
        ASSERT_EQ(file.LoadNextImpData(spectrum), 0);
        EXPECT_EQ(spectrum.RecNum, quint32(number));
        EXPECT_EQ(spectrum.CycleNumProc, halfCycle / 2 + halfCycle % 2);
        EXPECT_EQ(spectrum.HalfCycleNumCalc, halfCycle);
        EXPECT_NEAR(spectrum.TestTime, 10 * number, near);
        EXPECT_NEAR(spectrum.Voltage, 3 + 0.1 * number, near);
        EXPECT_NEAR(spectrum.Capacity, ampHours, near);
        EXPECT_EQ(spectrum.timeUnit, number == 6 ? 1 : 0.1);
    }
}

TEST(LegacyPoint, AnAcImpedanceRightBehindASpectrumComesAfterIt)
{
    FileBuilder content;
    for (int number = 1; number <= 3; ++number) {
        content.add({.number = number,
                     .mode = 26,
                     .seconds = number * 10.0,
                     .kind = 4,
                     .edit = [](QByteArray &record) { put(record, 77 + 12, 100.0f); }});
    }
    content.add({.number = 4, .mode = 27, .step = 2, .seconds = 40, .amps = 2}).add({.mode = 4, .step = 3});
    TReadDataFile file(content.save());
    std::vector<std::pair<size_t, long>> spectra;
    for (TImpedData spectrum; file.LoadNextImpData(spectrum) == 0;)
        spectra.emplace_back(spectrum.FRARec.size(), std::lround((spectrum.StartTime - startDate) * 86400));
    // Record 1 opens the spectrum, so two points remain, starting at 20 s; the pulse makes a
    // spectrum of one at 40 s.
    EXPECT_THAT(spectra, ElementsAre(std::pair(2, 20), std::pair(1, 40)));
}

TEST(LegacyPoint, ASpectrumThatIsBeingMeasuredLeavesTheInputsAsTheyWere)
{
    const std::vector<quint16> degrees(8, 2500);
    QByteArray input(77, 0);
    putText(input, 14, " C ");
    put(input, 29, 0.01f);
    FileBuilder content({.auxInputs = input.repeated(8)});
    content.add({.number = 1, .aux = degrees}).add({.number = 2, .mode = 26, .kind = 4, .aux = degrees});
    // Analyzer values lie from 77 on, where other records have their input words. Taken as an
    // input, this record would give 0 instead of 2500 * 0.01 = 25.
    content.add({.number = 3, .mode = 26, .kind = 4, .edit = [](QByteArray &record) {
                     put(record, 77 + 12, 1000.0f);
                 }});
    TReadDataFile file(content.save());
    for (TTimeData point; file.LoadNextTimeData(point) == 0;) {
        float value = 0;
        file.GetAuxData(0, value);
        EXPECT_NEAR(value, 25, near) << point.RecNum;
    }
}

// Three frequencies in 600 s, by an analyzer that counts tenths of a second or whole ones.
TEST(LegacyPoint, ASpectrumHasItsTimesInSecondsHoweverLongTheCellHasWaitedForTheAnalyzer)
{
    for (const int ticksPerSecond : {10, 1}) {
        for (const double waited : {0, 25, 1830}) {
            FileBuilder content;
            content.add({.number = 1, .mode = 26, .seconds = 100, .kind = 4});
            // The wait falls before the first frequency; from there on the records are 200 s
            // apart, and the analyzer counts 2000 or 200 between them. After a wait of 1830 s the
            // last record lies 2430 s behind the opening one, yet its time must be 600 s.
            for (int i = 1; i <= 3; ++i)
                content.add({.number = 1 + i,
                             .mode = 26,
                             .seconds = 100 + waited + 200 * i,
                             .kind = 4,
                             .edit = [=](QByteArray &record) {
                                 put(record, 77, qint32(200 * i * ticksPerSecond));
                                 put(record, 77 + 12, 1000.0f / float(i));
                             }});
            TReadDataFile file(content.save());
            TImpedData spectrum;
            ASSERT_EQ(file.LoadNextImpData(spectrum), 0);
            EXPECT_NEAR(spectrum.FRARec.back().TestTime * spectrum.timeUnit, 600, 1)
                << waited << " s, " << ticksPerSecond << " ticks a second";
        }
    }
}

// The voltage of a slow channel settles late.
TEST(LegacyPoint, AcImpedanceComesFromTheRecoveryDrawnBackToTheSwitch)
{
    for (const auto &[slowChannel, settled] : {std::pair(0, 3), std::pair(-1, 14)}) {
        std::vector<quint16> aux(21);
        // Sample 0, before the switch, is 3.5 V and goes last in the record. Those before settled
        // are spoilt with 6 V; the others lie on a line that meets the switch at 3.7 V. A step of
        // 0.2 V at 2 A makes 0.1 ohm.
        for (int i = 0; i < 20; ++i)
            aux[20 - i] = voltageWord(i == 0 ? 3.5 : i < settled ? 6 : 3.7 + 0.01 * i);
        FileBuilder content;
        // The pointer counts from 1, hence the minus one. The patch must come before save, which
        // writes the bytes out.
        put(content.bytes, platform::valueAt<qint32>(content.bytes, externalPointer) - 1 + slowChannelOffset,
            qint16(slowChannel));
        TReadDataFile file(content.add({.mode = 27, .amps = 2, .aux = aux})
                               .add({.mode = 2, .step = 3})
                               .add({.mode = 1})
                               .save());
        TTimeData point;
        file.LoadNextTimeData(point);
        EXPECT_NEAR(point.ACZ, 0.1, near);
        TFRARecord record;
        EXPECT_EQ(file.GetFRAData(1, record), 1);
        ASSERT_EQ(file.GetFRAData(0, record), 0);
        EXPECT_NEAR(record.fCurrMag, -2, near);

        file.ResetFile();
        THalfCycleData discharge;
        // The charge at the end completes the discharge half cycle, whose mean has this one value.
        ASSERT_EQ(file.LoadNextHalfCycleData(discharge), 0);
        EXPECT_NEAR(discharge.ACImpMean, 0.1, near);
    }
}

TEST(LegacyPoint, DcResistanceComesFromAShortPulseBetweenTwoIdleSteps)
{
    const test::Operator person;
    // The C-rate of 4 makes 0.5C a pulse of 2 A, and a comma serves as decimal point. 61 s are too
    // long, 0 is no pulse and "two" no number, so these give no resistance.
    const std::tuple<const char *, double, double> cases[] = {
        {"2,0", 10, 0.25}, {"0.5C", 10, 0.25}, {"2", 61, 0}, {"0", 10, 0}, {"two", 10, 0}};
    for (const auto &[value, seconds, ohms] : cases) {
        FileBuilder file({.steps = {{"Dischrge", "Current ", "0"},
                                    {"Dischrge", "Current ", value},
                                    {"Dischrge", "Current ", "0.0"},
                                    {"  Rest  "}}});
        file.patchHeader(0, 54, 4.f); // the C-rate
        file.add({.mode = 2, .step = 1, .volts = 4.1})
            .add({.mode = 2, .step = 2, .stepSeconds = seconds, .volts = 3.5, .amps = 2});
        // The drop from 4.1 to 3.5 V gives 0.3 ohm at 2 A, the return to 3.9 V 0.2; their mean is
        // 0.25. It is read from the rest behind the third step.
        file.add({.mode = 2, .step = 3, .volts = 3.9}).add({.mode = 4, .step = 4});
        EXPECT_NEAR(pointsOf(file).at(3).DCIR, ohms, near) << value;
    }
    EXPECT_TRUE(test::eventually([&] { return person.seen().size() == 1; }));
}

TEST(LegacyPoint, LoopsAreCountedUp)
{
    FileBuilder content;
    // The record holds the loops left. The first 0 comes before a loop has begun and counts 0;
    // then 2, 1 and 0 left become 1, 2 and 3, and the new 2 starts again at 1.
    for (const quint16 left : {0, 2, 1, 0, 2})
        content.add({.edit = [left](QByteArray &record) { put(record, 175, left); }});
    TReadDataFile file(content.save());
    std::vector<int> counts;
    for (TTimeData point; file.LoadNextTimeData(point) == 0;)
        counts.push_back(file.GetLoopCount(false)[1]);
    EXPECT_THAT(counts, ElementsAre(0, 1, 2, 3, 1));
    EXPECT_EQ(file.GetLoopCount(true)[1], 2);
}

TEST(LegacyPoint, ModeTexts)
{
    const TReadDataFile file(FileBuilder().save());
    // Mode, end code, flags. An end code can win over the mode: 192 makes S of mode 26, and 193
    // makes ED of mode 9 but O of mode 25. In mode 21 the flags decide.
    const std::tuple<int, int, int, const char *> cases[] = {
        {9, 193, 0, "ED"}, {21, 0, 6, "SBw\t"}, {21, 0, 0, "DIG\t"}, {26, 0, 4, "FRA"},
        {26, 192, 0, "S"}, {25, 193, 0, "O"},   {0, 0, 0, "P"}};
    for (const auto &[mode, end, flags, text] : cases)
        EXPECT_EQ(file.GetModeString(1, mode, end, flags), text);
}

TEST(LegacyPoint, VariablesAndFlagsLastUntilTheNextExtension)
{
    // With the second entry that makes 468 bytes, so the extension spans two chunks, which have to
    // be joined before the entries can be read.
    const QByteArray variables = entry(3, QByteArray(56, 0) + packed(15.0f).repeated(100));
    for (const int type : {0, 1, 3, 7}) {
        TReadDataFile file(FileBuilder({.systemType = type})
                               .add({.extension = variables + entry(5, packed(5))})
                               .records(2, 4)
                               .save());
        TTimeData point;
        TAllTimeData all;
        // The extension hangs on the record before, so a seek past it must still pick up its
        // variables and flags.
        file.SeekToRecNum(2);
        ASSERT_EQ(file.LoadNextTimeData(point, all), 0);
        EXPECT_EQ(all.VarData[14], 15) << type;
        float value = 0;
        EXPECT_EQ(file.GetVARdata(16, value), 1);
        // The flags are 5, bits 0 and 2. 66 falls on bit 2 again, while 256 and -64 lie outside
        // and read as 0, not as bit 0.
        for (const auto &[bit, set] : {std::pair(0, 1), {1, 0}, {66, 1}, {256, 0}, {-64, 0}})
            EXPECT_EQ(TReadDataFile::ValOfGlobFlag(point.GlobFlags, bit), set) << bit;

        EXPECT_TRUE(pointsOf(file).back().IsLastDP);
        file.ResetFile();
        EXPECT_FALSE(pointsOf(file).front().IsLastDP);
    }
}
