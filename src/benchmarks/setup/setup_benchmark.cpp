#include "benchmarks/figures.h"
#include "calibration/tests/core/bench.h"
#include "calibration/windows/main/maincalform.h"

#include <QApplication>

namespace {

TEST(TheCalibrationProgram, StartsOnALargeTester)
{
    constexpr double longest = 2;
    test::CalibrationBench bench({.channels = 512, .temperatures = false});
    test::Operator user;
    std::unique_ptr<calibration::TMainCalForm> window;
    const double seconds = bench::secondsOf(
        [&] {
            bench.load();
            window = std::make_unique<calibration::TMainCalForm>(*bench.session);
            window->start(bench.faults);
            QApplication::processEvents();
        },
        1);
    bench::report("The calibration program starts with 512 channels in", seconds, longest, "s");
    window.reset();
}

} // namespace
