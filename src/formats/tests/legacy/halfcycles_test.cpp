#include "formats/datafile/cycles/halfcycles.h"
#include "formats/tests/legacy/legacyfile.h"

using namespace formats;
using namespace test::legacy;
using testing::ElementsAre;
using enum TModeType;

namespace {

constexpr double near = 1e-3;

std::vector<THalfCycleData> summariesOf(const FileBuilder &content)
{
    TReadDataFile file(content.save());
    std::vector<THalfCycleData> summaries;
    for (THalfCycleData summary; file.LoadNextHalfCycleData(summary) == 0;)
        summaries.push_back(summary);
    return summaries;
}

// "C1@4": a charge with the number 1, whose last record is 4.
QStringList outlineOf(const FileBuilder &content)
{
    QStringList outline;
    for (const THalfCycleData &summary : summariesOf(content))
        outline << QString("%1%2@%3")
                       .arg("CD"[int(summary.HCMode)])
                       .arg(summary.HalfCycleNumCalc)
                       .arg(summary.RecNum);
    return outline;
}

std::vector<int> numberingOf(const FileBuilder &content)
{
    TReadDataFile file(content.save());
    std::vector<int> numbers;
    qint32 number = 1; // as programs begin
    for (TTimeData point; file.LoadNextTimeData(point) == 0; numbers.push_back(number))
        file.LoadCycleNum(number);
    return numbers;
}

// One record for each of the steps `run`, in the mode of that step's type.
FileBuilder running(const std::vector<Step> &steps, const std::vector<int> &run)
{
    const QHash<QByteArray, int> modes = {{"Dischrge", 2}, {"  Rest  ", 4}};
    FileBuilder file({.steps = steps});
    int number = 0;
    for (const int step : run)
        file.add({.number = ++number, .mode = modes.value(steps[step - 1].type, 1), .step = step});
    return file;
}

} // namespace

TEST(HalfCycles, SumUpAChargeAndADischargeWithTheirRests)
{
    FileBuilder file;
    file.add({.number = 1, .mode = 4, .step = 2, .endCode = 129, .volts = 2});
    file.add({.number = 2, .seconds = 60, .volts = 3, .amps = 2});
    file.add({.number = 3, .endCode = 132, .seconds = 240, .volts = 4, .amps = 1, .ampHours = 0.5});
    file.add({.number = 4, .mode = 4, .step = 2, .endCode = 129, .seconds = 300, .volts = 3.9});
    file.add({.number = 5, .mode = 4, .step = 4, .endCode = 129, .seconds = 360, .volts = 3.8});
    file.add({.number = 6, .mode = 2, .step = 3, .seconds = 360, .volts = 3.7, .amps = 1});
    file.add({.number = 7, .mode = 2, .step = 3, .endCode = 34, .seconds = 400, .volts = 3.6, .amps = 3});
    file.add({.number = 8,
              .mode = 2,
              .step = 3,
              .endCode = 33,
              .seconds = 420,
              .volts = 3.7,
              .amps = 1,
              .ampHours = 0.25});
    file.add({.number = 9, .seconds = 420, .volts = 3.2, .extension = entry(3, packed(8.0f))});
    file.add({.number = 10, .mode = 2, .step = 3, .seconds = 480});

    const auto summaries = summariesOf(file);
    EXPECT_THAT(outlineOf(file), ElementsAre("C1@5", "D2@8", "C3@9"));
    const THalfCycleData &c = summaries.at(0), &d = summaries.at(1);
    const std::pair<double, double> expected[] = {
        {c.VStart, 3},
        {c.VEnd, 4},
        {c.VEnd1, 3.9},
        {c.VEnd2, 3.8},
        {c.IEnd, 1},
        {c.Capacity, 0.5},
        {c.MeanV, 4},
        {c.MeanI, 1},
        {c.MeanR, 4},
        {c.TimeAct, 3},
        {c.TimeTot, 6},
        {c.HalfCycleTime, 6},
        {d.VStart, 3.7},
        {d.Capacity, 0.25},
        {d.VEnd1, 0},
        {d.PulseRMean, 0.05},
        {d.TimeTot, 1},
        {d.VarData[0], 8},
        {summaries.at(2).VStart, 3.2},
        {summaries.at(2).VEnd1, 0},
    };
    for (size_t i = 0; i < std::size(expected); ++i)
        EXPECT_NEAR(expected[i].first, expected[i].second, near) << "pair " << i;
    EXPECT_THAT(numberingOf(file), ElementsAre(1, 1, 1, 1, 1, 2, 2, 2, 3, 4));
}

TEST(HalfCycles, AddUpWhatTheirStepsCount)
{
    struct Case {
        const char *options; // of the second step
        double begin, end;   // of its counter
    };
    for (const Case &c : {Case{"NNN", 0, 0.5}, {"NYN", 2, 2.5}, {"NNN", 2, 2.5}, {"NNN", 1.99999, 2.5}}) {
        FileBuilder file({.steps = {{" Charge "}, {.type = " Charge ", .options = c.options}, {"Dischrge"}}});
        file.add({.number = 1})
            .add({.number = 2, .endCode = 129, .ampHours = 2})
            .add({.number = 3, .step = 2, .ampHours = c.begin})
            .add({.number = 4, .step = 2, .endCode = 129, .ampHours = c.end})
            .add({.number = 5, .mode = 2, .step = 3})
            .add({.number = 6, .mode = 2, .step = 3, .endCode = 129, .ampHours = 1})
            .add({.number = 7});
        const auto summaries = summariesOf(file);
        EXPECT_NEAR(summaries.at(0).Capacity, 2.5, near) << c.options << c.begin;
        EXPECT_NEAR(summaries.at(1).Capacity, 1, near);
    }
}

// In a regime the test time goes on from the line before. The rest behind the charge records nothing.
TEST(HalfCycles, CountNoTimeBeforeTheFirstRecordOfATestOrStep)
{
    FileBuilder file;
    file.add({.number = 1, .seconds = 360'000, .volts = 4, .amps = 1})
        .add({.number = 2, .endCode = 129, .seconds = 367'200, .volts = 4, .amps = 1})
        .add({.number = 3, .mode = 2, .step = 3, .seconds = 400'000, .volts = 3, .amps = 1})
        .add({.number = 4, .mode = 2, .step = 3, .endCode = 129, .seconds = 403'600, .volts = 3, .amps = 1})
        .add({.number = 5, .seconds = 403'600});
    const auto summaries = summariesOf(file);
    EXPECT_NEAR(summaries.at(0).TimeAct, 120, near);
    EXPECT_NEAR(summaries.at(0).TimeTot, 40'000 / 60.0, near);
    EXPECT_NEAR(summaries.at(0).MeanV, 4, near);
    EXPECT_NEAR(summaries.at(1).TimeAct, 60, near);
}

// The rest between them records nothing.
TEST(HalfCycles, CountStepsThatRecordOnlyTheirEnd)
{
    constexpr double begin = 360'000, end = begin + 600 + 3600 + 900;
    FileBuilder file;
    file.add(
        {.number = 1, .endCode = 129, .seconds = begin + 600, .stepSeconds = 600, .volts = 4, .amps = 1});
    Point discharge{.number = 2, .mode = 2, .step = 3, .endCode = 129, .seconds = end};
    discharge.stepSeconds = 900;
    discharge.volts = 3;
    file.add(discharge).add({.number = 3, .seconds = end});
    const auto summaries = summariesOf(file);
    EXPECT_NEAR(summaries.at(0).TimeAct, 10, near);
    EXPECT_NEAR(summaries.at(0).MeanV, 4, near);
    EXPECT_NEAR(summaries.at(1).TimeAct, 15, near);
    EXPECT_NEAR(summaries.at(1).MeanV, 3, near);
}

TEST(HalfCycles, MeansOfADischargeLeaveItsChargingPulsesOut)
{
    FileBuilder file({.steps = {{.type = "Dischrge", .options = "NYN"},
                                {.type = " Charge ", .options = "NYY"},
                                {"  End   "}}});
    file.add({.number = 1, .mode = 2, .step = 1, .volts = 3.7, .amps = 1})
        .add({.number = 2, .mode = 2, .step = 1, .endCode = 129, .seconds = 480, .volts = 3.7, .amps = 1})
        .add({.number = 3, .mode = 1, .step = 2, .seconds = 480, .volts = 3.7, .amps = 1})
        .add({.number = 4, .mode = 1, .step = 2, .endCode = 129, .seconds = 600, .volts = 3.7, .amps = 1})
        .add({.number = 5, .mode = 7, .step = 3, .endCode = 193, .seconds = 600});
    const THalfCycleData discharge = summariesOf(file).at(0);
    EXPECT_NEAR(discharge.MeanV, 3.7, near);
    EXPECT_NEAR(discharge.TimeAct, 10, near);
}

// Where the range is 20 A, the converter's last digits stray by less than 2 mA.
TEST(HalfCycles, AnEmptyPlaceHasNoPulseResistance)
{
    FileBuilder file({.steps = {{"Dischrge"}, {" Charge "}}});
    file.add({.number = 1, .mode = 2, .endCode = 34, .volts = 3.001, .amps = 0.0015})
        .add({.number = 2, .mode = 2, .endCode = 33, .seconds = 1, .volts = 3, .amps = 0.0005})
        .add({.number = 3, .mode = 2, .endCode = 34, .seconds = 2, .volts = 3, .amps = 0.03})
        .add({.number = 4, .mode = 2, .endCode = 33, .seconds = 3, .volts = 3.001, .amps = 0.01})
        .add({.number = 5, .step = 2, .seconds = 3});
    const THalfCycleData discharge = summariesOf(file).at(0);
    EXPECT_NEAR(discharge.PulseRFirst, 0.05, 0.01) << "of the small pulse behind the first";
    EXPECT_NEAR(discharge.PulseRMean, 0.05, 0.01);
}

// Its one record becomes a point for each level.
TEST(HalfCycles, APulseWithSeveralLevelsCountsOnce)
{
    const CompiledStep level{.type = 19, .ends = {{.type = 21, .oper = 5, .work = {0, 2500}}}};
    FileBuilder file({.boardType = 3,
                      .steps = {{"Pls Chg "}, {"Pls Chg "}, {"Dischrge"}},
                      .compiled = {level, level, {.type = 2}}});
    file.add({.number = 1, .mode = 19, .endCode = 129, .ampHours = 0.5, .kind = 1})
        .add({.number = 2, .mode = 2, .step = 3});
    EXPECT_NEAR(summariesOf(file).at(0).Capacity, 0.5, near);
}

TEST(HalfCycles, CurrentFlowsUntilASuspension)
{
    FileBuilder file({.steps = {{" Charge "}, {"Dischrge"}}});
    file.add({.number = 1, .volts = 4, .amps = 1})
        .add({.number = 2, .mode = 30, .endCode = 192, .seconds = 600, .volts = 3.5, .ampHours = 0.5})
        .add({.number = 3, .seconds = 600, .volts = 4, .amps = 1, .ampHours = 0.5})
        .add({.number = 4, .endCode = 129, .seconds = 1200, .volts = 4, .amps = 1, .ampHours = 1})
        .add({.number = 5, .mode = 2, .step = 2, .seconds = 1200});
    const THalfCycleData charge = summariesOf(file).at(0);
    EXPECT_NEAR(charge.TimeAct, 20, near);
    EXPECT_NEAR(charge.MeanV, 4, near);
    EXPECT_NEAR(charge.Capacity, 1, near);
}

TEST(HalfCycles, ASuspensionMayBeTheFirstRecordOfItsStep)
{
    FileBuilder file({.steps = {{" Charge "}, {" Charge "}, {"Dischrge"}}});
    file.add({.number = 1, .endCode = 129, .ampHours = 1})
        .add({.number = 2, .mode = 30, .step = 2, .endCode = 192, .ampHours = 0.5})
        .add({.number = 3, .step = 2, .endCode = 129, .ampHours = 0.75})
        .add({.number = 4, .mode = 2, .step = 3});
    EXPECT_NEAR(summariesOf(file).at(0).Capacity, 1.75, near);
}

TEST(HalfCycles, AReversePulseDoesNotEndOne)
{
    const std::vector<Step> steps = {{.type = " Charge ", .options = "NyY"},
                                     {.type = "Dischrge", .options = "NyY"},
                                     {"Dischrge"},
                                     {.type = " Charge ", .options = "NyN"},
                                     {"  Rest  "}};
    EXPECT_THAT(outlineOf(running(steps, {1, 2, 1, 2, 1, 3, 3})), ElementsAre("C1@5"));
    EXPECT_THAT(outlineOf(running(steps, {1, 2, 4, 3, 5, 3, 5, 3})), ElementsAre("C1@3"));
}

TEST(HalfCycles, TheEndOfTheTestEndsOneOnlyInTheLastSection)
{
    const Point end{.number = 3, .mode = 7, .step = 5, .endCode = 193};
    EXPECT_THAT(outlineOf(FileBuilder().records(1, 2).add(end)), ElementsAre("C1@2"));
    EXPECT_THAT(outlineOf(FileBuilder().records(1, 2).add(end).section()), ElementsAre());
    EXPECT_THAT(numberingOf(FileBuilder().records(1, 2).add(end)), ElementsAre(1, 1, 1));
}

TEST(HalfCycles, ATestThatGoesOnAfterItsEndOutdatesTheHalfCycleThatEndedThere)
{
    const auto tested = FileBuilder().records(1, 2).add({.number = 3, .mode = 7, .step = 5, .endCode = 193});
    TReadDataFile file(tested.save());
    THalfCycleData summary;
    while (file.LoadNextHalfCycleData(summary) == 0) {
    }
    file.markEnd();
    EXPECT_FALSE(file.isOutdated());
    FileBuilder(tested).section().records(4, 5).save();
    while (file.LoadNextHalfCycleData(summary) == 0) {
    }
    EXPECT_TRUE(file.isOutdated());
}

TEST(HalfCycles, AWaveformCountsForTwo)
{
    const auto with = [](const char *options) {
        return running({{"Dischrge"}, {.type = "Waveform", .options = options}, {" Charge "}},
                       {1, 1, 2, 2, 3, 3});
    };
    EXPECT_THAT(outlineOf(with("NNN")), ElementsAre("D1@2", "C3@4"));
    EXPECT_THAT(numberingOf(with("NNN")), ElementsAre(1, 1, 2, 2, 4, 4));
    for (const char *options : {"NYN", "NYY"}) { // it goes on counting, and with the discharge makes a cycle
        EXPECT_THAT(outlineOf(with(options)), ElementsAre("D1@2", "C2@4")) << options;
        EXPECT_THAT(numberingOf(with(options)), ElementsAre(1, 1, 2, 2, 3, 3)) << options;
    }
}

// On the marker behind it, where the channel waits for the way on.
TEST(HalfCycles, ADriveCycleThatWasStoppedBehindItsLastLevelIsStillOne)
{
    FileBuilder file({.steps = {{" Charge "}, {"Waveform"}, {"  Rest  "}}});
    file.add({.number = 1})
        .add({.number = 2, .step = 2, .endCode = 129})
        .add({.number = 3, .mode = 30, .step = 128, .endCode = 192})
        .add({.number = 4, .step = 2})
        .add({.number = 5, .mode = 4, .step = 3});
    EXPECT_THAT(numberingOf(file), ElementsAre(1, 2, 2, 2, 4));
}

TEST(HalfCycles, DriveCyclesThatGoOnCountingFollowEachOther)
{
    const FileBuilder file =
        running({{" Charge "}, {"  Rest  "}, {.type = "Waveform", .options = "NYN"}, {"  Rest  "}},
                {1, 2, 3, 4, 1, 2, 3, 4, 1});
    EXPECT_THAT(outlineOf(file), ElementsAre("C1@2", "D2@3", "C3@6", "D4@7"));
}

TEST(HalfCycles, ADriveCycleThatGoesOnWithADischargePartsNoChargeFromIt)
{
    const FileBuilder file =
        running({{" Charge "}, {"Dischrge"}, {.type = "Waveform", .options = "NYN"}}, {1, 2, 3, 1, 2, 3, 1});
    EXPECT_THAT(numberingOf(file), ElementsAre(1, 2, 3, 5, 6, 7, 9));
}

TEST(HalfCycles, ADriveCycleBesideADischargePartsNoLaterChargeFromItsDischarge)
{
    const Step charge{" Charge "}, discharge{"Dischrge"}, rest{"  Rest  "},
        drive{.type = "Waveform", .options = "NYN"};
    EXPECT_THAT(numberingOf(running({charge, discharge, drive, discharge}, {1, 2, 3, 4, 1, 2, 3, 4, 1})),
                ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
    EXPECT_THAT(numberingOf(running({charge, drive, discharge}, {1, 2, 3, 1, 2, 3, 1})),
                ElementsAre(1, 2, 4, 5, 6, 8, 9));
    EXPECT_THAT(numberingOf(running({charge, drive, rest, drive, discharge}, {1, 2, 3, 4, 5, 1, 2})),
                ElementsAre(1, 2, 3, 3, 6, 7, 8));
    const FileBuilder rested = running({charge, discharge, drive, rest, discharge}, {1, 2, 3, 4, 5, 1, 2});
    EXPECT_THAT(numberingOf(rested), ElementsAre(1, 2, 3, 4, 4, 5, 6));
    EXPECT_THAT(outlineOf(rested), ElementsAre("C1@1", "D2@2", "C4@3", "D4@5", "C5@6"));
}

TEST(HalfCycles, ADriveCycleThatBeginsACycleEndsTheDischargeBeforeItOnce)
{
    FileBuilder file({.steps = {{"Waveform"}, {"Dischrge"}}});
    for (int number = 1; number <= 12; ++number)
        file.add({.number = number, .mode = 2, .step = (number - 1) / 2 % 2 + 1, .cycle = (number + 3) / 4});
    EXPECT_THAT(outlineOf(file), ElementsAre("D2@2", "D4@4", "C6@6", "D8@8", "C10@10"));
}

TEST(HalfCycles, ASmartBatteryIsChargedToo)
{
    for (const char *charge : {" Charge ", "SMB Chg "})
        EXPECT_THAT(outlineOf(running({{charge}, {"Dischrge"}}, {1, 2, 1, 2})),
                    ElementsAre("C1@1", "D2@2", "C3@3"))
            << charge;
}

TEST(HalfCycles, AWaveformIsTheDischargeOfAllThatItTakesFromTheCell)
{
    for (const char *options : {"NNN", "NNY"}) { // it counts a discharge down or up
        const double sign = options[2] == 'Y' ? 1 : -1;
        FileBuilder file({.steps = {{" Charge "}, {.type = "Waveform", .options = options}, {"  Rest  "}}});
        file.add({.number = 1, .volts = 4, .amps = 2})
            .add({.number = 2, .endCode = 129, .seconds = 3600, .volts = 4, .amps = 2, .ampHours = 2});
        for (int pass = 0; pass < 2; ++pass) {
            Point point{.number = 3 + 2 * pass, .mode = 2, .step = 2, .seconds = 3600 + 1800.0 * pass};
            point.volts = 3.5;
            file.add(point);
            point.number += 1;
            point.endCode = 129;
            point.seconds += 1800;
            point.stepSeconds = 1800;
            point.ampHours = sign * 0.75;
            file.add(point);
        }
        const THalfCycleData drive =
            summariesOf(file.add({.number = 7, .mode = 4, .step = 3, .seconds = 7200, .volts = 3.6})).at(1);
        EXPECT_EQ(drive.HCMode, D);
        EXPECT_NEAR(drive.Capacity, 1.5, near) << options;
        EXPECT_NEAR(drive.MeanV, 3.5, near);
        EXPECT_NEAR(drive.VEnd, 3.5, near);
        EXPECT_NEAR(drive.TimeAct, 60, near);
        EXPECT_NEAR(drive.TimeTot, 60, near);
    }
}

TEST(HalfCycles, AWaveformChannelIsNotDischargeOnly)
{
    FileBuilder file({.externalFlags = 2, .steps = {}});
    EXPECT_THAT(outlineOf(file.add({.cycle = 1}).add({.cycle = 2})), ElementsAre());
}

TEST(HalfCycles, WithoutAChargeEachCycleIsOneAndBothNumberingsAgree)
{
    FileBuilder file({.steps = {{"Dischrge"}, {"AdvCycle"}}});
    for (int i = 0; i < 6; ++i)
        file.add({.number = i + 1, .mode = 2, .cycle = i / 2, .seconds = 60.0 * i, .volts = 5 - 0.5 * i});
    EXPECT_THAT(outlineOf(file), ElementsAre("D2@2", "D4@4"));
    EXPECT_THAT(outlineOf(FileBuilder({.steps = {{"Dischrge"}, {"AdvCycle"}}})
                              .add({.number = 1, .mode = 2, .cycle = 3})
                              .add({.number = 2, .mode = 2, .cycle = 4})),
                ElementsAre("D2@1"))
        << "begins in a later cycle";
    EXPECT_THAT(numberingOf(file), ElementsAre(1, 1, 3, 3, 5, 5));
    const auto summaries = summariesOf(file);
    EXPECT_NEAR(summaries.at(0).VStart, 5, near);
    EXPECT_NEAR(summaries.at(1).VStart, 4, near);
    EXPECT_EQ(summaries.at(1).Cyc, 2);
    EXPECT_NEAR(summaries.at(1).TimeTot, 2, near);
}

TEST(HalfCycles, RestsBehindTheLastDischargeAreNoFurtherCycle)
{
    FileBuilder file({.steps = {{"Dischrge"}, {"AdvCycle"}, {"  Rest  "}, {"  End   "}}});
    file.add({.number = 1, .mode = 2})
        .add({.number = 2, .mode = 2, .endCode = 129, .seconds = 60})
        .add({.number = 3, .mode = 4, .step = 3, .cycle = 2, .seconds = 60})
        .add({.number = 4, .mode = 31, .step = 4, .cycle = 2, .endCode = 193, .seconds = 120});
    EXPECT_THAT(outlineOf(file), ElementsAre("D2@2"));
}

TEST(HalfCycles, TheFirstDischargeOfATestOrOfACalledProcedureBeginsNoNewCycle)
{
    FileBuilder file({.steps = {{"Dischrge"}, {"AdvCycle"}}});
    file.add({.mode = 4, .cycle = 0}).add({.mode = 2, .cycle = 1}).add({.mode = 2, .cycle = 2});
    EXPECT_THAT(numberingOf(file), ElementsAre(1, 1, 3));

    FileBuilder calling;
    calling.add({.mode = 1, .cycle = 7}).section({.steps = {{"Dischrge"}}}).add({.mode = 2, .cycle = 7});
    EXPECT_THAT(numberingOf(calling), ElementsAre(1, 2));
}

TEST(HalfCycles, AllFormatsEndADischargeOnlyCycleAlsoWithTheTest)
{
    const auto endsOf = [](FileType format) {
        TAllTimeData data;
        TDCIRData dcir;
        THalfCycleData summary;
        HalfCycles halfCycles(format, data, dcir, summary);
        halfCycles.setProcedure({{}, {"Dischrge"}}, 1);
        std::vector<bool> ends;
        for (const auto &[cycle, endCode] : {std::pair(1, 0), {1, 0}, {2, 0}, {2, 193}}) {
            data.TimeData = {.CycleNumProc = cycle, .Mode = 2, .EndCode = quint8(endCode)};
            ends.push_back(halfCycles.summarise({.inLastSection = true}));
        }
        return std::pair(ends, summary.HalfCycleNumCalc);
    };
    EXPECT_EQ(endsOf(LegacyFile), std::pair(std::vector{false, false, true, true}, 4));
    EXPECT_EQ(endsOf(NGFile), std::pair(std::vector{false, false, true, true}, 4));
}
