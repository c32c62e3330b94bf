#include "benchmarks/figures.h"
#include "controls/advancedstripchart.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// The chart is drawn on the thread that polls the boards. Noise, as at rest, makes the longest lines.
TEST(StripChart, IsRedrawnBetweenTwoPolls)
{
    controls::AdvancedStripChartX chart("StripChart");
    std::minstd_rand noise;
    int second = 0;
    const auto addPoints = [&] {
        for (int handle = 1; handle <= chart.mostCurves; ++handle)
            chart.AddDataPoint(handle, second, double(noise() % 4));
        ++second;
    };
    while (chart.AddCurve(chart.LeftAxis, 0xFF0000, "Voltage Ch  512", 1000) != 0) {
    }
    while (second < 1000)
        addPoints();
    chart.resize(1500, 800);
    chart.show();
    const double seconds = bench::secondsOf([&] {
        addPoints();
        QApplication::processEvents(); // draws
        QApplication::processEvents(); // shows
    });
    bench::report("strip chart, ten noisy curves of 1000 points", seconds * 1000, 50, "ms");
}

} // namespace
