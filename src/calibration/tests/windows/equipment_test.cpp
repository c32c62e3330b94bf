#include "calibration/tests/core/bench.h"
#include "calibration/windows/main/maincalform.h"
#include "records/channel.h"
#include "simulator/calibrators/rig.h"
#include "testing/windows/windows.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTest>

using namespace calibration;
using namespace test;
using platform::Button;

namespace {

struct EquipmentPage : testing::Test {
    EquipmentPage()
    {
        must(saveAdapterName(sample::sysPath, "tester0"));
        putFile(sample::sysPath + "\\CalibrateCS.ini",
                QByteArray(CalibrationBench::withoutDownload) + "[Meter Settings]\r\n34410A Meter=0\r\n");
        bench.load();
        window = std::make_unique<TMainCalForm>(*bench.session);
        window->start({});
        child<QTabWidget>(*window, "PageControl1").setCurrentIndex(3);
    }
    ~EquipmentPage() override { bench.session->link.clear(); }

    QString textOf(const QString &name) { return child<QLineEdit>(*window, name).text(); }
    EquipmentSettings &equipment() { return bench.session->settings.equipment; }

    CalibrationBench bench;
    Operator user;
    std::unique_ptr<simulator::CalibrationRig> rig =
        must(simulator::CalibrationRig::start({bench.board.get()}, "boards0"));
    std::unique_ptr<TMainCalForm> window;
};

TEST_F(EquipmentPage, ConnectsTheMeterThatIsChosen)
{
    click(*window, "KS34465A");
    EXPECT_EQ(textOf("NPLCedit"), "10");
    EXPECT_TRUE(eventually([&] { return bench.session->meter.IsOpen(); }));
    EXPECT_TRUE(eventually([] { return !openWindow("TMeterConnectForm"); }));
    lookAt(*window, "TMainCalForm_equipment");

    type(*window, "IPEdit", "192.168.127.99");
    press(*window, Qt::Key_Return);
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Meter is not available."); }));
}

TEST_F(EquipmentPage, ChoosesTheAutomaticEquipment)
{
    auto &reads = child<QComboBox>(*window, "R4ReadMeterCombo");
    reads.setCurrentIndex(1);
    Q_EMIT reads.activated(1);
    EXPECT_EQ(user.seen().last(), "Auto-Calibrate Shunt");

    user.willAnswer(Button::Ok, "192.168.127.254");
    click(*window, "FullAutoModular");
    EXPECT_EQ(equipment().equipment, Equipment::AutoCalibrator);
    user.willAnswer(Button::Ok, "192.168.127.15");
    click(*window, "FullAutoModular");
    EXPECT_EQ(equipment().equipment, Equipment::ModularAutoCalibrator);
    bench.session->settings.calibrate.input = 1;
    click(*window, "KS34470A");
    click(*window, "ISOCalCheckBox");
    click(*window, "RestoreMeterDefaultButton");
    lookAt(*window, "TMainCalForm_modular");

    type(*window, "R4ShuntPwrEdit", "x");
    EXPECT_EQ(textOf("R4ShuntPwrEdit"), "0.03");
    type(*window, "R1ShuntValEdit", "9999");
    click(*window, "SaveCalSettingsButton");
    EXPECT_EQ(loadSettings(sample::sysPath).settings.equipment.shunts[0].Value, "9999");
}

TEST_F(EquipmentPage, KeepsEachExternalShuntToItself)
{
    click(*window, "NoneAuto");
    click(*window, "UseExtShuntCB");
    auto &choice = child<QComboBox>(*window, "ExtShuntCombo");
    for (const int number : {1, 2}) {
        choice.setCurrentIndex(number);
        type(*window, "E1ShuntValEdit", QString::number(number * 0.1));
    }
    choice.setCurrentIndex(1);
    EXPECT_EQ(textOf("E1ShuntValEdit"), "0.1");
    EXPECT_EQ(equipment().ExtShunts[1].Value, "0.2");
}

TEST_F(EquipmentPage, SwitchesTheAutoCalibratorByHand)
{
    click(*window, "TestBtn");
    QWidget *hand = openWindow("TTestCal");
    ASSERT_TRUE(hand);
    // Not while a run measures through it.
    must(bench.session->run.start({}, [&] { bench.session->run.steps.pause(std::chrono::hours(1)); }));
    click(*hand, "ExecuteBtn");
    EXPECT_EQ(user.seen().last(), "Stop the run first, or wait for its end.");
    bench.session->run.stop();
    EXPECT_TRUE(eventually([&] { return bench.session->run.checkIdle().has_value(); }));

    click(*hand, "SourceCurrentCB");
    click(*hand, "ExecuteBtn");
    EXPECT_TRUE(bench.session->AutoCalSourcing);
    const auto connection = [&] {
        return rig->relays->with([](const auto &device) { return device.latches[2]; });
    };
    EXPECT_TRUE(eventually([&] { return connection() == 22; }));
    lookAt(*hand);
    click(*hand, "CloseBtn");
    EXPECT_TRUE(eventually([&] { return connection() == 0; }));
    EXPECT_FALSE(bench.session->AutoCalSourcing);
}

TEST_F(EquipmentPage, ScansTheLabelsOfNewEquipment)
{
    onceOpen("TQRValsForm", [](QWidget &form) {
        child<QLineEdit>(form, "ModelEdit").setFocus();
        for (const char *code : {"34470A", "MY1234", "1/2/2027"}) {
            QTest::keyClicks(form.focusWidget(), code);
            press(form, Qt::Key_Return);
        }
        type(form, "Val1Edit", "10000.5");
        type(form, "Loc1Edit", "3");
        lookAt(form);
        for (const char *name : {"MeterUnc5Edit", "Unc4Edit"}) {
            type(form, name, "2O");
            click(form, "OKBtn");
            EXPECT_TRUE(form.isVisible()) << name;
            type(form, name, "20");
        }
        click(form, "OKBtn");
    });
    user.willAnswer(Button::Yes);
    click(*window, "mnuScanNewEquipment");
    EXPECT_EQ(textOf("MeterSerialNrEdit"), "MY1234");
    const Settings stored = loadSettings(sample::sysPath).settings;
    EXPECT_EQ(stored.meter.model, MeterModel::KS34470A);
    EXPECT_EQ(stored.equipment.shunts[0].location, "3");
}

TEST_F(EquipmentPage, LogsTheReadingsOfARunAndReleasesTheEquipmentBehindIt)
{
    click(*window, "RestoreMeterDefaultButton");
    child<QTabWidget>(*window, "PageControl1").setCurrentIndex(0);
    const QString path = sample::sysPath + "\\readings.txt";
    const FileAnswers answers({path});
    click(*window, "btnLogData");
    type(*window, "CommandValueEdit", "1");
    click(*window, "rgControlMode1");
    click(*window, "AutoCalOnOff");
    EXPECT_TRUE(eventually(
        [&] { return rig->relays->with([](const auto &device) { return device.latches[2] == 6; }); }));
    click(*window, "StartStopMaintenance");
    const auto lines = [&] { return must(platform::readFile(path)).split('\n'); };
    EXPECT_TRUE(eventually([&] { return lines().size() > 5; }));
    EXPECT_EQ(lines()[0], "I out\tI in\tI adj\r");
    EXPECT_EQ(lines()[2].count('\t'), 2);
    EXPECT_THAT(child<QLabel>(*window, "MeterAccuracy").text().toStdString(),
                testing::HasSubstr("Meter Accuracy: "));
    lookAt(*window, "TMainCalForm_run");
    click(*window, "StartStopMaintenance");
    EXPECT_TRUE(eventually([&] {
        return rig->relays->with(
            [](const auto &device) { return device.outputs.back() == std::pair<quint16, quint8>(890, 11); });
    }));
}

TEST_F(EquipmentPage, GivesPrivilegesForThePassword)
{
    EXPECT_FALSE(child<QAction>(*window, "mnuTestTVKCalcontrol").isEnabled());
    user.willAnswer(Button::Ok, "qwpltrzn");
    click(*window, "mnuAdminPswd");
    EXPECT_FALSE(bench.session->AdminPrivileges);
    child<QTabWidget>(*window, "PageControl1").setCurrentIndex(0);
    // The boards are being configured meanwhile.
    EXPECT_TRUE(eventually([&] { return child(*window, "CommandValueEdit").isEnabled(); }));
    type(*window, "CommandValueEdit", "3");
    user.willAnswer(Button::Ok, "QWPLTRZN");
    click(*window, "mnuAdminPswd");
    EXPECT_TRUE(child(*window, "ResetChButton").isVisible());
    EXPECT_EQ(textOf("CommandValueEdit"), "3");
    EXPECT_TRUE(bench.session->AdminPrivileges);
    click(*window, "mnuTestTVKCalcontrol");
    QWidget *hand = openWindow("TAutoCalNewForm");
    ASSERT_TRUE(hand);
    click(*hand, "SendBtn");
    EXPECT_TRUE(eventually(
        [&] { return rig->modules->with([](const auto &device) { return !device.commands.empty(); }); }));
    lookAt(*hand);
}

} // namespace
