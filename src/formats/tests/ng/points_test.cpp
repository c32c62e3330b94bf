/*
 * Checks what the reader makes of NG points: converted readings, values carried from point to
 * point, impedance spectra and half-cycle summaries. Each test builds its bytes with NgFile,
 * mostly opens them as an OpenFile and compares what comes out. An open file keeps its position,
 * so successive next() calls deliver successive points. The half-cycle tests compare the summaries
 * with the number of every single point, for which halfCycleNumbers() rewinds the file.
 */
#include "formats/tests/ng/ngfile.h"

using namespace formats;
using namespace test;
using testing::ElementsAre;

TEST(NgPoints, ConvertsRawReadings)
{
    Image point = NgPoint{.number = 7,
                          .mode = 0x0102,
                          .step = 3,
                          .endCode = 140,
                          .cycle = 12,
                          .volts = 3.7,
                          .current = 5000,
                          .state = discharging | 2}
                      .bytes();
    // The counters sum raw current times microseconds on the scale of the largest range. There
    // 5000 bits of discharge are 1 A, which makes 1 Ah in an hour of 3'600'000'000 µs, while the
    // same 5000 as a reading in range 2 is only 0.1 A.
    point.put<quint64>(38, 5000 * 3'600'000'000ULL).put<quint64>(48, 10000 * 3'600'000'000ULL);
    // Energy also multiplies by the raw voltage span, so 30000 (3 V) over that hour gives 3 Wh.
    // The negative counter needs its sign continued above the low 64 bits, hence the -1 at 78.
    point.put<quint64>(58, 5000 * 3'600'000'000ULL * 30000)
        .put<qint64>(70, -5000 * 3'600'000'000LL * 10000)
        .put<qint32>(78, -1);
    // The first raw() has appended its copy before point is changed for the second, since the
    // object of a member call is evaluated before the arguments.
    OpenFile file(NgFile().raw(point).raw(point.put<quint16>(28, 2).put<quint16>(16, 4)));

    const TTimeData p = file.next().TimeData;
    // Mode 0x0102 comes back as its low byte 2, and end code 140 as 129.
    EXPECT_THAT(
        (std::array<qint64, 7>{p.RecNum, p.CycleNumProc, p.StepNum, p.Mode, p.EndCode, p.Range, p.MainMode}),
        ElementsAre(7, 12, 3, 2, 129, 2, 'D'));
    EXPECT_THAT((std::array{p.DPtTime, p.TestTime, p.StepTime}), ElementsAre(sampleDate + 7, 70, 2.5));
    EXPECT_THAT((std::array<double, 6>{p.Voltage, p.Current, p.Capacity, p.HCCapacity, p.Energy, p.HCEnergy}),
                testing::Pointwise(testing::DoubleNear(1e-5), std::array<double, 6>{3.7, 0.1, 1, 2, 3, -1}));

    // With neither charging nor discharging in the state, the current is 0 although 5000 is
    // stored. The point keeps the main mode D and with it the discharge scale; on the charge scale
    // its capacity would be halved.
    const TTimeData rest = file.next().TimeData;
    EXPECT_EQ(rest.Current, 0);
    EXPECT_EQ(rest.Capacity, p.Capacity);
    EXPECT_EQ(rest.MainMode, u'D');
    EXPECT_EQ(file.GetProgress(), 100);

    // With 0 at offset 414 of the channel the range is 4, whatever the state bits say; 3 would
    // otherwise choose the largest range.
    OpenFile singleRange(
        NgFile({.channel = ngChannel().put<quint16>(414, 0)}).point({.state = charging | 3}));
    EXPECT_EQ(singleRange.next().TimeData.Range, 4);
}

TEST(NgPoints, GivesTheScopeTraceCalibratedAndOldestFirst)
{
    // Byte 99 is the index of the newest of 20 samples in a ring, so that entry 5 is the oldest
    // and entry 4 the newest.
    Image point = NgPoint{}.bytes().put<quint8>(99, 4);
    point.put<quint16>(110 + 2 * 5, 20100).put<quint16>(150 + 2 * 5, 495).put<quint16>(150 + 2 * 4, 60000);
    OpenFile file(NgFile({.steps = xmlStep("Charge") + xmlStep("AMLP") + xmlStep("End")})
                      .raw(point)
                      .point({2, 1, 2})
                      .point({3, 1, 3}));
    const TScopeTrace trace = file.next().ScopeTrace;
    ASSERT_EQ(trace.Samples, 20);
    // Entry 5 is corrected to 20100 - 100 = 20000, which is 1 V, and 2 * 495 + 10 = 1000, which is
    // 1e-4 A in range 4.
    EXPECT_NEAR(trace.Reading[0].Voltage, 1, 1e-5);
    EXPECT_NEAR(trace.Reading[0].Current, 1e-4, 1e-9);
    // Corrections are held within 16 bits: the newest voltage, 0 - 100, stays at 0 and so at -1 V,
    // and 2 * 60000 + 10 stops at 65535, the full scale of range 4.
    EXPECT_EQ(trace.Reading[19].Voltage, -1);
    EXPECT_FLOAT_EQ(trace.Reading[19].Current, 0.0065535F);
    // Neither the point in the AMLP step nor the one in the step behind it gives any samples.
    EXPECT_EQ(file.next().ScopeTrace.Samples, 0);
    EXPECT_EQ(file.next().ScopeTrace.Samples, 0);
}

TEST(NgPoints, CarriesExtendedValuesOn)
{
    // The unknown type 99 with its odd length must be stepped over for the items behind it to be
    // found. Of the 100 floats in the type 3 item only the first 50 are taken; offset 196 is the
    // last of these.
    const QByteArray items = item(99, "odd") + item(3, Image(400).put<float>(196, 50))
                             + item(5, packed<quint64>({1ULL << 63})) + item(6, packed<float>({25, 40}));
    OpenFile file(NgFile()
                      .point({.number = 1, .items = items})
                      .point({.number = 2, .items = item(3, packed<float>({1.5}))})
                      .points(3, 3));
    file.next();
    file.next();
    // Point 3 has no items and shows what is left: point 2 replaced only the first value, so the
    // 50 at index 49, the flags and the humidity are still those of point 1.
    const TAllTimeData last = file.next();
    EXPECT_EQ(last.VarData[0], 1.5);
    EXPECT_EQ(last.VarData[49], 50);
    EXPECT_EQ(last.TimeData.HasVarData, 50);
    EXPECT_EQ(last.TimeData.GlobFlags, 1ULL << 63);
    EXPECT_EQ(last.TimeData.HasGlobFlags, 64);
    EXPECT_EQ(last.EVChamberData.Hum, 40);
}

TEST(NgPoints, MeasuresAcImpedance)
{
    // The raw 40000 is read on the voltage scale, 40000 * 0.1 mV - 1 V = 3 V, and appears as
    // fVoltMag.
    const QByteArray measured =
        item(7, Image(46).put<quint16>(0, 40000).put<quint16>(42, 10000).put<qint16>(44, 500));
    OpenFile file(NgFile()
                      .point({.mode = 27, .state = 3, .items = measured})
                      .point({.number = 2, .mode = 28, .state = 3, .items = measured}));
    // The same item gives 0.025 in mode 27 and -0.05 in mode 28, so the sign and scale of ACZ
    // depend on the mode.
    EXPECT_NEAR(file.next().TimeData.ACZ, 0.025, 1e-6);
    const TAllTimeData second = file.next();
    EXPECT_NEAR(second.TimeData.ACZ, -0.05, 1e-6);
    EXPECT_EQ(second.TimeData.FRAExpNum, 2);
    ASSERT_EQ(second.FRAData.size(), 1U);
    EXPECT_EQ(second.FRAData[0].FRAFreq, 1000);
    EXPECT_NEAR(second.FRAData[0].fVoltMag, 3, 1e-5);
}

TEST(NgPoints, CollectsSpectraIncludingOneThatEndsTheFile)
{
    NgFile bytes;
    // This item holds two results; the second is all zeros but still counts as a record.
    bytes.points(1, 1).point({.number = 2, .step = 2, .items = item(8, impedanceResult(1000) + Image(128))});
    // The two extra bytes make the first item 130 bytes long, no multiple of 128, and it is
    // dropped as a whole. The spectrum therefore has the records 1000, 0 and 10.
    bytes.point(
        {.number = 3, .step = 2, .items = item(8, impedanceResult(1) + "xx") + item(8, impedanceResult(10))});
    // Point 4 has another step and ends the spectrum. The last one has no point behind it, so the
    // end of the file must complete it.
    bytes.point({.number = 4, .step = 3})
        .point({.number = 5, .step = 4, .items = item(8, impedanceResult(5))});
    OpenFile file(bytes);
    const std::vector<TImpedData> spectra = file.spectra();
    ASSERT_EQ(spectra.size(), 2U);
    // The record number is that of the last point, the start time that of the first.
    EXPECT_EQ(spectra[0].RecNum, 3U);
    EXPECT_EQ(spectra[0].StartTime, sampleDate + 2);
    ASSERT_EQ(spectra[0].FRARec.size(), 3U);
    EXPECT_EQ(spectra[0].FRARec[1].FRAFreq, 0);
    const TFRARecord r = spectra[0].FRARec[2];
    // The stored time of 99.6 comes back as 100.
    EXPECT_THAT(
        (std::array{float(r.TestTime), r.FRAFreq, r.fZreal, r.fZImag, r.fVoltMag, r.fCurrMag, r.TestVoltage}),
        ElementsAre(100, 10, 0.5, -0.25, 0.01F, 0.02F, 4));
    EXPECT_EQ(spectra[1].FRARec.at(0).FRAFreq, 5);
}

TEST(NgPoints, ASpectrumHasTheStateOfItsLastPoint)
{
    NgFile bytes;
    bytes.point({1, 1, 1}).point({2, 2, 3}).point({3, 4, 4, 0, 1, 3.0});
    bytes.point({.number = 4, .step = 5, .cycle = 1, .volts = 3.2, .items = item(8, impedanceResult(10))});
    // The spectrum is complete only when this point has been read, which already belongs to cycle
    // 2 at 3.9 V. None of that may get into the spectrum, which keeps cycle 1, 40 s and 3.2 V.
    bytes.point({5, 1, 1, 0, 2, 3.9});
    const std::vector<TImpedData> spectra = OpenFile(bytes).spectra();
    ASSERT_EQ(spectra.size(), 1U);
    EXPECT_EQ(spectra[0].HalfCycleNumCalc, 2);
    EXPECT_EQ(spectra[0].CycleNumProc, 1);
    EXPECT_EQ(spectra[0].TestTime, 40);
    EXPECT_NEAR(spectra[0].Voltage, 3.2, 1e-4);
}

TEST(NgPoints, ASpectrumThatGoesOnOutdatesItsBeginning)
{
    const auto measured = [](quint32 number) {
        return NgPoint{.number = number, .step = 5, .items = item(8, impedanceResult(number))};
    };
    NgFile bytes;
    OpenFile file(bytes.point(measured(1)));
    EXPECT_EQ(file.spectra().size(), 1U);
    EXPECT_FALSE(file.isOutdated());
    // The first spectrum was delivered because the file ended there. When the same step goes on, a
    // spectrum comes out again and the file reports itself outdated, as the one handed out before
    // was only a beginning.
    OpenFile::growTo(bytes.point(measured(2)));
    EXPECT_EQ(file.spectra().size(), 1U);
    EXPECT_TRUE(file.isOutdated());
}

TEST(NgPoints, NamesSubroutineLevelsAndCountsLoops)
{
    const auto level = [](quint16 depth) {
        return NgSection{.chanData = Image(512).put<quint16>(352, depth)};
    };
    NgFile bytes;
    bytes.point({1, 4, 3}).section(level(1)).point({2, 4, 2}).section(level(2)).point({3, 4, 1});
    bytes.section(level(1)).point({4, 4, 3}).section(level(0)).point({5, 4, 4}).section(level(9999));
    bytes.raw(NgPoint{6}.bytes().put<quint16>(32, 4)).raw(NgPoint{7}.bytes().put<quint16>(32, 3));
    OpenFile file(bytes);
    // Each level adds its step to those of the levels above: step 3 calls level 1, whose step 2
    // calls level 2, giving 3.2.1. Back in level 1 the text is shortened to 3.3. The impossible
    // depth 9999 counts as no level at all.
    for (const char *text : {"3", "3.2", "3.2.1", "3.3", "4", "1", "1"})
        EXPECT_EQ(file.next().TimeData.SubLevelStr, text);
    EXPECT_THAT(file.GetLoopCount(false), ElementsAre(0, 2, 0, 0));
    EXPECT_THAT(file.GetLoopCount(true), ElementsAre(0, 3, 0, 0));
}

TEST(NgPoints, HaveTheirOwnModeTexts)
{
    struct Case {
        quint8 mode, endCode;
        quint16 flags;
        const char *text;
    };
    OpenFile file{NgFile()};
    // The mode alone does not decide: 26 is FRA with flags 4, but WFD with end code 192, and 21
    // has three texts depending on the flags.
    for (const Case &c :
         {Case{21, 0, 0x106, "SBw\t"}, Case{21, 0, 7, "SBr\t"}, Case{21, 0, 0, "DIG\t"},
          Case{25, 0, 0, "WFC"}, Case{26, 0, 4, "FRA"}, Case{26, 192, 0, "WFD"}, Case{0, 193, 0, "O"}})
        EXPECT_EQ(file.GetModeString(NGFile, c.mode, c.endCode, c.flags), c.text);
}

namespace {

// Gives one number for each point. The file is rewound first, because halfCycles() has usually
// read it to the end, and the number is fetched after its point, since it refers to the point
// loaded last.
std::vector<int> halfCycleNumbers(OpenFile &file)
{
    std::vector<int> numbers;
    qint32 number = 0;
    file.ResetFile();
    for (TTimeData point; file.LoadNextTimeData(point) == Delivered; numbers.push_back(number))
        file.LoadCycleNum(number);
    return numbers;
}

} // namespace

TEST(NgHalfCycles, SummarisesAcrossARestartUpToTheEndOfTheTest)
{
    const QByteArray measured = item(7, Image(46).put<quint16>(42, 10000).put<qint16>(44, 500));
    NgFile bytes;
    bytes.point({1, 1, 1, 0, 1, 3.0}).point({2, 1, 1, 1, 1, 4.0});
    // VEnd1 is to be the 3.9 V of point 4, not the 3.95 V of point 3, and VEnd2 the 3.8 V of point
    // 5, the last one before the discharge. The new section in between must not end the half
    // cycle.
    bytes.point({3, 4, 2, 129, 1, 3.95})
        .point({4, 0x0104, 2, 0, 1, 3.9})
        .point({5, 4, 2, 0, 1, 3.8})
        .section();
    bytes.point({6, 2, 3, 0, 1, 3.6}).point({7, 2, 3, 0, 1, 2.5});
    bytes.point({.number = 8,
                 .mode = 27,
                 .step = 4,
                 .state = 3,
                 .items = measured + item(3, Image(200).put<float>(196, 50))});
    bytes.point({9, 0, 5, 193}).section();
    OpenFile file(bytes);
    const std::vector<THalfCycleData> halves = file.halfCycles();
    ASSERT_EQ(halves.size(), 2U);
    const THalfCycleData &c = halves[0], &d = halves[1];
    EXPECT_EQ(c.RecNum, 5U);
    // The points count no charge or energy, and MeanV equals VEnd here.
    EXPECT_THAT((std::array{c.VStart, c.MeanV, c.VEnd, c.VEnd1, c.VEnd2, d.VStart, d.VEnd, d.ACImpMean}),
                testing::Pointwise(testing::FloatNear(1e-4F),
                                   std::array{3.F, 4.F, 4.F, 3.9F, 3.8F, 3.6F, 2.5F, 0.025F}));
    EXPECT_EQ(d.HCMode, TModeType::D);
    EXPECT_EQ(d.VarData[49], 50);
    EXPECT_THAT(halfCycleNumbers(file), ElementsAre(0, 0, 0, 0, 0, 1, 1, 1, 1));
}

TEST(NgHalfCycles, ClosesDischargeOnlyCyclesFromTheSecondOnWithTheirDcir)
{
    const auto discharge = [](const char *amps) { return xmlStep("Dischrge", "Current ", amps); };
    NgFile bytes(
        {.steps = discharge("0") + discharge("2,0") + discharge("0") + xmlStep("Rest") + xmlStep("End")});
    // The DCIR follows from the pulse in step 2: raw 10000 in the largest range is 2 A, and the
    // voltage falls from 4.0 to 3.8 V, so 0.2 V / 2 A = 0.1 ohm.
    bytes.point({1, 2, 1, 0, 1, 4.0})
        .point({2, 2, 2, 0, 1, 3.8, 10000, discharging | 3})
        .point({3, 2, 3, 0, 1, 4.0});
    bytes.point({4, 4, 4, 0, 1}).point({5, 2, 1, 0, 2}).point({6, 2, 1, 0, 2}).point({7, 0, 5, 193, 2});
    OpenFile file(bytes);
    const std::vector<THalfCycleData> halves = file.halfCycles();
    ASSERT_EQ(halves.size(), 2U);
    EXPECT_EQ(halves[0].RecNum, 4U);
    EXPECT_NEAR(halves[0].DCIRMean, 0.1, 1e-5);
    // A cycle without a charge still uses up two numbers. A summary has the number reached after
    // its closing, so the second one has 4 while its points have 2.
    EXPECT_EQ(halves[1].HalfCycleNumCalc, 4);
    EXPECT_THAT(halfCycleNumbers(file), ElementsAre(0, 0, 0, 0, 2, 2, 2));
}

TEST(NgHalfCycles, TakesAWaveformSectionAsAWholeCycle)
{
    // The 1 in byte 351 marks the section as a waveform. As a whole cycle it moves the number on
    // by two, so the point behind it has 2.
    NgFile bytes({.chanData = Image(512).put<quint8>(351, 1)});
    OpenFile file(bytes.point({1, 25}).point({2, 26}).section().point({3, 4, 2}));
    const std::vector<THalfCycleData> halves = file.halfCycles();
    ASSERT_EQ(halves.size(), 1U);
    EXPECT_EQ(halves[0].HalfCycleNumCalc, 2);
    EXPECT_THAT(halfCycleNumbers(file), ElementsAre(0, 0, 2));
}

// For 9 minutes current flows behind the last record before the stop.
TEST(NgHalfCycles, LoseNoTimeByASuspension)
{
    NgFile bytes;
    // The minutes go into both the test time and the step time.
    const auto add = [&](quint32 number, quint16 mode, quint16 endCode, quint64 minutes) {
        constexpr quint64 minute = 60'000'000;
        bytes.raw(NgPoint{.number = number, .mode = mode, .endCode = endCode, .current = 10000}
                      .bytes()
                      .put<quint64>(82, minutes * minute)
                      .put<quint64>(90, minutes * minute));
    };
    add(1, 1, 0, 0);
    add(2, 1, 1, 10);
    add(3, 130, 192, 19);
    add(4, 1, 0, 19);
    add(5, 1, 129, 29);
    const std::vector<THalfCycleData> halves =
        OpenFile(bytes.point({.number = 6, .mode = 2, .step = 3})).halfCycles();
    ASSERT_EQ(halves.size(), 1U);
    // 10 minutes up to record 2, 9 up to the stop and 10 after it. Taking only the time between
    // charging records would lose the middle part.
    EXPECT_NEAR(halves[0].TimeAct, 29, 1e-3);
}

TEST(NgHalfCycles, AWaveformEndsTheChargeBeforeItOnce)
{
    const QByteArray steps = xmlStep("Charge") + xmlStep("Waveform", "", "", tag("Option2", "Y"))
                             + xmlStep("Rest") + xmlStep("End");
    NgFile bytes({.steps = steps});
    // Every section repeats the steps, as the default would replace the procedure by
    // cyclingSteps().
    bytes.point({1, 1, 1}).section({.steps = steps, .chanData = Image(512).put<quint8>(351, 1)});
    // The change between modes 25 and 26 inside the waveform must not end anything; the charge
    // ends once, at point 1, and the waveform at point 4.
    bytes.point({2, 25, 2}).point({3, 26, 2}).point({4, 25, 2}).section({.steps = steps}).point({5, 4, 3});
    const std::vector<THalfCycleData> halves = OpenFile(bytes).halfCycles();
    ASSERT_EQ(halves.size(), 2U);
    EXPECT_EQ(halves[0].RecNum, 1U);
    EXPECT_EQ(halves[1].RecNum, 4U);
}

TEST(NgHalfCycles, KeepsAReversePulseWithinItsHalfCycle)
{
    const auto pulse = [](const char *third) {
        return xmlStep("Dischrge", "", "", tag("Option2", "Y") + tag("Option3", third));
    };
    // Step 2 discharges, but with Option2 and Option3 set it is a pulse inside the charge. Only
    // the plain discharge of point 4 ends that half cycle, so its last record is 3.
    NgFile bytes({.steps = xmlStep("Charge") + pulse("Y") + xmlStep("Dischrge") + xmlStep("End")});
    OpenFile file(bytes.point({1, 1, 1}).point({2, 2, 2}).point({3, 4, 2}).point({4, 2, 3}));
    const std::vector<THalfCycleData> halves = file.halfCycles();
    ASSERT_EQ(halves.size(), 1U);
    EXPECT_EQ(halves[0].RecNum, 3U);
}
