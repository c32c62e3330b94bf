#include "calibration/core/boards/boardsaving.h"
#include "calibration/core/channels/saving.h"
#include "calibration/core/setup/systemsetup.h"
#include "calibration/tests/core/runbench.h"
#include "calibration/windows/verification/certificateprint.h"
#include "formats/datafile/readdatafile.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/files/activefiles.h"
#include "testing/frontend/laboratory.h"

// From an empty disk to the first records, through the calibration program and the tester.
namespace {

using namespace calibration;
using namespace std::chrono_literals;
using namespace test;

constexpr int channel = 0;
constexpr double fullCurrent = 5, fullVoltage = 5;
constexpr double volts = 3.3; // of the source in place of the cell
constexpr sample::Laboratory hardware{.channels = 8, .temperatures = false};

// As an engineer does on the tabs for boards and channels.
void enterHardware(Session &session)
{
    Tester &tester = session.tester;
    BoardChange board{.record = tester.BrdTypes[0]};
    board.record.brdType = 1; // four ranges
    must(saveBoard(tester, 0, board));

    Specifications specs = specificationsOf(tester, channel);
    typeMaxVoltage(specs, fullVoltage);
    for (const bool charges : {true, false}) {
        typeCurrent(specs, charges, fullCurrent);
        Specifications::Side &side = charges ? specs.chg : specs.dis;
        side.Ilim = fullCurrent;
        side.Plim = fullCurrent * fullVoltage;
        side.Vsafe = charges ? highestSafeVoltage(specs) : lowestSafeVoltage(specs);
    }
    const std::vector<int> channels = must(channelsIn(tester, "all"));
    must(storeSpecifications(tester, channels, specs));
    std::optional<Result<void>> sent;
    downloadCalConstants(tester, session.commands, channels,
                         [&](const Result<void> &result) { sent = result; });
    ASSERT_TRUE(eventually([&] { return sent.has_value(); }));
    must(*sent);
}

void calibrateAll(RunBench &run)
{
    Settings &settings = run.session().settings;
    for (std::size_t row = 0; const char *ohms : {"10000", "100", "1.0", "0.05"}) {
        Shunt &shunt = settings.equipment.shunts[row];
        shunt.Value = ohms;
        shunt.location = QString::number(std::array{1, 3, 5, 7}[row++]);
    }
    settings.equipment.equipment = Equipment::ModularAutoCalibrator;
    settings.calibrate.type = int(CalType::CurrentAndVoltage);
    settings.calibrate.ranges.fill(true);
    run.run();
    for (int range = voltageRange; range <= fullRange; ++range) {
        for (const bool charges : {false, true}) {
            const Target target{channel, charges, range};
            EXPECT_EQ(run.passes(VerifyType::PreCal, target), false) << range << charges;
            EXPECT_EQ(run.passes(VerifyType::PostCal, target), true) << range << charges;
        }
    }
}

void certify(Session &session)
{
    const QString path = session.tester.paths().inSystem("certificate.pdf");
    session.settings.report.calibrationDate = QLocale::c().toString(QDate::currentDate(), "d MMM yyyy");
    const Certificate certificate =
        must(certificateOf(session.tester, session.settings, session.advancedVerify, session.verifyData));
    EXPECT_TRUE(must(printCertificate(certificate, path)));
    EXPECT_TRUE(contentOf(path).startsWith("%PDF"));
}

TEST(Road, LeadsFromANewSystemToRecordsThatAreRight)
{
    must(setUpSystem({sample::rootPath, sample::sysPath, "Lab1"}, {.Net_Adapter_Name = "tester0"}));
    std::unique_ptr<simulator::SimulatedBoard> board;
    {
        RunBench run(hardware, 0.05);
        run.bench.board->with([](simulator::Board &each) {
            each.channel(channel).errors = simulator::HiddenErrors::about(0.02);
        });
        enterHardware(run.session());
        calibrateAll(run);
        certify(run.session());
        EXPECT_TRUE(eventually([&] { return run.session().verifyLogs.isIdle(); }));
        if (HasFailure())
            FAIL() << run.user.seen().join('\n').toStdString();
        board = std::move(run.bench.board);
    }

    board->with([](simulator::Board &each) { each.channel(channel).appliedVolts = volts; });
    Laboratory lab(hardware);
    std::vector<Step> steps;
    for (const auto &[range, amperes] :
         {std::pair('1', "0.0001"), {'2', "0.004"}, {'3', "0.1"}, {'4', "4"}}) {
        for (const auto &step : {charge(amperes, range), discharge(amperes, range)}) {
            const QByteArray next = QByteArray::number(int(steps.size()) + 2).rightJustified(3, '0');
            steps.push_back(Step(step).end("StepTime", " = ", "0:0:2", next).report("StepTime", "0:0:1"));
        }
    }
    steps.push_back(endStep());
    lab.putProcedure("AllRanges", steps);
    lab.boards.push_back(std::move(board));
    lab.bind();
    frontend::enterMainLoop();
    lab.startTest({channel}, "AllRanges");
    std::map<int, double> trueAmperes; // by step
    ASSERT_TRUE(lab.runUntil(
        [&] {
            lab.boards[0]->with([&](simulator::Board &each) {
                const simulator::Channel &real = each.channel(channel);
                if (real.isRunning() && real.status().step_time > 50)
                    trueAmperes[real.status().Step + 1] = std::abs(real.amperes());
            });
            return frontend::stateOf(channel) == frontend::ChannelState::Completed;
        },
        90s))
        << lab.user->seen().join('\n').toStdString();

    frontend::dll::FlushCloseDataFile(channel, 2);
    formats::TReadDataFile file(frontend::LocateActiveFile(frontend::FindActiveFile(channel)));
    int compared = 0;
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;) {
        if (point.EndCode != simulator::EndCode::Report)
            continue;
        ++compared;
        const double fullScale =
            fullCurrent / std::array{33333.33, 1000., 33.3333, 1.}.at((point.StepNum - 1) / 2);
        EXPECT_NEAR(std::abs(point.Current), trueAmperes.at(point.StepNum), 0.0002 * fullScale)
            << point.StepNum;
        EXPECT_NEAR(point.Voltage, volts, 0.0002 * fullVoltage) << point.StepNum;
    }
    EXPECT_GE(compared, 8);
}

} // namespace
