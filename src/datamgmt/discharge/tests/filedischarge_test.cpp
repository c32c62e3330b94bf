/*
 * Writes small legacy data files and checks what FileDischargeReader finds in them. RecordedTest
 * makes the records of a steady discharge, whose end voltages come out at times that are easy to
 * tell. The first test reads a file again each time it has grown, the second picks single cycles.
 */
#include "datamgmt/discharge/filedischarge.h"

#include "formats/tests/legacy/legacyfile.h"

using namespace datamgmt;
using testing::DoubleNear;
using testing::ElementsAre;
namespace legacy = test::legacy;

namespace {

const GoOn always = [](int) { return true; };

FileDischarge dischargeOf(const QString &path, const DischargeOptions &options)
{
    FileDischargeReader reader(path);
    EXPECT_TRUE(reader.readOn(options, always).value());
    return reader.discharge();
}

std::vector<double> loadTimes(const FileDischarge &discharge)
{
    std::vector<double> times;
    for (const EndPoint &each : discharge.walk.endPoints())
        times.push_back(each.Found ? each.PlotData().LoadTime : -1);
    return times;
}

// From 4 V down by 0.1 V a minute.
class RecordedTest : public legacy::FileBuilder
{
public:
    RecordedTest() : FileBuilder({.steps = {{" Charge "}, {"Dischrge"}, {"  Rest  "}, {"  End   "}}}) {}

    RecordedTest &discharge(int first, int last, int cycle = 1)
    {
        // Minutes count within the step, so a call that starts above 0 goes on with an earlier
        // discharge.
        for (int minute = first; minute <= last; ++minute)
            next({.mode = 2,
                  .cycle = cycle,
                  .endCode = minute == 0 ? 0 : 1,
                  .stepSeconds = 60.0 * minute,
                  .volts = 4 - 0.1 * minute,
                  .ampHours = 0.1 * minute});
        return *this;
    }
    RecordedTest &next(legacy::Point point)
    {
        point.number = ++m_records;
        // A minute per record over the whole file, rests included, while stepSeconds belongs to
        // the step.
        point.seconds = 60.0 * m_records;
        // Must agree with the order of the steps given to the constructor: 1 charge, 2 discharge,
        // 3 rest.
        point.step = point.mode == 2 ? 2 : point.mode == 4 ? 3 : 1;
        add(point);
        return *this;
    }

private:
    int m_records = 0;
};

TEST(FileDischarge, FollowsAGrowingFileThroughASuspensionAndARestart)
{
    const DischargeOptions options{.endVoltages = {3.85, 3.55, 3.35, 3.05}};
    RecordedTest file;
    file.next({.mode = 4, .volts = 4.2}).discharge(0, 3).save();
    FileDischargeReader reader(legacy::dataFilePath);
    const auto expectTimes = [&](const std::vector<double> &expected) {
        ASSERT_TRUE(reader.readOn(options, always).value());
        EXPECT_THAT(loadTimes(reader.discharge()), testing::Pointwise(testing::DoubleNear(0.1), expected));
        // What was read piece by piece must equal a fresh read of the whole file.
        EXPECT_EQ(loadTimes(reader.discharge()), loadTimes(dischargeOf(reader.name(), options)));
    };
    // 3.85 V lies halfway between 3.9 V at 60 s and 3.8 V at 120 s.
    expectTimes({90, -1, -1, -1});
    file.next({.mode = 2, .endCode = 192, .stepSeconds = 240, .volts = 3.6})
        .next({.mode = 2, .stepSeconds = 240, .volts = 3.6})
        .discharge(5, 5)
        .save();
    expectTimes({90, 270, -1, -1});
    // The new section lists the discharge twice because next() writes discharge records as step 2.
    file.section({.steps = {{"Dischrge"}, {"Dischrge"}}});
    file.discharge(6, 7).save();
    expectTimes({90, 270, 390, -1});
    EXPECT_NEAR(reader.discharge().OCV.value(), 4.2, 1e-4);
    EXPECT_NEAR(reader.discharge().CCV.value(), 4, 1e-4);
}

TEST(FileDischarge, ShowsTheDischargesOfOneCycle)
{
    RecordedTest file;
    file.discharge(0, 5, 7).next({.mode = 1, .cycle = 7, .volts = 4}).discharge(0, 3, 8);
    const QString path = file.save();
    const std::vector<double> endVoltages = {3.85, 3.55};
    const auto timesOf = [&](int cycle, bool isProgrammed) {
        return loadTimes(
            dischargeOf(path, {.endVoltages = endVoltages, .ShowCycle = cycle, .ShowPCycle = isProgrammed}));
    };
    // The first cycle of a test that begins with a discharge has only that.
    EXPECT_THAT(timesOf(1, false), ElementsAre(DoubleNear(90, 0.1), DoubleNear(270, 0.1)));
    // The charge divides the two cycles. The second discharge ends at 3.7 V and so doesn't reach
    // 3.55 V; counted it is cycle 2, programmed it is cycle 8.
    EXPECT_THAT(timesOf(2, false), ElementsAre(DoubleNear(90, 0.1), -1));
    EXPECT_THAT(timesOf(3, false), ElementsAre(-1, -1));
    EXPECT_THAT(timesOf(8, true), ElementsAre(DoubleNear(90, 0.1), -1));
    EXPECT_FALSE(dischargeOf(path, {.ShowCycle = 3}).times);
}

} // namespace
