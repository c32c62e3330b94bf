#include "metrology/calblock.h"
#include "metrology/twopoint.h"
#include "metrology/uncertainty.h"
#include "testing/support.h"

namespace metrology {
namespace {

void expectLine(std::optional<Line> line, double slope, double offset)
{
    ASSERT_TRUE(line);
    EXPECT_NEAR(line->slope, slope, 1e-6);
    EXPECT_NEAR(line->offset, offset, 1e-3);
}

TEST(TwoPoints, GiveTheConstantsInCounts)
{
    // With a span of 65.535 a count is a thousandth.
    const CalPoints points{{{16000, 10000, 16100, 11.1}, {32000, 30000, 32420, 33.1}}};
    expectLine(currentFit(points, 65.535), 1.1, 100);
    expectLine(voltageFit(points, -5, 60.535), 1.1, 5100);
    expectLine(regulatedOutputFit(points), 1.02, -220);
    expectLine(constantOutputFit(points, {0.5, 1000}), 1.6, 6400);
    expectLine(vsenseFit({10000, 10100}, {30000, 30500}), 1.02 * 32768, -98.039);

    EXPECT_FALSE(currentFit({{{.RawVal = 7, .InputVal = 1}, {.RawVal = 7, .InputVal = 2}}}, 5));
    EXPECT_FALSE(
        voltageFit({{{.RawVal = 8192, .InputVal = 0.625}, {.RawVal = 8205, .InputVal = 0.6255}}}, 0, 5));
    EXPECT_FALSE(currentFit(points, 0));
    EXPECT_FALSE(vsenseFit({1, 5}, {2, 5}));
    EXPECT_EQ(std::tuple(wordOfPercent(12.5), wordOfPercent(50), wordOfPercent(75)),
              std::tuple(8192, 32768, 49151));
}

TEST(Constants, FitTheirBoardWordsOrAreRefused)
{
    using enum Constant;
    const std::tuple<Constant, float, int, bool> cases[] = {
        {VoltageSlope, 1.9999f, 0, true}, {VoltageSlope, 2.1f, 4, false}, {VoltageSlope, 0, 0, false},
        {VoltageSlope, 1e-6f, 0, false},  {CurrentSlope, 0, 0, true},     {CurrentSlope, 2.1f, 0, false},
        {CurrentSlope, 2.1f, 5, true},    {CurrentSlope, -1, 0, false},   {Offset, -65534, 0, true},
        {Offset, 65536, 0, false},        {OutputSlope, 3.9f, 0, true},   {OutputSlope, 4, 0, false},
        {OutputSlope, 32768, 6, true},    {OutputSlope, 70000, 6, false}, {OutputOffset, 40000, 0, false},
        {OutputOffset, 40000, 6, true},   {OutputSlope, 9, 1, true}};
    for (const auto &[constant, value, systemType, fits] : cases)
        EXPECT_EQ(boardCanHold(constant, value, systemType), fits) << int(constant) << ' ' << value;
}

// The figures were worked out apart from this code.
TEST(Uncertainty, CombinesItsTerms)
{
    UncertaintyBudget budget{{.RelUnc = accuracyOf34470A, .CalUnc = {1e-6, 2e-6, 3e-6, 4e-6, 5e-6}}};
    EXPECT_NEAR(*budget.GetCombinedVoltUnc({3, 1e-5, 5}, {3.001, 1e-4, 5}, 5), 7.594030e-04, 1e-9);
    EXPECT_NEAR(*budget.GetCombinedCurrUnc({0.01, 15}, {-0.025, 1e-6, 10}, 2.5), 5.463888e-04, 1e-9);
    EXPECT_TRUE(std::isfinite(*budget.GetCombinedCurrUnc({0.01, 15}, {0, 1e-6, 10}, 0)));

    EXPECT_GT(*budget.CalcMeterTypeBNormUnc(12), 4 * *budget.CalcMeterTypeBNormUnc(11.99));
    EXPECT_FALSE(budget.CalcMeterTypeBNormUnc(-1200));
    budget.FMeterUnc = {.NPLC = 1};
    EXPECT_DOUBLE_EQ(*budget.CalcMeterTypeBNormUnc(0), 5e-7 / 1.96);

    const Statistics found = statisticsOf(std::array{1.0, 2.0, 3.0, 6.0});
    EXPECT_DOUBLE_EQ(found.average, 3);
    EXPECT_DOUBLE_EQ(found.deviation, std::sqrt(14.0 / 3));
    EXPECT_EQ(statisticsOf(std::array{0.1, 0.1, 0.1}).deviation, 0);
}

} // namespace
} // namespace metrology
