#pragma once

#include "testing/bench/tester.h"

namespace test {

inline Step timed(Step step, const char *seconds, const char *next)
{
    return step.end("StepTime", " = ", seconds, next).report("StepTime", "0:0:10");
}

inline Step call(const char *procedure, const char *next, const char *seconds = "0:0:1")
{
    return Step("SubRout ", "", procedure).end("StepTime", " = ", seconds, next);
}

// The steps that ran to their end, as "C1.5" for a charge with 1.5 A.
inline QString history(const std::vector<formats::TTimeData> &points)
{
    QStringList steps;
    for (const formats::TTimeData &point : points) {
        if (point.EndCode == ByStepTime || point.EndCode == ByVoltage)
            steps << QString("?CD?R").mid(point.Mode, 1)
                         + QString::number(std::round(std::abs(point.Current) * 10) / 10);
    }
    return steps.join(u' ');
}

inline void expectOneTest(const std::vector<formats::TTimeData> &points)
{
    ASSERT_FALSE(points.empty());
    for (std::size_t index = 1; index < points.size(); ++index) {
        ASSERT_EQ(points[index].RecNum, points[index - 1].RecNum + 1) << index;
        ASSERT_GE(points[index].TestTime, points[index - 1].TestTime) << index;
    }
    EXPECT_EQ(points.back().EndCode, Finished);
}

} // namespace test
