/*
 * Feeds DischargeWalk and Delivery with short made-up tests and compares the results with values
 * worked out by hand. walkOver builds a section with a single step, takes the points in order and
 * returns the walk, from which found() reads one value per end voltage. The cases cover
 * interpolation, the converter's resolution, counters that begin anew, suspensions, charges,
 * unwanted records and pulses with two levels.
 */
#include "datamgmt/discharge/dischargewalk.h"

#include "testing/support.h"

using namespace datamgmt;
using testing::ElementsAre;

namespace {

constexpr int discharge = 2, rest = 4, pulse = 20;
constexpr int report = 1, secondLevel = 33, firstLevel = 34, stepEnd = 130, suspended = 192, testEnd = 193;

struct Point {
    int mode, endCode;
    double stepTime, volts, capacity;
    int cycle = 1;
    bool isWanted = true;
};

formats::StepParamStr stepOf(const char *first = "", const char *second = "", char Option2 = 'N')
{
    formats::StepParamStr step;
    step.Value = first;
    step.Ends[0].Value = second;
    step.Option2 = Option2;
    return step;
}

// Of a converter that counts millivolts. The test time runs 1000 s ahead of the step time.
DischargeWalk walkOver(const std::vector<Point> &points, const std::vector<double> &endVoltages,
                       const formats::StepParamStr &step = stepOf())
{
    DischargeWalk walk(endVoltages);
    DischargeSection section;
    section.voltageCount = 0.001;
    // Steps are found by their number, so an empty one fills index 0 and the points' StepNum of 1
    // finds the given step.
    section.steps = {{}, DischargeSection::Step(step)};
    walk.enterSection(section);
    formats::TTimeData point;
    for (const Point &each : points) {
        ++point.RecNum;
        point.StepNum = 1;
        point.CycleNumProc = each.cycle;
        point.Mode = quint8(each.mode);
        point.MainMode = each.mode == rest ? 'R' : 'D';
        point.EndCode = quint8(each.endCode);
        point.StepTime = each.stepTime;
        point.TestTime = each.stepTime + 1000;
        point.Voltage = each.volts;
        point.Capacity = each.capacity;
        // Twice the capacity, so that an energy mixed up with a capacity shows.
        point.Energy = each.capacity * 2;
        walk.take(point, each.isWanted);
    }
    return walk;
}

std::vector<double> found(const DischargeWalk &walk, double TData::*value)
{
    std::vector<double> values;
    for (const EndPoint &each : walk.endPoints())
        values.push_back(each.Found ? each.PlotData().*value : -1);
    return values;
}

auto near(auto... values)
{
    return ElementsAre(testing::DoubleNear(values, 1e-9)...);
}

TEST(DischargeWalk, FindsEachEndVoltageBetweenTheTwoRecordsAroundIt)
{
    const DischargeWalk walk = walkOver({{rest, 0, 0, 1.95, 0},
                                         {rest, stepEnd, 50, 1.95, 0},
                                         {discharge, 0, 0, 1.85, 0, 1},
                                         {discharge, report, 60, 1.55, 0.3, 4},
                                         {discharge, stepEnd, 90, 1.5, 0.4, 4},
                                         {rest, 0, 0, 1.7, 0, 4},
                                         {rest, testEnd, 60, 1.7, 0, 4}},
                                        {1.6, 1.8, 1.7, 1.4});
    // 1.6 V lies 5/6 of the way from 1.85 V to 1.55 V: 50 of 60 s, 0.25 of 0.3 Ah, and cycle 1 + 3
    // * 5/6 = 3.5. 1.8 V lies at 1/6 and 1.7 V halfway. The voltage under load ends at 1.5 V, so
    // 1.4 V isn't reached.
    EXPECT_THAT(found(walk, &TData::LoadTime), near(50, 10, 30, -1));
    EXPECT_THAT(found(walk, &TData::TestTime), near(1050, 1010, 1030, -1));
    EXPECT_THAT(found(walk, &TData::Capacity), near(0.25, 0.05, 0.15, -1));
    EXPECT_THAT(found(walk, &TData::TotEnergy), near(0.5, 0.1, 0.3, -1));
    EXPECT_THAT(found(walk, &TData::Cycle), near(3.5, 1.5, 2.5, -1));
    EXPECT_THAT(found(walk, &TData::PCount), near(1, 1, 1, -1));
    EXPECT_EQ(walk.endPoints()[0].before.Voltage, 1.85);
    EXPECT_EQ(walk.endPoints()[0].after.Voltage, 1.55);
    EXPECT_EQ(walk.last()->Capacity, 0.4); // not that of the rest
    EXPECT_EQ(walk.loadTime(), 90);
}

TEST(DischargeWalk, AVoltageIsReachedUpToOneCountAboveIt)
{
    const DischargeWalk walk = walkOver({{discharge, 0, 0, 1.5, 0},
                                         {discharge, report, 50, std::nan(""), 0}, // damaged
                                         {discharge, stepEnd, 100, 1.1009, 1}},
                                        {1.1, 1.099, 1.3});
    // A count is 0.001 V, so 1.1009 V reaches 1.1 V, whose limit is 1.101 V, but not 1.099 V with
    // a limit of 1.1 V. The damaged record is no neighbour: 1.3 V is interpolated from 1.5 V at 0
    // s over the whole 100 s, giving about 50.1 s.
    EXPECT_THAT(found(walk, &TData::LoadTime), near(100, -1, 100 * 0.2 / 0.3991));
}

TEST(DischargeWalk, ACellThatStartsBelowAnEndVoltageReachesItWithNothing)
{
    const DischargeWalk walk =
        walkOver({{discharge, report, 10, 1.75, 0.1}, {discharge, report, 20, 1.65, 0.2}}, {1.8, 1.7});
    // No record under load precedes 1.75 V, so 1.8 V gets the zeros of `before`, even for the test
    // time. 1.7 V lies halfway between 1010 s and 1020 s.
    EXPECT_THAT(found(walk, &TData::TestTime), near(0, 1015));
    EXPECT_THAT(found(walk, &TData::TotCapacity), near(0, 0.15));
}

TEST(DischargeWalk, TotalsGoOnOverStepsAndSuspensions)
{
    const std::vector<Point> points = {{discharge, 0, 0, 1.9, 0},
                                       {discharge, suspended, 60, 1.8, 1},
                                       {discharge, 0, 60, 1.8, 1},
                                       {discharge, stepEnd, 90, 1.75, 1.5},
                                       {rest, 0, 0, 1.9, 0},
                                       {rest, stepEnd, 60, 1.9, 0},
                                       {discharge, 0, 0, 1.65, 0},
                                       {discharge, report, 60, 1.55, 0.5},
                                       {discharge, testEnd, 70, 1.5, 1}};
    const DischargeWalk walk = walkOver(points, {1.7, 1.6});
    // 1.7 V lies halfway between the end of the first discharge at 1.75 V and the start of the
    // second at 1.65 V. Both have 1.5 Ah and 90 s, but 1 and 2 pulses, hence 1.5; the suspension
    // adds no pulse. 1.6 V lies halfway into the next 60 s and 0.5 Ah.
    EXPECT_THAT(found(walk, &TData::TotCapacity), near(1.5, 1.75));
    EXPECT_THAT(found(walk, &TData::Capacity), near(0, 0.25)); // the counter began anew before 1.7 V
    EXPECT_THAT(found(walk, &TData::LoadTime), near(90, 120));
    EXPECT_THAT(found(walk, &TData::PCount), near(1.5, 2));
}

// The cell has recovered when the record of its suspension is made.
TEST(DischargeWalk, ASuspensionReachesNoEndVoltageAndAChargeAddsNothing)
{
    constexpr int charge = 1, stands = 30;
    const DischargeWalk walk = walkOver({{discharge, 0, 0, 2, 0},
                                         {stands, suspended, 60, 1.99, 1},
                                         {discharge, 0, 60, 1.7, 1},
                                         {discharge, stepEnd, 90, 1.6, 1.5},
                                         {charge, 0, 0, 2, 0},
                                         {charge, stepEnd, 90, 2, 1.2},
                                         {discharge, 0, 0, 1.9, 0},
                                         {discharge, testEnd, 100, 1.5, 1}},
                                        {1.8, 1.5});
    // 1.8 V lies 2/3 of the way from 2 V at 0 s to 1.7 V at 60 s. With the 1.99 V of the
    // suspension as its neighbour it would get 60 s. 1.5 V comes after 90 + 100 s and 1.5 + 1 Ah,
    // without the 1.2 Ah of the charge.
    EXPECT_THAT(found(walk, &TData::LoadTime), near(40, 190));
    EXPECT_THAT(found(walk, &TData::TotCapacity), near(2. / 3, 2.5));
}

TEST(Delivery, AReversePulseTakesFromTheDischargeAroundIt)
{
    constexpr int charge = 1;
    const formats::StepCounting first{.beginsAnew = true}, inPulse{.countsDown = true}, next,
        waveform{.beginsAnew = true, .isWaveform = true};
    // `delivered` is the expected sum since the last charge. The pulse takes the counter from 1 to
    // 0.9 and so 0.1 Ah from the sum. The waveform counts discharge as negative: -1 adds 1 Ah, and
    // the way back to -0.8 takes 0.2. Its restart at 0 adds nothing, and the charge of step 5
    // clears the sum.
    const struct {
        formats::StepCounting counting;
        int step, mode, endCode;
        double stepTime, capacity, delivered;
    } records[] = {
        {first, 1, discharge, 0, 0, 0, 0},
        {first, 1, discharge, stepEnd, 60, 1, 1},
        {inPulse, 2, charge, 0, 0, 1, 1},
        {inPulse, 2, charge, stepEnd, 10, 0.9, 0.9},
        {next, 3, discharge, 0, 0, 0.9, 0.9},
        {next, 3, discharge, stepEnd, 60, 1.5, 1.5},
        {waveform, 4, discharge, 0, 0, 0, 1.5},
        {waveform, 4, discharge, stepEnd, 60, -1, 2.5},
        {waveform, 4, charge, 0, 60, -1, 2.5},
        {waveform, 4, charge, stepEnd, 70, -0.8, 2.3},
        {waveform, 4, discharge, 0, 0, 0, 2.3}, // it is played again
        {waveform, 4, discharge, stepEnd, 60, -1, 3.3},
        {first, 5, charge, 0, 0, 0, 0},
        {first, 5, charge, stepEnd, 90, 1.2, 0},
        {first, 6, discharge, 0, 0, 0, 0},
        {first, 6, discharge, testEnd, 100, 1, 1},
    };
    Delivery delivery;
    formats::TTimeData point;
    for (const auto &record : records) {
        ++point.RecNum;
        point.StepNum = quint16(record.step);
        point.Mode = quint8(record.mode);
        point.EndCode = quint8(record.endCode);
        point.StepTime = record.stepTime;
        point.Capacity = record.capacity;
        delivery.take(point, record.counting);
        EXPECT_NEAR(delivery.sinceCharge().Capacity, record.delivered, 1e-9) << point.RecNum;
    }
}

TEST(DischargeWalk, RecordsThatAreNotWantedAddNothing)
{
    std::vector<Point> points = {
        {discharge, 0, 0, 1.9, 0, 1, false},  {discharge, stepEnd, 100, 1.5, 1, 1, false},
        {rest, 0, 0, 1.9, 0, 2, false},       {discharge, 0, 0, 1.9, 0, 2},
        {discharge, stepEnd, 100, 1.7, 1, 2}, {rest, 0, 0, 1.9, 0, 2, false},
        {discharge, 0, 0, 1.8, 0, 2},         {discharge, stepEnd, 100, 1.5, 1, 2}};
    const DischargeWalk walk = walkOver(points, {1.6});
    // The fall to 1.5 V in the unwanted records finds nothing. 1.6 V lies 2/3 into the last
    // discharge, after the 100 s and 1 Ah of the wanted one before.
    EXPECT_THAT(found(walk, &TData::LoadTime), near(100 + 200. / 3));
    EXPECT_THAT(found(walk, &TData::TotCapacity), near(1 + 2. / 3));
    EXPECT_THAT(found(walk, &TData::PCount), near(2));
}

TEST(DischargeWalk, OnlyTheLevelOfAPulseThatIsALoadCounts)
{
    const std::vector<Point> points = {{pulse, 0, 0, 1.9, 0},
                                       {pulse, firstLevel, 10, 1.75, 1},
                                       {pulse, secondLevel, 30, 1.5, 1},
                                       {pulse, firstLevel, 40, 1.65, 2},
                                       {pulse, secondLevel, 60, 1.5, 2},
                                       {pulse, firstLevel, 70, 1.55, 3}};
    const DischargeWalk walk = walkOver(points, {1.7, 1.6, 1.5}, stepOf("2", "0"));
    // Only the first level is a load, so the 1.5 V of the second never counts. 1.7 V lies halfway
    // between 10 and 20 s of load, but between 10 and 40 s of step time, as that runs on through
    // the 20 s without load.
    EXPECT_THAT(found(walk, &TData::LoadTime), near(15, 25, -1));
    EXPECT_THAT(found(walk, &TData::StepTime), near(25, 55, -1));
    EXPECT_THAT(found(walk, &TData::PCount), near(1.5, 2.5, -1));
}

} // namespace
