#include "engine/devices/eda/edalink.h"

#include "engine/base/recording/datafiles.h"
#include "engine/devices/eda/segments.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QLineEdit>

#include <complex>

namespace {

using namespace engine::devices;
using namespace std::chrono_literals;
using fra::Comm, fra::Machine;
using platform::valueAt;
using simulator::EdaBoard;
using test::eventually, test::must;
using testing::ElementsAre;

// Stands in for the scheduler, with a test that rests on channel 3.
struct Eda : testing::Test {
    Eda()
    {
        engine::base::setPace(20);
        tester.addBoard();
        tester.switchOn();
        formats::EdaFile file;
        file.EDA_Cmd.Amplitude = 0.01f;
        file.EDA_Cmd.InitFreq = 1000;
        file.EDA_Cmd.FinalFreq = 1;
        file.EDA_Cmd.StepSize = 2;
        test::putFile(sweep, platform::bytesOf(file));
        link.emplace().Init();
    }

    bool shows(Machine state)
    {
        return eventually([&] { return link->status().MachineStatus == state && !link->Resetting(); });
    }

    void measure()
    {
        tester.start({test::rest().end("StepTime", " = ", "01:00:00"), test::endStep()}, {2});
        ASSERT_TRUE(tester.reaches(2, records::ChannelState::Active) && shows(Machine::Idle));
        link->SetMux(2, 5);
        ASSERT_TRUE(eventually([&] { return must(link->LoadTest(5, sweep)); }));
        ASSERT_TRUE(eventually([&] { return link->StartTest(); }));
    }

    std::vector<records::TFRADataPoint> storedPoints()
    {
        engine::base::openActiveDataFile(2).value();
        const QByteArray file = test::contentOf(tester.dataFile(2));
        std::vector<records::TFRADataPoint> points;
        for (qsizetype at = file.size() - 264 + 8 + 69;; at -= 264) {
            if (valueAt<float>(file, at + 12) == 0)
                return points;
            points.insert(points.begin(), valueAt<records::TFRADataPoint>(file, at));
        }
    }

    const QString sweep = "C:\\Trevik\\FRA\\Sweep.EDA";
    test::Tester tester{engine::linkedApi()};
    simulator::SimulatedEdaBoard &board = tester.addEdaBoard();
    std::optional<eda::TTrevikEDAForm> link;
};

TEST_F(Eda, StoresEachPointOnceAlsoWhenAnAcknowledgementIsLost)
{
    link->Show();
    board.with([](EdaBoard &eda) { eda.pointsAllowed = 3; });
    measure();
    ASSERT_TRUE(eventually([&] { return storedPoints().size() == 3; }));
    test::lookAt(*test::openWindow("TrevikEDAForm"));

    board.with([](EdaBoard &eda) { eda.pointsAllowed = SIZE_MAX; });
    ASSERT_TRUE(eventually([&] { return link->status().CommStatus == Comm::DataPoint; }));
    board.setFaults({.lostRequests = 2});
    ASSERT_TRUE(shows(Machine::Finished));
    link->CloseIt();

    const auto points = storedPoints();
    ASSERT_EQ(points.size(), 7u);
    const auto cell = board.with([](EdaBoard &eda) { return eda.cells[5]; });
    EXPECT_FLOAT_EQ(points[4].FRAFreq, 10);
    EXPECT_FLOAT_EQ(points[4].fZImag, float(cell.at(10).imag()));
    EXPECT_FLOAT_EQ(points[4].fZreal, float(cell.at(10).real()));

    std::vector<int> sent;
    for (const QByteArray &frame : board.with([](EdaBoard &eda) { return eda.commands; })) {
        EXPECT_TRUE(frame.startsWith("B000o0MASTER@0") && frame.size() == 168);
        if (const int command = valueAt<qint16>(frame, 14); command != 255)
            sent.push_back(command);
    }
    EXPECT_THAT(sent, ElementsAre(102, 14, 15, 15, 98, 8, 101, 14, 15));
    EXPECT_EQ(board.with([](EdaBoard &eda) { return eda.lastRequest(98).mid(16, 12).toHex(); }),
              "000000000e01000000004040");
}

TEST_F(Eda, ASilentBoardIsAProblemAndHoldsUpNoPoll)
{
    ASSERT_TRUE(shows(Machine::Idle));
    board.setFaults({.silent = true});
    const auto pollGap = [&] {
        return tester.simulatedBoards[0]->with(std::mem_fn(&simulator::Board::takeLongestPollGap));
    };
    ASSERT_TRUE(shows(Machine::Problem));
    EXPECT_EQ(link->status().MachineProblemCode, 605);
    // Its polls follow each other, with a time-out of 500 ms each. A busy machine has a quiet second too.
    bool isHeldUp = true;
    for (int second = 0; isHeldUp && second < 10; ++second) {
        pollGap();
        test::processEventsFor(1s);
        isHeldUp = pollGap() >= 450ms;
    }
    EXPECT_FALSE(isHeldUp);
    board.setFaults({});
    EXPECT_TRUE(shows(Machine::Idle));
}

TEST_F(Eda, GetsItsProgramsAfterALossOfPower)
{
    board.with([](EdaBoard &eda) { eda.reset(); });
    ASSERT_TRUE(eventually([&] { return !tester.user.seen().filter("V5_EDAS.bin").isEmpty(); }));

    const QByteArray program = QByteArray("7\r\n").repeated(8 * 8001 + 20);
    test::putFile(eda::bootProgramPath(), simulator::firmwareImage(45000));
    test::putFile("C:\\Trevik\\V5_EDAS.bin", program);
    ASSERT_TRUE(eventually([&] { return tester.analyzerHeartbeat > 1; }));
    EXPECT_EQ(link->status().MachineProblemCode, 604);
    ASSERT_TRUE(shows(Machine::Idle));
    EXPECT_TRUE(board.with([](EdaBoard &eda) { return eda.dspProgram; }) == program);
    EXPECT_EQ(tester.countEvents(1, 204), 9);
    EXPECT_EQ(tester.countEvents(1, 200), 1);
    EXPECT_FALSE(platform::fileExists(eda::segmentPath(1)));
}

TEST(EdaCalibration, TakesTheAdmittanceOfTheMultiplexerOut)
{
    test::Bench bench(engine::linkedApi());
    bench.initialize();
    EXPECT_FALSE(eda::LoadCalibration());
    test::putFile(bench.sysPath + "\\FraMuxData.txt", "Hz\tdeg\tOhm\n1000\t-30\t10\n100\t-10\t20\n");
    const auto calibration = eda::LoadCalibration().value();
    EXPECT_EQ(test::contentOf(bench.sysPath + "\\FRAData.cfg").size(), 12801);

    struct Case {
        float hertz;
        double degrees, siemens;
    };
    for (const Case &c : {Case{1000, -30, 0.1}, Case{550, -20, 0.075}, Case{5000, -30, 0.1}}) {
        const std::complex cell(2.0, -1.0);
        const auto measured = 1.0 / (1.0 / cell + std::polar(c.siemens, -c.degrees * M_PI / 180));
        eda::TEDA_Recv point{
            .EDAFreq = c.hertz, .fZreal = float(measured.real()), .fZImag = float(measured.imag())};
        eda::ApplyCalibration(point, calibration, 7);
        EXPECT_NEAR(std::abs(std::complex<double>(+point.fZreal, +point.fZImag) - cell), 0, 1e-5) << c.hertz;
    }
}

TEST(EdaStatus, TellsTheSchedulerWhatTheBoardMeans)
{
    using enum eda::BoardState;
    struct Case {
        Comm comm;
        int TestSts;
        eda::BoardState stat3;
        int machine, problem;
    };
    for (const Case &c : {Case{Comm::DataPoint, 0, Complete, 4, 0}, Case{Comm::Ok, 57, Idle, 1, 0},
                          Case{Comm::Ok, 57, Active, 5, 457}, Case{Comm::Ok, 51, Active, 8, 451},
                          Case{Comm::Ok, 99, Active, 0, 0}, Case{Comm::Error, 0, Idle, 5, 254}}) {
        fra::TFRAStatus status{c.comm};
        eda::updateMachineStatus(status, {.stat3 = c.stat3, .TestSts = c.TestSts});
        EXPECT_EQ(std::pair(int(status.MachineStatus), status.MachineProblemCode),
                  std::pair(c.machine, c.problem));
    }
}

} // namespace
