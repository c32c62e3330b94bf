/*
 * Measures an impedance sweep with a simulated controller, then compares the points that the
 * client plots with the impedance of the simulated cell. Controller, configuration and sweep file
 * come first, then the test runs to its end, and only then is the client opened on the data file
 * and a chart template.
 */
#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/program/windowkinds.h"
#include "simulator/fra/controller.h"
#include "testing/bench/fratester.h"
#include "testing/windows/windows.h"

using namespace datamgmt;
using namespace test;
using simulator::FraController;

namespace {

TEST(LiveImpedanceChart, ShowsTheSpectrumThatAnAnalyzerMeasures)
{
    constexpr int channel = 1;
    // This is the reference for the plotted points, so it has to have the same impedance as the
    // cell that the controller simulates.
    const simulator::CellImpedance cell;
    const auto unit = must(simulator::SimulatedFraController::start(0xC0A87FF1));
    FraTester tester({"FRA_Type=2\n"});
    putFile(FraTester::rootPath + "\\cexp01", "experiment");
    putFile(FraTester::rootPath + "\\trevikcmd", "commands");
    FraTester::putSweep(
        "Sweep.FRA",
        formats::InHouseFraFile{
            .load = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepsPerDecade = 5}});
    tester.switchOn();
    tester.startAround({fraStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, records::ChannelState::Completed));

    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    const QString nyquist =
        putFile("C:\\Trevik\\Nyquist.QCT",
                "*********Trevik Template File*********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\n"
                "Impedance Chart\t1\r\n\tChart settings\r\n"
                "\tCurve\t1\r\n\t\tDataFileName\tTEMPLATE\r\n\r\n");
    TMainForm window(windowKinds());
    window.start({Tester::dataFile(channel), nyquist});
    auto &chart = *window.findChild<ChartWindow *>();
    ASSERT_TRUE(eventually([&] { return !chart.isLoading(); }));
    const Series Zimag = chart.view().plot()->series.at(0);
    const std::vector<formats::TFRARecord> spectrum = tester.spectraOf(channel).at(0);
    // From 1000 down to 1 there are three decades of five steps, and the starting point: 3 * 5 + 1
    // = 16.
    ASSERT_EQ(Zimag.x->size(), 16);
    for (size_t i = 0; i < spectrum.size(); ++i) {
        EXPECT_NEAR(Zimag.x->at(i), cell.at(spectrum[i].FRAFreq).real(), 1e-5);
        // A Nyquist plot shows the negative imaginary part upward, hence the sign.
        EXPECT_NEAR(Zimag.y->at(i), -cell.at(spectrum[i].FRAFreq).imag(), 1e-5);
    }
    click(chart, "NyquistAdjust1");
    lookAt(window, "LiveNyquistPlot");
}

} // namespace
