/*
 * Measures the calibration program on large testers: replacing full logs, starting with them,
 * grading again, and writing the consolidated log and the certificate. Two further tests time a
 * run, once when it is stopped and once from start to end against the pauses it has to make. The
 * large cases fill a session with the same verification record for each channel, type, range and
 * direction. Most figures cover the work up to its visible end, so the timed functions also
 * process events or wait until the log writer or the run is idle.
 */
#include "benchmarks/figures.h"
#include "calibration/core/reports/consolidatedlog.h"
#include "calibration/core/run/readings.h"
#include "calibration/tests/core/bench.h"
#include "calibration/windows/main/maincalform.h"
#include "calibration/windows/verification/certificateprint.h"

#include <QApplication>
#include <QLineEdit>
#include <QTabWidget>

namespace {

using namespace calibration;

constexpr int channels = 512;

// Fills the session's data in memory and writes no log. Each range adds 512 channels x 2 types x 2
// directions = 2,048 records.
void fillVerifications(Session &session)
{
    VerifyParam record = newVerification(session.settings, 5);
    record.points.fill({1.2345678, 1.2345612, 1.2345634, 0.000123});
    record.shunts.fill({.ShuntValue = 0.05});
    for (int channel = 0; channel < channels; ++channel) {
        for (const VerifyType type : {VerifyType::PreCal, VerifyType::PostCal}) {
            for (int range = voltageRange; range <= fullRange; ++range) {
                for (const bool charges : {false, true})
                    session.verifyData.replace(type, {channel, charges, range}, record);
            }
        }
    }
}

void writeFullLogs(Session &session)
{
    fillVerifications(session);
    // Waits for the writer, so that a time taken around it covers the whole replacement and not
    // just the handing over.
    const auto replace = [&](VerifyLog log) {
        session.verifyLogs.write(session.verifyData, log);
        session.verifyLogs.waitUntilIdle();
    };
    replace(VerifyLog::Voltage);
    bench::report("A full log of currents is replaced in",
                  bench::secondsOf([&] { replace(VerifyLog::Current); }, 3) * 1000, 200, "ms");
    // Without the wait this is the time for which the caller itself is held up; the rest of the
    // writing goes on after the call.
    const double held =
        bench::secondsOf([&] { session.verifyLogs.write(session.verifyData, VerifyLog::Current); }, 1);
    bench::report("The window's thread is held by that for", held * 1000, 50, "ms");
    // The writing has to be over before a caller goes on to load the session.
    session.verifyLogs.waitUntilIdle();
}

TEST(TheCalibrationProgram, StartsOnALargeTesterWithFullLogs)
{
    constexpr double longest = 2;
    test::CalibrationBench bench({.channels = channels, .temperatures = false});
    test::Operator user;
    writeFullLogs(*bench.session);
    // Kept outside the timed function, because the same window is used for the grading below.
    std::unique_ptr<calibration::TMainCalForm> window;
    const double seconds = bench::secondsOf(
        [&] {
            bench.load();
            window = std::make_unique<calibration::TMainCalForm>(*bench.session);
            window->start(bench.faults);
            // What the start has left in the event queue belongs to the time a user waits.
            QApplication::processEvents();
        },
        1);
    bench::report("The calibration program starts with 512 channels in", seconds, longest, "s");

    constexpr int verificationPage = 4;
    // Qt does not paint a page hidden behind another tab, so this one is brought to the front for
    // its drawing to count.
    window->findChild<QTabWidget *>("PageControl1")->setCurrentIndex(verificationPage);
    auto *criterion = window->findChild<QLineEdit *>("CurrentPassingEdit");
    const double regrade = bench::secondsOf(
        [&] {
            // The text alternates between two values, since setting the same text again emits no
            // change and nothing would be graded.
            criterion->setText(criterion->text() == "0.03" ? "0.04" : "0.03");
            QApplication::processEvents();
        },
        3);
    bench::report("All verifications are graded again in", regrade * 1000, 200, "ms");
    window.reset();
}

TEST(ACertificate, IsPrintedForALargeTester)
{
    constexpr double longest = 20, longestLog = 1;
    test::CalibrationBench bench({.channels = channels, .temperatures = false});
    Session &session = *bench.session;
    fillVerifications(session);
    session.settings.report.calibrationDate = "31 Dec 2099";
    bench::report(
        "The consolidated log of 512 channels is written in",
        bench::secondsOf(
            [&] { test::must(UpdateConsolidatedLog(session.tester, session.settings, session.verifyData)); },
            1),
        longestLog, "s");
    // Covers both gathering the certificate's content and writing it as a PDF.
    const double seconds = bench::secondsOf(
        [&] {
            const Certificate certificate = test::must(
                certificateOf(session.tester, session.settings, session.advancedVerify, session.verifyData));
            test::must(printCertificate(certificate, sample::sysPath + "\\certificate.pdf"));
        },
        1);
    bench::report("The certificate of 512 channels is saved in", seconds, longest, "s");
}

TEST(ARun, SwitchesItsChannelsOffWhenItIsStopped)
{
    test::CalibrationBench bench;
    calibration::Run &run = bench.session->run;
    // Starts a run that switches on the first `count` channels and then pauses for an hour, so
    // that it does not end before it is stopped. The time runs from the stop until the board shows
    // these channels off and the run is idle.
    const auto secondsToStop = [&](int count) {
        bool isOn = false;
        test::must(run.start({}, [&] {
            for (int channel = 0; channel < count; ++channel)
                run.SetChannelOutput(channel, {});
            // Queued behind the orders for the outputs, so the flag tells that they have had their
            // turn.
            run.steps.then([&] {
                isOn = true;
                run.steps.pause(std::chrono::hours(1));
            });
        }));
        EXPECT_TRUE(test::eventually([&] { return isOn; }));
        return bench::secondsOf(
            [&] {
                run.stop();
                EXPECT_TRUE(test::eventually([&] {
                    // Asks the simulated board and not the run, so an order that never arrived
                    // would show.
                    return bench.board->with([&](simulator::Board &board) {
                        for (int channel = 0; channel < count; ++channel) {
                            if (board.channel(channel).isMaintained())
                                return false;
                        }
                        return true;
                    });
                }));
                EXPECT_TRUE(test::eventually([&] { return run.state() == calibration::Run::State::Idle; }));
            },
            1);
    };
    bench::report("A stopped run is at rest after", secondsToStop(1) * 1000, 300, "ms");
    // Each channel beyond the first is allowed 200 ms more, which makes 1,700 ms for eight.
    bench::report("The same with 8 channels on", secondsToStop(8) * 1000, 300 + 7 * 200, "ms");
}

// What a point has to take: the pauses after orders and readings, and those between polls, since the board
// reports its 8 channels in turn.
TEST(ARun, LosesLittleTimeBetweenItsPauses)
{
    constexpr int points = 20;
    // In seconds for each point: 0.195 for orders, 0.4 for readings and 0.5 for settling, together
    // 1.095. The settling has to match the pause of 500 ms in measurePoint.
    constexpr double orders = 3 * 0.065, readings = 4 * (0.02 + 8 * 0.01), settling = 0.5;
    test::CalibrationBench bench;
    calibration::Run &run = bench.session->run;
    // Queues the steps of one point and returns. The reading is put into a step of its own, so
    // that it begins after the pause and not while the steps are being queued.
    const auto measurePoint = [&] {
        run.SetChannelOutput(0, {});
        run.steps.pause(std::chrono::milliseconds(500));
        run.steps.then([&] { AverageRawReading(run, 0, Word::Voltage, [](const auto &) {}); });
        run.switchOff(0);
    };
    const double seconds = bench::secondsOf(
        [&] {
            test::must(run.start({}, [&] {
                for (int point = 0; point < points; ++point)
                    measurePoint();
            }));
            EXPECT_TRUE(test::eventually([&] { return run.state() == calibration::Run::State::Idle; },
                                         std::chrono::minutes(2)));
        },
        1);
    // Twenty points need 21.9 s. A run of 22.5 s would be reported as about 2.7 %, and the limit
    // of 5 % is reached at about 23 s.
    const double needed = points * (orders + readings + settling);
    bench::report("A run lasts longer than its pauses by", (seconds / needed - 1) * 100, 5, "%");
}

} // namespace
