/*
 * Exercises the thermocouple verification from the bare judging of temperatures up to the
 * operator's window. The bench tests select the special GUI, wait for the window to open and drive
 * it with clicks and typed or scanned text, with or without a simulated auxiliary board behind it.
 * Seconds of the test sequence are played by calling the tick directly, while effects that arrive
 * through the timer and the link are awaited with eventually.
 */
#include "engine/customer/tests/customerbench.h"
#include "engine/customer/thermocouples/report.h"
#include "engine/customer/thermocouples/verifyform.h"
#include "printing/printer/printer.h"
#include "records/devices/auxiliary.h"
#include "records/vocabulary.h"
#include "testing/windows/scan.h"

#include <QLabel>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QTableView>

using namespace engine;
using namespace engine::customer;
using namespace test;

namespace {

TEST(ThermocoupleLimits, HoldForEachInputAndAgainstTheOthers)
{
    // With fifteen inputs at 23.5 the trimmed mean is 23.5, so 25 is 1.5 away and passes, while
    // 25.6 and 21.4 are 2.1 away and fail. At 36 and 14 all inputs agree, and only the absolute
    // limits can fail them. NAN fails because its comparisons are false.
    const std::tuple<float, float, bool> cases[] = {{25, 23.5, true},    {25.6, 23.5, false},
                                                    {21.4, 23.5, false}, {36, 36, false},
                                                    {14, 14, false},     {NAN, 25, false}};
    for (const auto &[first, others, passes] : cases) {
        std::array<float, verifiedInputs> celsius{};
        celsius.fill(others);
        celsius[0] = first;
        EXPECT_EQ(judgeTemperatures(celsius)[0].isWithinLimits, passes) << first;
    }
}

// Runs a test from the window, without waiting for its seconds.
std::pair<QString, int> verdictAndTicks(QWidget &window)
{
    type(window, "BarcodeEdit", "TC-0042");
    click(window, "TestStartBtn");
    const QLabel &result = child<QLabel>(window, "ResultLabel");
    int ticks = 0;
    // The label stays empty until the test is done, so its text ends the loop. The cap of 100 is
    // above the longest sequence of 67 ticks and keeps a stuck test from hanging the run.
    for (; result.text().isEmpty() && ticks < 100; ++ticks)
        verificationTick();
    return {result.text(), ticks};
}

QString firstInput(const QWidget &window)
{
    return child<QTableView>(window, "Grid").model()->index(0, 0).data().toString();
}

TEST(ThermocoupleBench, PowersTheBoardForItsTestAndEndsTheProgramWhenClosed)
{
    Tester tester(linkedApi(), {.auxBoards = 1});
    tester.settings.Special_GUI = records::ThermocoupleVerification;
    // A slope of 1 lets the simulated 25 arrive as 25 degrees, which the grid shows as 25 * 1.8 +
    // 32 = 77.0 F.
    for (int input = 0; input < verifiedInputs; ++input)
        tester.auxBoards[0].Panel[0].Input[input].Cal.slope = 1;
    tester.addBoard();
    simulator::SimulatedAuxBoard &board = tester.addAuxBoard();
    board.with([](auto &aux) { aux.inputs.fill(25); });
    const auto isPowered = [&] { return board.with([](auto &aux) { return aux.groupOutputs[1][0] == 1; }); };
    board.with([](auto &aux) { aux.groupOutputs[1] = {1}; }); // by a program that was killed
    tester.switchOn();
    QWidget &window = windowOnceOpen("TTC_VerifyForm");
    ASSERT_TRUE(eventually([&] { return firstInput(window) == "Ch. 1      77.0 F"; }));
    // Nobody has pressed a button yet: the power goes off because the first tick sends the wanted
    // state, which starts as off.
    EXPECT_TRUE(eventually([&] { return !isPowered(); }));

    click(window, "TestStartBtn");
    EXPECT_EQ(lastMessage(tester), "You must enter a barcode.");
    // One tick leaves Start, 30 warm up with passing inputs, 5 settle and one finishes: 37.
    EXPECT_EQ(verdictAndTicks(window), std::pair(QString("Pass"), 37));
    EXPECT_TRUE(eventually([&] { return !isPowered(); }));
    lookAt(window);

    // On a finished test this button clears, which brings back Idle and so enables the programming
    // button for the next click.
    click(window, "TestStartBtn");
    click(window, "ProgrammingOnOffBtn");
    EXPECT_FALSE(child(window, "TestStartBtn").isEnabled());
    EXPECT_TRUE(eventually(isPowered));
    // A silent board misses the command to switch off and stays powered. Once it answers again,
    // the repeated command of a later tick must get through without another click.
    board.setFaults({.silent = true});
    click(window, "ProgrammingOnOffBtn");
    EXPECT_TRUE(isPowered());
    board.setFaults({});
    EXPECT_TRUE(eventually([&] { return !isPowered(); }));
    click(window, "ProgrammingOnOffBtn");
    EXPECT_TRUE(eventually(isPowered));
    // A request that is already pending must survive closing, which may only add its own bit.
    tester.engineRequests = records::PositionsStored;
    window.close();
    EXPECT_EQ(tester.engineRequests, records::PositionsStored | records::ShutDown);
    EXPECT_TRUE(eventually([&] { return !isPowered(); }));
}

TEST(ThermocoupleBench, TakesTheNextBoardsCodeNeitherForACommandNorForThisBoards)
{
    Bench bench(linkedApi());
    bench.settings.Special_GUI = records::ThermocoupleVerification;
    bench.initialize();
    QWidget &window = windowOnceOpen("TTC_VerifyForm");
    type(window, "BarcodeEdit", "BOARD 1");
    click(window, "TestStartBtn");
    verificationTick();
    // A focused button could take the scan as a press, which would clear the running test, and a
    // focused edit could take the new code as text. Both the button's caption and the barcode must
    // therefore stay as they were.
    for (const char *focused : {"TestStartBtn", "BarcodeEdit"}) {
        child(window, focused).setFocus();
        scan(window, "BOARD 2");
        EXPECT_EQ(child<QPushButton>(window, "TestStartBtn").text(), "In progress");
        EXPECT_EQ(child<QLineEdit>(window, "BarcodeEdit").text(), "BOARD 1");
    }
}

TEST(ThermocoupleBench, FailsWithoutItsBoard)
{
    Bench bench(linkedApi());
    bench.settings.Special_GUI = records::ThermocoupleVerification;
    bench.initialize();
    QWidget &window = windowOnceOpen("TTC_VerifyForm");
    // Without readings the inputs never pass, so the warm-up runs its full 60 ticks: 1 + 60 + 5 +
    // 1 = 67.
    EXPECT_EQ(verdictAndTicks(window), std::pair(QString("Fail"), 67));
    EXPECT_EQ(firstInput(window), "Ch. 1      No controller");
    EXPECT_EQ(bench.countEvents(0, 102), 0);
}

TEST(ThermocoupleBench, PrintsEachInputsVerdict)
{
    TValues results;
    results.fill({.isWithinLimits = true});
    results[1].isWithinLimits = false;
    must(platform::makeFolders("C:\\Trevik"));
    printing::TPrinter &printer = printing::Printer();
    must(printer.SetPrinterIndex(int(printer.Printers().indexOf(printing::pdfPrinterName))));
    printer.setOutputFile("C:\\Trevik\\report.pdf");
    must(printVerification("TC-0042", results));

    QProcess reader;
    reader.start("pdftotext", {"-layout", platform::nativePath("C:\\Trevik\\report.pdf"), "-"});
    reader.waitForFinished();
    // Simplifying reduces the layout's runs of blanks to single spaces. The last column number,
    // 16, is then followed by the sixteen verdicts, of which the second fails, and by the overall
    // FAIL.
    EXPECT_THAT(reader.readAll().simplified().toStdString(),
                testing::MatchesRegex(".*Barcode: TC-0042 1 2 .* 16 PASS FAIL (PASS ){14}FAIL"));
}

} // namespace
