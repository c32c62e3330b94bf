#include "datastore/loadtime.h"

#include "datastore/record.h"
#include "testing/support.h"

using namespace datastore;

namespace {

constexpr int discharge = 2, rest = 4, pulse = 20, stands = 30;
constexpr int report = 1, secondLevel = 33, firstLevel = 34, stepEnd = 130, suspended = 192;

struct Point {
    int mode, endCode;
    double stepTime;
    double loadTime;
    bool isUnderLoad;
};

void follow(const std::vector<Point> &points, const formats::StepParamStr &step)
{
    LoadTime load;
    for (quint32 number = 0; const Point &each : points) {
        SCOPED_TRACE(each.stepTime);
        const Record record{.StepTime = each.stepTime,
                            .RecNum = ++number,
                            .Mode = quint8(each.mode),
                            .EndCode = quint8(each.endCode)};
        EXPECT_DOUBLE_EQ(load.AccumulateLoadTime(record, step), each.loadTime);
        EXPECT_EQ(load.isUnderLoad(), each.isUnderLoad);
    }
}

formats::StepParamStr pulseOf(const char *first, const char *second)
{
    formats::StepParamStr step;
    step.Value = first;
    step.Ends[0].Value = second;
    return step;
}

TEST(LoadTime, CountsDischargesAndNoRests)
{
    follow({{rest, 0, 0, 0, false},
            {rest, stepEnd, 100, 0, false},
            {discharge, 0, 0, 0, true},
            {discharge, report, 60, 60, true},
            {discharge, stepEnd, 90, 90, true},
            {discharge, report, 10, 100, true}, // the first record of this step is missing
            {rest, 0, 0, 100, false}},
           {});
}

TEST(LoadTime, CountsNoTimeTwiceWhereTheStepTimeRunsOn)
{
    follow({{discharge, 0, 0, 0, true},
            {discharge, report, 50, 50, true},
            {stands, suspended, 60, 60, true},
            {discharge, 0, 60, 60, true},
            {discharge, report, 80, 80, true},
            {discharge, suspended, 90, 90, true},
            {discharge, 0, 0, 90, true}, // resumed at another step
            {discharge, report, 5, 95, true}},
           {});
    formats::StepParamStr goesOn;
    goesOn.Option1 = 'Y';
    follow({{rest, stepEnd, 100, 0, false},
            {discharge, 0, 100, 0, true},
            {discharge, stepEnd, 130, 30, true},
            {discharge, report, 140, 40, true}},
           goesOn);
}

TEST(LoadTime, CountsTheLevelsOfAPulseThatAreALoad)
{
    follow({{pulse, 0, 0, 0, true},
            {pulse, report, 6, 6, true},
            {pulse, firstLevel, 10, 10, true},
            {pulse, report, 15, 10, false},
            {pulse, secondLevel, 30, 10, false},
            {pulse, firstLevel, 40, 20, true},
            {pulse, stepEnd, 45, 20, false}},
           pulseOf(" 2.5 ", "0"));
    follow({{pulse, 0, 0, 0, false}, {pulse, firstLevel, 10, 0, false}, {pulse, secondLevel, 30, 20, true}},
           pulseOf("-5.0", "0,5"));
    follow({{pulse, 0, 0, 0, false}, {pulse, firstLevel, 10, 0, false}, {pulse, secondLevel, 30, 0, true}},
           pulseOf("1|VAR1", "1|VAR2"));
}

// One record has them all, each with a step time of its own.
TEST(LoadTime, CountsEachLevelOfAMultiLevelPulse)
{
    LoadTime load;
    for (const int step : {1, 2, 3}) {
        const Record level{
            .StepTime = 0.01, .RecNum = 7, .StepNum = quint16(step), .Mode = pulse, .EndCode = stepEnd};
        load.AccumulateLoadTime(level, pulseOf("2", "0"));
    }
    EXPECT_DOUBLE_EQ(load.total(), 0.03);
}

TEST(LoadTime, CountsPulsesThatArentRecorded)
{
    formats::StepParamStr step = pulseOf("2", "0");
    step.Ends[1] = {.SType = "PulseOn ", .Value = "5"};
    step.Ends[2] = {.SType = "Period  ", .Value = "20"};
    follow({{pulse, 0, 0, 0, true},
            {pulse, firstLevel, 5, 5, true},
            {pulse, firstLevel, 105, 30, true},
            {pulse, secondLevel, 120, 30, false},
            {pulse, secondLevel, 219.99, 55, false}},
           step);
}

} // namespace
