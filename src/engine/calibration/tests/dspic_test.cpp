/*
 * Drives the window's dsPIC modes against a simulated auxiliary processor and checks which
 * calibration words the device holds at each stage. The fixture loads the device with known words,
 * opens the tester and leaves the window in dsPIC mode. A run prompts for two points, and for each
 * one measure() first sets what the device will read and then confirms the prompt. held() asks the
 * device itself, so a test sees what really arrived there and not what the program believes.
 */
#include "engine/calibration/tests/workshop.h"
#include "engine/devices/r950/auxprocessors.h"
#include "platform/files/files.h"
#include "simulator/r950/processor.h"

namespace engine::calibration {
namespace {

using namespace test;
using simulator::R950Processor;
using Adjust = std::array<qint16, 6>;

// The words are copied bit for bit into the device's record, so their order and number must match
// it. A calibration changes only the first two; the other four differ in value and sign so that a
// lost or swapped one shows.
constexpr Adjust original{30000, -12, 111, -222, 333, -444};
constexpr int calibrationCommand = 112;

struct DsPic : testing::Test {
    DsPic()
    {
        records::TVBChParm &channel = shop.chParms[0];
        channel.chg.Imax = channel.chg.Ilim = channel.dis.Imax = 20;
        channel.chg.Plim = 100;
        // For a charging step that also a busy machine sees.
        channel.chg.LowCurrentCtrlDelay = 255;
        shop.boards[0].minorTic = 12500;
        processor->with([](R950Processor &device) {
            device.calibration = std::bit_cast<records::ETHERCONFIG_STRUCT_T>(original);
        });
        shop.open(20);
        devices::ProgramAuxBoards();
        form = &shop.openCalibration();
        pick(*form, "CalModeCB", "dsPIC");
    }

    Adjust held()
    {
        return processor->with(
            [](R950Processor &device) { return std::bit_cast<Adjust>(device.calibration); });
    }

    void measure(quint16 dac, quint16 sensed)
    {
        QWidget &prompt = shop.window("TCalInputForm");
        // The readings must be in place before the click, because confirming the prompt lets the
        // run go on to read them. The whole record is replaced, so words not named here fall back
        // to their defaults.
        processor->with(
            [=](R950Processor &device) { device.readings = {.DAC2_5608 = dac, .Battery_Vsense = sensed}; });
        click(prompt, "OKBtn");
    }

    QString runBothPoints()
    {
        return shop.run(*form, [this] {
            measure(10000, 10100);
            measure(30000, 30500);
        });
    }

    // Declared before shop, so the device is already running when the tester is built and outlives
    // it at the end.
    std::unique_ptr<simulator::SimulatedR950Processor> processor =
        must(simulator::SimulatedR950Processor::start(*platform::parseAddress(u"192.168.127.40")));
    Workshop shop{{.systemType = 6}};
    QWidget *form;
};

TEST_F(DsPic, IsCalibratedAndKeepsItsOtherValues)
{
    ASSERT_EQ(runBothPoints(), "Done");
    // The run has put the old words back; its result waits among the new values until Save.
    EXPECT_EQ(held(), original);
    EXPECT_TRUE(shop.comesToRest());
    EXPECT_EQ(shop.cell(*form, "CalGrid", 21, 1), "30000");
    lookAt(*form, "TZiraziVuzForm-dsPIC");
    EXPECT_EQ(shop.told([&] { click(*form, "SaveBtn"); }), "Etherconfig saved");
    // The DAC spans 20000 and the sensed values 20400, a ratio of 1.02, and 1.02 * 32768 =
    // 33423.36. That is above 32767, so the word is held as a negative qint16, hence the cast. The
    // line through both points is 1.02 * DAC - 100, and -100 / 1.02 = -98.04 agrees with the
    // offset.
    EXPECT_EQ(held(), (Adjust{qint16(33423), -98, 111, -222, 333, -444}));
    EXPECT_EQ(contentOf(shop.sysPath + "\\R950EtherConfig.cfg"), platform::bytesOf(held()).toByteArray());
}

TEST_F(DsPic, ClosingDropsNoValuesThatItsModeDoesNotSave)
{
    // Model rows count from 0 and cell() from 1, so index 2 here is row 3 below.
    QAbstractItemModel &grid = *child<QTableView>(*form, "CalGrid").model();
    grid.setData(grid.index(2, 2), "1.01"); // of the current
    for (const char *mode : {"dsPIC", "Voltage"}) {
        pick(*form, "CalModeCB", mode);
        shop.user.willAnswer(platform::Button::Yes);
        click(*form, "CloseBtn");
        EXPECT_TRUE(eventually([&] { return child(*form, "SaveBtn").isEnabled(); })) << mode;
        EXPECT_TRUE(shop.user.seen().last().startsWith("Nothing was saved")) << mode;
        EXPECT_EQ(shop.cell(*form, "CalGrid", 3, 2), "1.01") << mode;
    }
    pick(*form, "CalModeCB", "Current");
    shop.user.willAnswer(platform::Button::Yes);
    click(*form, "CloseBtn");
    shop.check();
    EXPECT_FLOAT_EQ(shop.stored(0).chg.Islope3, 1.01);
}

TEST_F(DsPic, IsVerifiedWithoutBeingWritten)
{
    pick(*form, "CalModeCB", "dsPIC verify");
    ASSERT_EQ(runBothPoints(), "Done");
    EXPECT_EQ(shop.text(*form, "VerifyEdit"), "X1-Y1=10000-10100=-100; X2-Y2=30000-30500=-500");
    // Verifying works with the processor's own words, so not even neutral ones may be written.
    EXPECT_EQ(processor->with([](R950Processor &device) { return device.calibrationsWritten; }), 0);
}

TEST_F(DsPic, GetsItsCalibrationBackOnEveryWayOut)
{
    // Wraps an action so that it strikes while the channel is charging and the device holds the
    // neutral first word, 32767. A failed ASSERT leaves only this lambda, and the action is then
    // skipped.
    const auto inMidTest = [this](std::function<void()> act) {
        return [=, this] {
            measure(10000, 10100);
            ASSERT_TRUE(shop.reaches(0, ChannelState::Active));
            EXPECT_EQ(held()[0], 32767);
            act();
        };
    };
    const std::pair<std::function<void()>, const char *> cases[] = {
        {[&] { shop.user.willAnswer(platform::Button::No); }, "Calibration aborted"},
        {[&] { click(shop.window("TCalInputForm"), "CancelBtn"); }, "Calibration aborted."},
        {inMidTest([&] { shop.engine->SafetyChStopDLL(0, 1); }), "Fail"},
        {inMidTest([&] { shop.window("TGetdsPICreadingForm").close(); }), "Calibration aborted."},
        {[&] {
             // The lowered limit stays in the array, so this case comes last; what follows the
             // loop stops at the first prompt and needs no charging step.
             shop.chParms[0].chg.Ilim = 5; // the procedure is refused
             measure(10000, 10100);
         },
         "Fail"}};
    for (const auto &[act, message] : cases) {
        const int sent = shop.heard(calibrationCommand);
        shop.run(*form, act);
        // An ending may bring a further message, so the expected one may be either of the last
        // two. The match is exact, full stop included.
        EXPECT_TRUE(shop.user.seen().mid(shop.user.seen().size() - 2).contains(message)) << message;
        EXPECT_EQ(held(), original) << message;
        EXPECT_GT(shop.heard(calibrationCommand), sent);
        EXPECT_TRUE(shop.comesToRest()) << message;
    }
    click(*form, "StartBtn");
    shop.window("TCalInputForm");
    form->close();
    shop.check();
    EXPECT_EQ(held(), original);
}

TEST_F(DsPic, GetsItsCalibrationBackAfterItOrTheProgramWasAway)
{
    // Ends a run while the device is silent, so that the old words cannot be sent back. Once it
    // answers again it must still hold the neutral word, which is the state the rest of the test
    // starts from.
    const auto cutOff = [this](const std::function<void()> &end) {
        click(*form, "StartBtn");
        shop.window("TCalInputForm");
        processor->setFaults({.silent = true});
        end();
        processor->setFaults({});
        EXPECT_EQ(held()[0], 32767);
    };
    // Used with eventually(), so the boards are programmed again on each try until the old words
    // are back.
    const auto isBack = [this] {
        devices::ProgramAuxBoards();
        return held() == original;
    };
    cutOff([&] { click(shop.window("TCalInputForm"), "CancelBtn"), shop.comesToRest(); });
    EXPECT_EQ(runBothPoints(), "Done"); // the neutral values are not taken for its own ones
    EXPECT_EQ(held(), original);

    cutOff([&] { click(shop.window("TCalInputForm"), "CancelBtn"), shop.comesToRest(); });
    EXPECT_TRUE(eventually(isBack));
    // The count is still one after two interruptions: the complete run put the words back after
    // the first without adding this event.
    EXPECT_EQ(shop.countEvents(1, 43), 1);

    cutOff([&] { shop.restart(); });
    EXPECT_TRUE(eventually(isBack));
    EXPECT_TRUE(eventually([&] { return shop.countEvents(1, 43) == 2; }));
    // The kept copy of the old words must be gone once they are restored, or a later start would
    // find it again.
    EXPECT_EQ(platform::findFiles(shop.sysPath, "R950Before*"), QStringList());
}

TEST_F(DsPic, RefusesWhatWouldHarmIt)
{
    processor->with([](R950Processor &device) { device.readings.HS_Vsense = 4097; });
    EXPECT_THAT(shop.told([&] { shop.run(*form); }).toStdString(),
                testing::StartsWith("The high-voltage feed"));
    EXPECT_THAT(shop.told([&] { click(*form, "SetBtn"); }).toStdString(),
                testing::StartsWith("Etherconfig not saved"));

    const QString keptFile = shop.sysPath + "\\R950BeforeCalibration1.cfg";
    processor->with([](R950Processor &device) { device.readings.HS_Vsense = 0; });
    // A folder takes the place of the file, so the old words cannot be kept on disk. The run must
    // then stop before it writes anything to the device.
    must(platform::makeFolders(keptFile));
    EXPECT_THAT(shop.run(*form).toStdString(), testing::StartsWith("Calibration aborted."));
    EXPECT_EQ(processor->with([](R950Processor &device) { return device.calibrationsWritten; }), 0);
    processor->with([](R950Processor &device) { device.readings.HS_Vsense = 4097; });

    must(platform::makeFolders(shop.sysPath + "\\R950EtherConfig.cfg"));
    click(*form, "GetBtn");
    QAbstractItemModel &readings = *child<QTableView>(*form, "ReadingsGrid").model();
    // Row 11 is the fourth processor word, after seven rows of the channel; 4097 is 0x1001.
    EXPECT_EQ(shop.cell(*form, "ReadingsGrid", 11, 1), "0x1001");
    readings.setData(readings.index(17, 1), "5");
    EXPECT_EQ(shop.told([&] { click(*form, "SetBtn"); }), "Etherconfig not saved");
    EXPECT_EQ(held(), original);
}

} // namespace
} // namespace engine::calibration
