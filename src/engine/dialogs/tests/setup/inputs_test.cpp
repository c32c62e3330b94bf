#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "engine/dialogs/auxinputs/assignments.h"
#include "engine/dialogs/tests/setup/setupbench.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/wire/requests.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/rights.h"

#include <QTabWidget>
#include <QTimer>

namespace {

using namespace test;
using namespace engine::dialogs;
using enum records::ChannelState;
using engine::base::arrays;
using platform::Button;
using testing::ElementsAre;

TEST(DigitalIo, TiesPinsToChannelsAndSwitchesThemUnderMaintenance)
{
    SetupBench bench({.auxBoards = 1});
    bench.settings.SW_DIG_OUT_Boards = 2;
    bench.settings.SW_DIG_IN_Boards = 1;
    putFile(bench.file("MaintDIO.cfg"), "");
    bench.addBoard();
    simulator::SimulatedAuxBoard &aux = bench.addAuxBoard();
    aux.with([](auto &board) { board.moduleInputs[1] = 2; });
    bench.switchOn();
    ASSERT_TRUE(bench.reaches(7, Available));
    bench.engine->SW_DIG_IO_Config();
    QWidget &window = opened("TSW_DIG_IO_Form");

    const Grid out(window, "OutGrid");
    EXPECT_FALSE(out.click(32, 6)) << "no channel, so no bit";
    out.choose(33, 5, "7");
    out.choose(33, 6, "3");
    out.choose(32, 5, "8");
    out.choose(32, 6, "3");
    out.choose(33, 5, "8");
    EXPECT_EQ(out.text(33, 6), "None");
    out.choose(32, 7, "ON");
    lookAt(window);

    bench.engine->MainTimerEnabled(0);
    bench.positions[7].Stat = Active;
    EXPECT_FALSE(out.click(32, 5));
    click(window, "SaveOutBtn");
    EXPECT_TRUE(bench.isTold("Channel 8 is not available"));
    EXPECT_EQ(arrays().digitalLines[7].DigOut[2], 0xFFFF);
    bench.positions[7].Stat = Available;
    bench.engine->MainTimerEnabled(-1);

    click(window, "SaveOutBtn");
    EXPECT_TRUE(bench.isTold("Pin 34 has a channel, but no bit: no step switches it."));
    EXPECT_EQ(contentOf(bench.file("SWDigXref.cfg")).mid(7 * 32, 8).toHex(), "ffffffff2000ffff");
    EXPECT_EQ(contentOf(bench.file("MaintDIO.cfg")).indexOf(1), 64);
    EXPECT_TRUE(
        eventually([&] { return aux.with([](auto &board) { return board.moduleOutputs[4]; }) == 1; }));

    child<QTabWidget>(window, "PageControl1").setCurrentIndex(1);
    const Grid in(window, "InGrid");
    EXPECT_TRUE(eventually([&] { return in.at(9, 0).data(Qt::BackgroundRole) == QColor(Qt::green); }));
    in.choose(9, 5, "1");
    in.choose(9, 6, "8");
    click(window, "SaveInBtn");
    lookAt(window, "DigitalInputs");
    out.choose(40, 5, "1");
    bench.user.willAnswer(Button::Cancel);
    click(window, "CloseBtn");
    EXPECT_TRUE(bench.isTold("Digital outputs not saved. Close without saving?") && window.isVisible());
    must(engine::base::LoadSWDigXref());
    EXPECT_EQ(arrays().digitalLines[0].DigIN[7], 9);
    EXPECT_EQ(arrays().digitalLines[7].DigOut[2], 32);
}

class AuxInputs : public testing::Test
{
protected:
    AuxInputs()
    {
        for (int panel = 0; panel < 5; ++panel) {
            bench.auxBoards[0].Panel[panel].Kind = panel == 0 ? 2 : 1;
            for (records::VBAiParam &input : bench.auxBoards[0].Panel[panel].Input) {
                input = {.RGE = {.high = 10}, .Cal = {.slope = 0.001f}};
                platform::setField(input.RGE.engUnit, u" V ");
            }
        }
        bench.bind();
        bench.engine->AssignAux();
        window = &opened("TAuxAssignForm");
        child<QTimer>(*window, "CalTimer").setInterval(1);
    }

    // Input 17 reads `raw` while the operator enters `value`; an empty one cancels.
    void enterPoint(const QString &proposed, int raw, const QString &value)
    {
        ASSERT_TRUE(eventually([] { return openWindow("TCalInputForm"); }));
        QWidget &box = opened("TCalInputForm");
        EXPECT_EQ(child(box, "InputEdit").property("text"), proposed);
        arrays().auxBuffers[0].Buf[0][16] = quint16(raw);
        type(box, "InputEdit", value);
        click(box, value.isEmpty() ? "CancelBtn" : "OKBtn");
    }

    SetupBench bench{{.auxBoards = 1}};
    QWidget *window;
};

TEST_F(AuxInputs, TheOneAddedByMistakeIsTheOneRemoved)
{
    const Grid inputs(*window, "AuxGrid");
    type(*window, "ChannelSE", "7");
    for (const int row : {6, 7}) {
        inputs.click(row, 0);
        click(*window, "AddBtn");
    }
    click(*window, "RemoveBtn");
    QTest::lastMouseTimestamp -= 400; // twice, as fast as a double click
    click(*window, "RemoveBtn");
    EXPECT_THAT(inputsOf(6), ElementsAre(6));
}

TEST_F(AuxInputs, AreRemovedByWhoeverClicksSteadily)
{
    const Grid inputs(*window, "AuxGrid");
    for (const int row : {6, 7}) {
        inputs.click(row, 0);
        click(*window, "AddBtn");
    }
    for (int clicks = 0; clicks < 3; ++clicks) { // twice a second
        QTest::mousePress(&child(*window, "RemoveBtn"), Qt::LeftButton);
        QTest::lastMouseTimestamp += 120;
        QTest::mouseRelease(&child(*window, "RemoveBtn"), Qt::LeftButton);
        QTest::lastMouseTimestamp += 380 - QTest::mouseDoubleClickInterval;
    }
    EXPECT_THAT(inputsOf(0), ElementsAre());
}

TEST_F(AuxInputs, AreAssignedToNoChannelByHalfOfItsNumber)
{
    type(*window, "ChannelSE", "40");
    EXPECT_EQ(child(*window, "AddBtn").property("text"), "Assign aux pos 1 to channel 1");
    click(*window, "AddBtn");
    EXPECT_TRUE(bench.isTold("There is no 40. Enter a number from 1 to 8. It stays at 1."));
    EXPECT_TRUE(inputsOf(0).empty() && inputsOf(3).empty());
}

TEST_F(AuxInputs, AreKeptByKindAndOnlyForAvailableChannels)
{
    const Grid inputs(*window, "AuxGrid");
    type(*window, "ChannelSE", "8");
    for (const int row : {2, 19, 127}) {
        inputs.click(row, 0);
        click(*window, "AddBtn");
    }
    EXPECT_EQ(contentOf(bench.file("AuxAssignment.dat")).toHex(), "0700140007000300");
    EXPECT_EQ(inputs.text(2, 8) + inputs.text(127, 8), "YESNO");

    bench.positions[7].Stat = Active;
    click(*window, "RemoveBtn");
    EXPECT_TRUE(bench.isTold("Channel 8 is not available"));
    bench.positions[7].Stat = Available;
    bench.rawAuxReadings[0].Input[20] = 4200;
    inputs.click(19, 0);
    EXPECT_TRUE(eventually([&] { return inputs.text(19, 6) == "4.200  V "; }));
    lookAt(*window);
    click(*window, "RemoveBtn");
    EXPECT_THAT(inputsOf(7), ElementsAre(2));

    QTest::mouseDClick(inputs.view.viewport(), Qt::LeftButton, {},
                       inputs.view.visualRect(inputs.at(19, 0)).center());
    QTest::keyClicks(inputs.click(19, 7), "Positive tab");
    click(*window, "CloseBtn");
    EXPECT_FALSE(bench.engine->AssignAuxVisible());
    EXPECT_EQ(contentOf(bench.file("aiData.cfg")).mid(8 + 1311 + 2 + 3 * 77 + 37, 13), "Positive tab ");

    std::vector<int> fifty(50);
    std::iota(fifty.begin(), fifty.end(), 0);
    must(AssignAuxInputs(0, fifty));
    EXPECT_EQ(arrays().extendedAuxReadings[0].size(), 2u);
}

TEST_F(AuxInputs, ThoseThatGetAnotherNumberAreNamed)
{
    const Grid inputs(*window, "AuxGrid");
    type(*window, "ChannelSE", "6");
    for (const int row : {5, 20, 7}) {
        inputs.click(row, 0);
        click(*window, "AddBtn");
    }
    EXPECT_THAT(bench.user.seen(), ElementsAre());
    inputs.click(0, 0);
    click(*window, "AddBtn");
    EXPECT_TRUE(bench.isTold("Input 1 is now number 1 of its kind on channel 6, in place of input 6."));
}

TEST_F(AuxInputs, OnlyAConfirmedCalibrationChangesAnything)
{
    const records::CalParam &cal = bench.auxBoards[0].Panel[1].Input[0].Cal;
    const auto calibrate = [&](int lowRaw, const QString &lowValue, const QString &outcome) {
        click(*window, "CalBtn");
        enterPoint("7.50", 30000, "8");
        enterPoint("2.50", lowRaw, lowValue);
        EXPECT_TRUE(bench.isTold(outcome)) << outcome.toStdString();
    };
    Grid(*window, "AuxGrid").click(16, 0);
    EXPECT_FALSE(child(*window, "CalBtn").isEnabled());
    bench.enterPassword(child(*window, "CalPanel"));
    click(*window, "CalBtn");
    EXPECT_TRUE(bench.isTold(records::featureDenied));
    bench.engine->SetOperatorRights(records::flagOf(records::Right::CalibrateAux));

    calibrate(10000, "", "Calibration aborted.");
    calibrate(30000, "3", "Calibration failed.");
    bench.user.willAnswer(Button::Cancel);
    calibrate(10000, "3", "Calibration cancelled.");

    must(AssignAuxInputs(3, {16}));
    click(*window, "CalBtn");
    bench.positions[3].Stat = Active;
    enterPoint("7.50", 30000, "8");
    enterPoint("2.50", 10000, "3");
    EXPECT_TRUE(bench.isTold("NOT calibrated"));
    EXPECT_EQ(cal.slope, 0.001f);
    EXPECT_FALSE(platform::fileExists(bench.file("aiData.cfg")));

    bench.positions[3].Stat = Available;
    ASSERT_TRUE(eventually([&] { return child(*window, "CalBtn").isEnabled(); }));
    calibrate(10000, "3", "Calibration saved.");
    const auto stored =
        platform::valueAt<records::CalParam>(contentOf(bench.file("aiData.cfg")), 8 + 1311 + 2 + 29);
    EXPECT_FLOAT_EQ(stored.slope, 0.00025f);
    EXPECT_NEAR(stored.offset, 0.5, 1e-5);
}

TEST_F(AuxInputs, AskBeforeTheyTakeAReferenceThatCanNotBeMeant)
{
    bench.auxBoards[0].Panel[1].Kind = 3;
    bench.engine->SetOperatorRights(records::flagOf(records::Right::CalibrateAux));
    bench.enterPassword(child(*window, "CalPanel"));
    Grid(*window, "AuxGrid").click(16, 0);
    for (const auto &[high, doubt] : {std::pair("75", "75 lies outside"), {"0.75", "0.75 is not above"}}) {
        click(*window, "CalBtn");
        enterPoint("7.50", 10000, high);
        bench.user.willAnswer(Button::No);
        enterPoint("2.50", 20000, "2.5");
        EXPECT_TRUE(eventually([&] { return bench.user.seen().filter(doubt).size() == 1; })) << doubt;
        EXPECT_TRUE(bench.isTold("Calibration cancelled."));
    }
    EXPECT_FALSE(platform::fileExists(bench.file("aiData.cfg")));
}

// The sensor would be in the calibrator, and not on the cell.
TEST_F(AuxInputs, ThatATestsLimitsNameAreNotCalibrated)
{
    bench.chParms[5].chg.TempMaxChanTemp = 4;
    bench.chParms[5].chg.GlobalAuxMonChan = 20;
    for (const records::ChannelState state : {Available, Suspended, NotUsed}) {
        bench.positions[5].Stat = state;
        EXPECT_EQ(isInputIdle(3), state != Suspended);
        EXPECT_EQ(isInputIdle(19), state != Suspended);
        EXPECT_TRUE(isInputIdle(4));
    }
}

// What is shown of a temperature is the average of the last seconds.
TEST(AuxCalibration, ReadsATemperatureAsItIsNow)
{
    SetupBench bench({.auxBoards = 1});
    bench.settings.AiThermoFilter = 20;
    bench.auxBoards[0].Panel[0].Kind = 2;
    bench.auxBoards[0].Panel[0].Input[0] = {.RGE = {.high = 100}, .Cal = {.slope = 1}};
    bench.addBoard();
    simulator::SimulatedAuxBoard &aux = bench.addAuxBoard();
    bench.switchOn();
    ASSERT_TRUE(eventually([] { return arrays().auxBuffers[0].BufSize == 20; }));
    bench.engine->SetOperatorRights(records::flagOf(records::Right::CalibrateAux));
    bench.engine->AssignAux();
    QWidget &window = opened("TAuxAssignForm");
    child<QTimer>(window, "CalTimer").setInterval(1);
    bench.enterPassword(child(window, "CalPanel"));
    click(window, "CalBtn");
    const auto polls = [&] { return aux.with([](auto &board) { return board.heard(0xFF); }); };
    for (const auto &[celsius, raw] : {std::pair("75", 30000), {"25", 10000}}) {
        ASSERT_TRUE(eventually([] { return openWindow("TCalInputForm"); }));
        aux.with([=](auto &board) { board.inputs[0] = quint16(raw); });
        ASSERT_TRUE(eventually([&, before = polls()] { return polls() > before + 2; }));
        type(opened("TCalInputForm"), "InputEdit", celsius);
        click(opened("TCalInputForm"), "OKBtn");
    }
    EXPECT_TRUE(bench.isTold("Calibration saved."));
    EXPECT_FLOAT_EQ(bench.auxBoards[0].Panel[0].Input[0].Cal.slope, 0.0025f);
}

TEST(AuxCalibration, TakesNoReadingFromABoardThatHasStoppedAnswering)
{
    SetupBench bench({.auxBoards = 1});
    bench.auxBoards[0].Panel[0].Kind = 1;
    bench.addBoard();
    simulator::SimulatedAuxBoard &aux = bench.addAuxBoard();
    bench.switchOn();
    ASSERT_TRUE(bench.reaches(7, Available));
    bench.engine->SetOperatorRights(records::flagOf(records::Right::CalibrateAux));
    bench.engine->AssignAux();
    QWidget &window = opened("TAuxAssignForm");
    child<QTimer>(window, "CalTimer").setInterval(1);
    bench.enterPassword(child(window, "CalPanel"));
    click(window, "CalBtn");
    ASSERT_TRUE(eventually([] { return openWindow("TCalInputForm"); }));

    aux.with([](auto &board) { board.faults.silent = true; });
    ASSERT_TRUE(
        eventually([] { return engine::link::BoardLinkState(1) < engine::link::LinkRecord::healthy; }));
    click(opened("TCalInputForm"), "OKBtn");
    EXPECT_TRUE(bench.isTold("Calibration aborted. The auxiliary board does not answer."));
    EXPECT_EQ(child(window, "CalProgressBar").property("value"), 0);
}

} // namespace
