#pragma once

#include "calibration/core/session.h"
#include "calibration/core/start/startup.h"
#include "platform/files/files.h"
#include "sample/laboratory.h"
#include "simulator/board/simulatedboard.h"
#include "testing/support.h"

namespace test {

// The sample laboratory as the calibration program finds it, with a simulated board 0 on UDP.
class CalibrationBench
{
public:
    static constexpr char withoutDownload[] = "[Advanced Calibration Settings]\r\nEnable_Auto_Download=0\r\n";

    explicit CalibrationBench(sample::Laboratory laboratory = {.channels = 16, .temperatures = false})
    {
        must(platform::makeFolders(sample::rootPath));
        must(sample::layOut(laboratory));
        test::putFile(sample::sysPath + "\\CalibrateCS.ini", withoutDownload); // it would disable the windows
        load();
        board = must(simulator::SimulatedBoard::start(
            {.channels = std::min(laboratory.channels, simulator::positionsPerBoard(laboratory.systemType)),
             .hardware = {.fourRanges = laboratory.fourRanges, .systemType = laboratory.systemType}}));
    }

    void load()
    {
        session = std::make_unique<calibration::Session>();
        faults = must(session->tester.load(must(calibration::prepareSystem())));
        std::ignore = session->link.open(session->tester);
    }

    int heard(quint8 command)
    {
        return board->with([&](simulator::Board &each) { return each.heard(command); });
    }

    std::unique_ptr<calibration::Session> session;
    std::unique_ptr<simulator::SimulatedBoard> board;
    QStringList faults;
};

// How the order ended, as its giver hears it.
inline Result<void> obeyed(const std::function<void(calibration::Commands::Done)> &order)
{
    std::optional<Result<void>> outcome;
    order([&](const Result<void> &told) { outcome = told; });
    EXPECT_TRUE(eventually([&] { return outcome.has_value(); }));
    return outcome.value_or(failure("never told"));
}

} // namespace test
