/*
 * Feeds hand-made half-cycles and step ends to cycleGrid() and compares the grid cell by cell,
 * then checks summaryOf() and gridNumber() on plain numbers. discharges() makes input files,
 * showing() makes settings that pick the rows, and textsOf() turns a row back into cells. Titles
 * stand in row 0; below them a file takes one row that the tests skip, then a row for each plotted
 * kind. Files are passed by pointer, so they are locals that outlive the call.
 */
#include "datamgmt/statistics/core/summary.h"
#include "datamgmt/statistics/cyclestats/cyclegrid.h"
#include "testing/support.h"

using namespace datamgmt;
using formats::THalfCycleData, formats::TModeType;
using testing::ElementsAre;

namespace {

QStringList textsOf(const StatisticsGrid &grid, int row)
{
    // Empty cells survive the split as empty strings, so an expected list has an entry for each
    // column, the legend included.
    return rowText(grid, row).split(u'\t');
}

CycleStatisticsSettings showing(std::initializer_list<const char *> codes)
{
    CycleStatisticsSettings settings;
    settings.XCapRangeStr = "all";
    // The search is for a QString and so goes by text; two char pointers would be compared by
    // address. A code that no kind has goes unnoticed.
    for (TColumnSettings &column : settings.ColumnSettings)
        column.Plotted =
            std::ranges::find(codes, QString(settings.kinds[size_t(column.CurveType)].code)) != codes.end();
    return settings;
}

// Discharges of 1, 2, ... Ah in these half-cycles, with that count of the test procedure.
FileCycles discharges(std::initializer_list<int> halfCycles, std::initializer_list<int> programmed = {})
{
    FileCycles file;
    for (size_t i = 0; i < halfCycles.size(); ++i) {
        // The capacity tells in the expected texts which half-cycle a cell came from. programmed
        // must be empty, which gives 0 throughout, or as long as halfCycles, as it is read at the
        // same index.
        file.halfCycles.push_back({.CycleNumProc = programmed.size() ? programmed.begin()[i] : 0,
                                   .HalfCycleNumCalc = halfCycles.begin()[i],
                                   .HCMode = TModeType::D,
                                   .Capacity = float(i + 1)});
    }
    return file;
}

TEST(CycleGrid, ShowsEachValueInItsRow)
{
    // Half-cycles 2n-1 and 2n make up cycle n, so number 2 belongs to cycle 1, and 3 and 4 to
    // cycle 2. Cycle 1 gets no column here, but values that compare with an earlier half-cycle
    // need it.
    FileCycles file;
    file.halfCycles = {{.HalfCycleNumCalc = 2, .HCMode = TModeType::D, .Capacity = 2.5F, .Energy = 16},
                       {.HalfCycleNumCalc = 3,
                        .HCMode = TModeType::C,
                        .Capacity = 2,
                        .MeanV = 3.9F,
                        .MeanP = 4,
                        .MeanI = 1.1F,
                        .MeanR = 3.5F,
                        .MeanS = 0.3F,
                        .Energy = 8,
                        .TimeAct = 90,
                        .TimeTot = 120,
                        .VStart = 3,
                        .VEnd = 4.2F,
                        .VEnd1 = 4.1F,
                        .VEnd2 = 4,
                        .IEnd = 0.5F,
                        .PulseRFirst = 0.1F,
                        .PulseRMean = 0.2F,
                        .PulseRLast = 0.3F},
                       {.HalfCycleNumCalc = 4,
                        .HCMode = TModeType::D,
                        .Capacity = 1.6F,
                        .MeanV = 3.4F,
                        .MeanP = 3.1F,
                        .MeanI = 1,
                        .MeanR = 3.3F,
                        .MeanS = 0.25F,
                        .Energy = 6,
                        .TimeAct = 72,
                        .TimeTot = 99,
                        .VStart = 4.1F,
                        .VEnd = 2.6F,
                        .VEnd1 = 2.8F,
                        .VEnd2 = 3,
                        .IEnd = 0.4F,
                        .PulseRFirst = 0.45F,
                        .PulseRMean = 0.55F,
                        .PulseRLast = 0.6F,
                        .DCIRFirst = 0.01F,
                        .DCIRMean = 0.02F,
                        .DCIRLast = 0.03F,
                        .ACImpFirst = 0.04F,
                        .ACImpMean = 0.05F,
                        .ACImpLast = 0.06F}};
    file.stepEnds = {{4, 0, 1, 0.7F}};
    CycleStatisticsSettings settings;
    settings.XCapRangeStr = "2";
    settings.FadeRateInitCyc = 1;
    for (TColumnSettings &column : settings.ColumnSettings)
        column.Plotted = true;
    const StatisticsGrid grid = cycleGrid({{"Cell.001", &file}}, settings);
    // Chg R1 is (4.2 - 4.1) / 0.5 = 0.2 and Chg R2 (4.2 - 4) / 0.5 = 0.4. Chg. capacitance is 2 Ah
    // * 3600 / (4.2 - 3) = 6000. Dis Eff is 8 / 16, this charge against the discharge before it,
    // and Chg Eff 6 / 8; both coefficients come to 0.8, as 2 / 2.5 and 1.6 / 2. Fade rate is (2.5
    // - 1.6) / 2.5 / 2 = 0.18.
    const std::pair<const char *, double> expected[] = {
        {"ChgCap", 2},
        {"DisCap", 1.6},
        {"Chg E", 8},
        {"Dis E", 6},
        {"Chg mean V", 3.9},
        {"Dis mean V", 3.4},
        {"Chg mean P", 4},
        {"Dis mean P", 3.1},
        {"Chg Tot T", 120},
        {"Dis Tot T", 99},
        {"Chg Act T", 90},
        {"Dis Act T", 72},
        {"Chg V0", 4.2},
        {"Dis V0", 2.6},
        {"Chg I0", 0.5},
        {"Dis I0", 0.4},
        {"Chg V1", 4.1},
        {"Dis V1", 2.8},
        {"Chg V2", 4},
        {"Dis V2", 3},
        {"Chg R1", 0.2},
        {"Dis R1", 0.5},
        {"Chg R2", 0.4},
        {"Dis R2", 1},
        {"Dis Coef", 0.8},
        {"Dis Eff", 0.5},
        {"Chg. 1st pulse R", 0.1},
        {"Dis. 1st pulse R", 0.45},
        {"Chg. mean pulse R", 0.2},
        {"Dis. mean pulse R", 0.55},
        {"Chg. last pulse R", 0.3},
        {"Dis. last pulse R", 0.6},
        {"Chg. mean I", 1.1},
        {"Dis. mean I", 1},
        {"Chg. mean R", 3.5},
        {"Dis. mean R", 3.3},
        {"Chg. mean Cond", 0.3},
        {"Dis. mean Cond", 0.25},
        {"Chg. capacitance", 6000},
        {"Dis. capacitance", 3840},
        {"Chg Coef", 0.8},
        {"Chg Eff", 0.75},
        {"1st DCIR", 0.01},
        {"Mean DCIR", 0.02},
        {"Last DCIR", 0.03},
        {"1st AC imp", 0.04},
        {"Mean AC imp", 0.05},
        {"Last AC imp", 0.06},
        {"Fade rate", 0.18},
        {"DC resistance", 0.7},
    };
    ASSERT_EQ(grid.columnCount(), 2);
    for (int row = 2; const auto &[legend, value] : expected) {
        EXPECT_EQ(grid.text(row, 0), QString("   ") + legend);
        // The tolerance is relative because the measured values are floats, which don't hold 3.9
        // or 1.6 exactly.
        EXPECT_NEAR(grid.value(row, 1), value, 1e-5 * value) << legend;
        ++row;
    }
}

TEST(CycleGrid, HasOneCycleInEachColumn)
{
    const FileCycles early = discharges({2, 4, 6}), late = discharges({6, 8});
    const StatisticsGrid grid = cycleGrid({{"A.001", &early}, {"B.002", &late}}, showing({"DC"}));
    EXPECT_THAT(textsOf(grid, 0), ElementsAre("", "Cycle 1", "Cycle 2", "Cycle 3", "Cycle 4"));
    EXPECT_THAT(textsOf(grid, 2), ElementsAre("   DisCap", "1.0000", "2.0000", "3.0000", ""));
    EXPECT_THAT(textsOf(grid, 4), ElementsAre("   DisCap", "", "", "1.0000", "2.0000"));
    // These are averages over the files that have the cycle: Cycle 3 gives (3 + 1) / 2 = 2, the
    // others keep the value of a single file.
    EXPECT_THAT(textsOf(grid, 8), ElementsAre("   DisCap", "1.0000", "2.0000", "2.0000", "2.0000"));
}

TEST(CycleGrid, CountsAsTheTestProcedureDoesAlsoAfterARestart)
{
    // The count falls from 2 back to 1 at half-cycle 8, which marks the restart. Columns can't be
    // keyed by the count alone, or the capacities 2 and 4 would meet in one cell.
    FileCycles restarted = discharges({2, 4, 6, 8, 10}, {0, 1, 2, 1, 2});
    restarted.stepEnds = {
        {2, 0, 1, 0.1F}, {4, 1, 1, 0.2F}, {6, 2, 1, 0.3F}, {8, 1, 1, 0.4F}, {10, 2, 1, 0.5F}};
    const FileCycles plain = discharges({2, 4}, {0, 3});
    CycleStatisticsSettings settings = showing({"DC", "DCRES"});
    settings.ShowPCycle = true;
    const StatisticsGrid grid = cycleGrid({{"A.001", &restarted}, {"B.002", &plain}}, settings);
    // Cycle 3, which only the second file has, is sorted into the first run of counts and so
    // stands before the repeated Cycle 1.
    EXPECT_THAT(textsOf(grid, 0),
                ElementsAre("", "Cycle 0", "Cycle 1", "Cycle 2", "Cycle 3", "Cycle 1", "Cycle 2"));
    EXPECT_THAT(textsOf(grid, 2),
                ElementsAre("   DisCap", "1.0000", "2.0000", "3.0000", "", "4.0000", "5.0000"));
    EXPECT_THAT(textsOf(grid, 3),
                ElementsAre("   DC resistance", "0.1000", "0.2000", "0.3000", "", "0.4000", "0.5000"));
    EXPECT_THAT(textsOf(grid, 5), ElementsAre("   DisCap", "1.0000", "", "", "2.0000", "", ""));
}

TEST(CycleGrid, LeavesOutWhatWasNotMeasured)
{
    FileCycles file = discharges({2, 6});
    // Half-cycle 7 is the charge of cycle 4, which has no discharge, so it adds a column where the
    // discharge rows stay empty. Cycle 2 has no half-cycle at all and gets no column.
    file.halfCycles.push_back({.HalfCycleNumCalc = 7, .HCMode = TModeType::C, .Capacity = 9});
    file.stepEnds = {{2, 0, 1, 0}};
    CycleStatisticsSettings settings = showing({"DC", "DF", "FDCIR", "LACIMP", "FADR", "DCRES"});
    // The offset shows in the capacities, 1 + 10 = 11, and would expose a missing value taken as
    // 0, which would read 10.
    for (TColumnSettings &column : settings.ColumnSettings)
        column.YOffset = 10;
    const StatisticsGrid grid = cycleGrid({{"A.001", &file}}, settings);
    EXPECT_THAT(textsOf(grid, 2), ElementsAre("   DisCap", "11.0000", "12.0000", ""));
    EXPECT_THAT(textsOf(grid, 3), ElementsAre("   Dis. capacitance", "0.0000", "0.0000", ""))
        << "the voltage stayed";
    for (int row = 4; row <= 7; ++row)
        EXPECT_THAT(textsOf(grid, row).mid(1), ElementsAre("", "", "")) << row;
}

TEST(StatisticsSummary, TakesTheFilesThatHaveAValue)
{
    static constexpr ColumnKind kinds[] = {{"C", "C", nullptr, true}};
    struct Case {
        std::vector<double> values;
        std::vector<double> average_population_sample_max_min_range;
    };
    const double none = noValue;
    // The extremes go by size regardless of sign: -5 and 3 give -5 as max and 3 as min, and no
    // range, while 5 and -3 give 5 + 3 = 8. The two deviations differ in their divisor: for 1 and
    // 3 the squares sum to 2, which gives sqrt(2 / 2) = 1 and sqrt(2 / 1).
    for (const Case &c :
         {Case{{1, none, 3}, {2, 1, std::sqrt(2), 3, 1, 2}}, Case{{4}, {4, none, none, 4, 4, 0}},
          Case{{-5, 3}, {-1, 4, std::sqrt(32), -5, 3, none}}, Case{{5, -3}, {1, 4, std::sqrt(32), 5, -3, 8}},
          Case{{0, 0}, {0, 0, 0, none, 0, none}}, Case{{0.1, 0.1, 0.1}, {0.1, 0, 0, 0.1, 0.1, 0}},
          Case{{none}, {none, none, none, none, none, none}}}) {
        std::vector<FileRows> files;
        for (const double value : c.values)
            files.push_back({"Cell", {value}});
        std::vector<double> found;
        for (const FileRows &statistic : summaryOf(files, StatisticsSettings(kinds)))
            found.push_back(statistic.values.front());
        // Missing statistics need NaN to match NaN, which plain DoubleNear refuses.
        EXPECT_THAT(found, testing::Pointwise(testing::NanSensitiveDoubleNear(1e-12),
                                              c.average_population_sample_max_min_range))
            << c.values.front();
    }
}

TEST(StatisticsGrid, WritesNumbersByTheirSize)
{
    // The decimals are chosen before rounding: 99.99999 is below 100 and gets four, though it then
    // reads 100.0000. Larger numbers lose one decimal per further digit, down to none for
    // 123456.7, while the negative number of that size keeps four.
    for (const auto &[value, text] : {std::pair(99.99999, "100.0000"),
                                      {123.456, "123.456"},
                                      {1234.5, "1234.50"},
                                      {12345.67, "12345.7"},
                                      {123456.7, "123457"},
                                      {-123456.7, "-123456.7000"}})
        EXPECT_EQ(gridNumber(value), text);
}

} // namespace
