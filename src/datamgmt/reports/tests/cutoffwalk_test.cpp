#include "datamgmt/reports/celltest/cutoffwalk.h"

#include <gtest/gtest.h>

using namespace datamgmt;

namespace {

// An empty cell is charged first, and its voltage is below the cut-off from the start.
TEST(CutOffWalk, BeginsWithTheDischargeAndNotWithTheChargeBeforeIt)
{
    CutOffWalk walk({2.7}, {.begins = [](const formats::TTimeData &point) { return point.StepNum >= 3; },
                            .isReached = [](double voltage, double VCO) { return voltage < VCO; }});
    struct Record {
        quint16 step;
        int mode;
        double volts, ampHours;
    };
    double seconds = 0;
    for (const Record &each : {Record{3, 1, 2.5, 0},
                               {3, 1, 4.0, 1.2},
                               {4, 4, 3.9, 0},
                               {5, 2, 3.8, 0},
                               {5, 2, 3.0, 0.9},
                               {5, 2, 2.6, 1.0}}) {
        formats::TTimeData point;
        point.StepNum = each.step;
        point.Mode = each.mode;
        point.Voltage = each.volts;
        point.Capacity = each.ampHours;
        point.TestTime = seconds += 600;
        walk.take(point, each.mode == 1);
    }
    ASSERT_TRUE(walk.at(0));
    EXPECT_EQ(walk.at(0)->Q, 0.9);
    EXPECT_EQ(walk.at(0)->T, 10);
    EXPECT_EQ(walk.CCV(), 3.8);
}

} // namespace
