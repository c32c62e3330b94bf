#include "controls/floatedit.h"
#include "frontend/maintenance/chambers/evmonitorform.h"
#include "frontend/maintenance/menu/checkout.h"
#include "frontend/maintenance/menu/viewsafetyform.h"
#include "frontend/startup/boards/type18.h"
#include "frontend/startup/config/channelfiles.h"
#include "frontend/startup/config/systemini.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "printing/tests/support/pdf.h"
#include "records/channel.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QTest>

namespace {

using namespace frontend;
using platform::Button;
using test::Laboratory;
using test::must;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(Maintenance, OffersWhatTheTesterHasAndStoresTheTablesOnLeaving)
{
    Laboratory lab;
    lab.setKey(u"FRA_Settings", u"MaxFRA", "0");
    lab.bind();
    Checkout page;
    test::lookAt(page);
    QStringList disabled;
    for (const QPushButton *button : page.findChildren<QPushButton *>()) {
        if (!button->isEnabled())
            disabled << button->objectName();
    }
    EXPECT_THAT(disabled, ElementsAre("SetPWBtn", "smtbat", "configaddin", "SW_IO_Btn", "EVsettingsBtn",
                                      "SetFRAMUXbtn", "SetCellBalanceBtn"));

    for (records::VBPositionData &position : state().positions)
        position.Stat = ChannelState::Completed;
    test::click(page, "CheckChanBtn");
    EXPECT_THAT(lab.user->seen(),
                ElementsAre("No Channels are Available, Maintenance can not be performed."));

    int returns = 0;
    QObject::connect(&page, &Checkout::returned, [&] { ++returns; });
    state().chParms[7].chg.Ilim = 1.25;
    state().combinedChannels[6].NumBlocked = 1;
    test::click(page, "gosys");
    state().chParms[7].chg.Ilim = 0;
    state().combinedChannels[6].NumBlocked = 0;
    must(LoadChannelData());
    must(LoadCombinedChannels());
    EXPECT_EQ(float(state().chParms[7].chg.Ilim), 1.25);
    EXPECT_EQ(state().combinedChannels[6].NumBlocked, 1);
    EXPECT_EQ(returns, 1);
}

TEST(Maintenance, FitsOnTheScreenInALargeFont)
{
    const QFont usual = QApplication::font();
    const auto restore = qScopeGuard([&] { QApplication::setFont(usual); });
    QApplication::setFont(QFont(usual.family(), 14));
    Laboratory lab;
    lab.bind();
    EXPECT_LT(Checkout().minimumSizeHint().height(), 700) << "the main window would grow with its page";
}

TEST(Maintenance, DoesNotScrollAButtonAwayFromUnderTheMouse)
{
    Laboratory lab;
    lab.bind();
    Checkout page;
    page.resize(400, 300);
    page.show();
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    auto &first = test::child<QPushButton>(page, "brdreset"), &last = test::child<QPushButton>(page, "gosys");
    first.setFocus();
    const int hidden = last.mapTo(&page, last.rect().center()).y() - page.height();
    page.resize(400, page.height() + hidden); // half of it is in sight
    int returns = 0;
    QObject::connect(&page, &Checkout::returned, [&] { ++returns; });
    QTest::mouseClick(page.windowHandle(), Qt::LeftButton, {}, {200, page.height() - 3});
    EXPECT_EQ(returns, 1);
}

TEST(Maintenance, ResetsOnlyTheBoardsThatWereNamedAfterTheServicePassword)
{
    Laboratory lab({.channels = 32, .temperatures = false});
    lab.bind();
    QString reset;
    const test::StandIn engine(dll::ResetBoard, [&](int board) {
        reset += QString::number(board);
        return quint16(0);
    });
    Checkout page;
    page.show();
    struct Case {
        const char *password;
        std::optional<const char *> boards;
        const char *expected;
        const char *question = nullptr;
        Button answer = Button::Yes;
    };
    for (int channel = 0; channel < 32; ++channel)
        state().positions[channel].Stat =
            channel >= 24 || channel == 8 ? ChannelState::Active : ChannelState::Suspended;
    for (const Case &c :
         {Case{"QWPLTRZN", "all", "0123", "Reset Boards 1 to 4? Tests run on channels 9 and 25 to 32."},
          Case{"QWPLTRZN", "1,2,9", "12", "Reset Boards 2 and 3? A test runs on channel 9."},
          Case{"QWPLTRZN", "0", "0", "Reset Board 1?"},
          Case{"QWPLTRZN", "3", "", "Reset Board 4? Tests run on channels 25 to 32.", Button::No},
          Case{"QWPLTRZN", "all but 2", ""}, Case{"QWPLTRZN", " ", ""}, Case{"QWPLTRZN", {}, ""},
          Case{"qwpltrzn", "all", ""}}) {
        lab.user->willAnswer(Button::Ok, c.password);
        lab.user->willAnswer(c.boards ? Button::Ok : Button::Cancel, c.boards.value_or("all"));
        if (c.question)
            lab.user->willAnswer(c.answer);
        test::click(page, "brdreset");
        EXPECT_EQ(std::exchange(reset, {}), c.expected);
        if (c.question) {
            EXPECT_EQ(lab.user->seen().last(), c.question);
        }
    }
}

TEST(Maintenance, AsksAgainBeforeAResetInterruptsATestThatHasBegunMeanwhile)
{
    Laboratory lab;
    lab.bind();
    int resets = 0;
    const test::StandIn engine(dll::ResetBoard, [&](int) { return ++resets, quint16(0); });
    QStringList asked;
    const auto before = platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        if (!message.text.startsWith("Reset Board"))
            return answered({Button::Ok, message.masked ? "QWPLTRZN" : "0"});
        asked << message.text;
        state().positions[4].Stat = ChannelState::Active;
        answered({asked.size() % 2 == 1 ? Button::Yes : Button::No, {}});
    });
    Checkout page;
    page.show();
    test::click(page, "brdreset");
    EXPECT_THAT(asked, ElementsAre("Reset Board 1?", "Reset Board 1? A test runs on channel 5."));
    EXPECT_EQ(resets, 0);
    test::click(page, "brdreset");
    EXPECT_EQ(resets, 1) << "nothing has changed";
    platform::setMessageHook(before);
}

TEST(Maintenance, PrintsTheCalibrationDates)
{
    Laboratory lab({.channels = 120, .temperatures = false});
    lab.bind();
    platform::setField(state().extParams[119].Idt, u"12/26/2026 10:00");
    const QString file = platform::nativePath("C:\\dates.pdf");
    const test::FileAnswers files({file});
    Checkout page;
    page.show();
    test::onceOpen("PrintDialog", [&](QWidget &dialog) {
        test::child<QLineEdit>(dialog, "filename").setText(file);
        static_cast<QDialog &>(dialog).accept();
    });
    test::click(page, "calprt");

    const test::Pdf pdf(file);
    ASSERT_EQ(pdf.pageCount(), 3);
    EXPECT_TRUE(pdf.text(1).startsWith("TREVIK "));
    EXPECT_THAT((std::array{pdf.text(1).count("Ext"), pdf.text(2).count("Ext"), pdf.text(3).count("Ext")}),
                ElementsAre(52, 51, 17));
    EXPECT_THAT(pdf.text(3).toStdString(), HasSubstr("120 : I : 12/26/2026 10:00 V :"));
}

TEST(Maintenance, DisplayUnitsChangeWithOkOnly)
{
    Laboratory lab;
    lab.bind();
    Checkout page;
    page.show();
    for (const QString button : {"CancelBtn", "OKBtn"}) {
        test::onceOpen("DisplayForm", [&](QWidget &form) {
            test::click(form, "mAmpsOption");
            test::click(form, "SciNoteCk");
            test::lookAt(form);
            test::click(form, button);
        });
        test::click(page, "DisplayBtn");
        EXPECT_EQ(settings().AmpFlag, button == "CancelBtn");
        EXPECT_EQ(must(loadSystemIni()).readInt(u"Misc_Options", u"ScientificAnnotation", -1),
                  button == "OKBtn");
    }
    EXPECT_EQ(settings().VoltFlag, 1);
}

TEST(SafetyView, ShowsDischargeLimitsNegativeUnderTheShownNumber)
{
    Laboratory lab;
    lab.load();
    settings().ChannelNumberOffset = 100;
    state().chParms[7].dis.Imax = 10;
    state().chParms[7].chg.Vsafe = 4.2f;
    ViewSafetyForm form;
    form.ShowSafetyData(7);
    test::lookAt(form);
    EXPECT_EQ(form.windowTitle(), "Safety Settings for Channel  108");
    EXPECT_EQ(test::child<controls::FloatEditX>(form, "ChSpecs(0)").Value(), -10);
    EXPECT_EQ(test::child<controls::FloatEditX>(form, "ChSpecs(5)").Edit1->text(), "4.20000");
}

QStringList rowsOf(const EVMonitorForm &monitor, std::initializer_list<int> columns)
{
    const QAbstractItemModel &model = *test::child<QTableView>(monitor, "EVGrid").model();
    QStringList rows(model.rowCount());
    for (int row = 0; row < rows.size(); ++row) {
        for (const int column : columns)
            rows[row] += model.index(row, column).data().toString() + "|";
    }
    return rows;
}

TEST(AnalogChamber, IsSwitchedOffByStop)
{
    Laboratory lab;
    lab.setKey(u"System_Settings", u"Environmental_Chamber", "18");
    lab.bind();
    int word = -1;
    const test::StandIn board(dll::CheckMsg, [&](const records::MsgType *message, const quint16 *, qint32) {
        const auto *frame = reinterpret_cast<const quint8 *>(message) + 2;
        if (frame[14] == 40)
            word = frame[16] | frame[17] << 8;
        return quint16(0);
    });
    Checkout page;
    page.show();
    test::onceOpen("EVChamberSetupForm", [&](QWidget &form) {
        test::click(form, "Option2");
        test::click(form, "Option3");
        test::type(form, "SetTEdit", "80");
        test::click(form, "SetTempBtn");
        EXPECT_GT(word, 0);
        test::click(form, "StopBtn");
        EXPECT_EQ(word, 0);
        test::click(form, "CloseBtn");
    });
    test::click(page, "EVsettingsBtn");
}

TEST(AnalogChamber, IsCalibratedAgainstAVoltmeterAndThenHoldsItsSetPoint)
{
    Laboratory lab;
    lab.setKey(u"System_Settings", u"Environmental_Chamber", "18");
    lab.setKey(u"System_Settings", u"Type18MaxChamber", "2");
    lab.bind();
    // An output that is 4 % too strong and 0.1 V off.
    double volts = 0;
    const test::StandIn board(dll::CheckMsg, [&](const records::MsgType *message, const quint16 *, qint32) {
        const auto *frame = reinterpret_cast<const quint8 *>(message) + 2;
        if (frame[14] == 40)
            volts = (frame[16] | frame[17] << 8) / 65535.0 * 10.4 + 0.1;
        return quint16(0);
    });
    const auto willRead = [&](std::optional<double> reading = {}) {
        test::onceOpen("InputForm", [&, reading](QWidget &prompt) {
            test::type(prompt, "Text", QString::number(reading.value_or(volts)));
            test::click(prompt, "OKBtn");
        });
    };
    Checkout page;
    page.show();
    test::onceOpen("EVChamberSetupForm", [&](QWidget &form) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
        test::type(form, "ChamberEdit", "11");
        test::click(form, "CalBtn");
        EXPECT_EQ(lab.user->seen().last(), "Enter a chamber from 1 to 2.");
        test::type(form, "ChamberEdit", "1");
        test::click(form, "CalBtn");
        EXPECT_EQ(lab.user->seen().last(), "Upper V is not set.");
        test::click(form, "Option2");
        test::click(form, "Option3");
        willRead();
        willRead();
        test::click(form, "CalBtn");
        EXPECT_EQ(lab.user->seen().last(), "Done. Remember to verify and save.");
        EXPECT_DOUBLE_EQ(volts, 0.1);
        willRead(1);
        willRead(1);
        test::click(form, "CalBtn");

        test::type(form, "SetVEdit", "7,5");
        test::click(form, "SetVBtn");
        EXPECT_NEAR(volts, 7.5, 0.001);
        test::type(form, "TmaxEdit", "0");
        test::click(form, "SaveBtn");
        EXPECT_EQ(float(state().type18Chambers[0].Tmax), 100);
        for (const auto &[field, button, told] :
             {std::tuple("SetVEdit", "SetVBtn", "The voltage must be a number."),
              std::tuple("SetTEdit", "SetTempBtn", "The temperature must be a number."),
              std::tuple("TmaxEdit", "SaveBtn", "T max must be a number.")}) {
            test::type(form, "TmaxEdit", "80");
            test::type(form, field, "18 C");
            test::click(form, button);
            EXPECT_EQ(lab.user->seen().last(), told);
        }
        EXPECT_NEAR(volts, 7.5, 0.001);
        EXPECT_EQ(float(state().type18Chambers[0].Tmax), 100);
        test::type(form, "TmaxEdit", "80");
        lab.user->willAnswer(Button::Cancel);
        test::click(form, "CloseBtn");
        EXPECT_EQ(lab.user->seen().last(), "Chamber settings not saved. Close without saving?");
        EXPECT_TRUE(form.isVisible());
        test::click(form, "SaveBtn");
        test::lookAt(form);

        state().positions[2].EVchamber = 1;
        test::click(form, "SetTempBtn");
        EXPECT_EQ(lab.user->seen().last(), "EV chamber  1 is not available.");
        test::click(form, "CloseBtn");
    });
    test::click(page, "EVsettingsBtn");

    must(LoadType18ChamberConfig());
    state().positions[0].EVchamber = state().positions[7].EVchamber = 3;
    state().EVChamberStatus[1] = {.SetTemp = 20, .ChamberSetTime = platform::now()};
    SetEvChmbrVB(1);
    SetEvChmbrVB(1);
    EXPECT_NEAR(volts, 2.5, 0.001);

    state().EVChamberStatus[1].SetHum = state().EVChamberStatus[1].ActHum = -1; // none
    EVMonitorForm monitor;
    test::lookAt(monitor);
    EXPECT_EQ(test::child<QLineEdit>(monitor, "EVText").text(),
              "Trevik 0-10 volt controller (18) on address  55");
    EXPECT_THAT(rowsOf(monitor, {0, 1, 2, 3, 4, 5, 7}),
                ElementsAre(" 1|SP reached|20.0 C|20.0 C|N/A|N/A| 3|", " 3|Normal|N/A|N/A|N/A|N/A| 1|",
                            " 3|Normal|N/A|N/A|N/A|N/A| 8|"));
    state().positions[2].EVchamber = 0;
    EXPECT_TRUE(test::eventually([&] { return rowsOf(monitor, {}).size() == 2; }));
}

TEST(AnalogChamber, AsksBeforeItsTemperaturesAreSavedTheWrongWayRound)
{
    Laboratory lab;
    lab.setKey(u"System_Settings", u"Environmental_Chamber", "18");
    lab.bind();
    Checkout page;
    page.show();
    test::onceOpen("EVChamberSetupForm", [&](QWidget &form) {
        test::click(form, "Option2");
        test::click(form, "Option3");
        test::type(form, "TmaxEdit", "-40");
        test::type(form, "TminEdit", "180");
        lab.user->willAnswer(Button::No);
        test::click(form, "SaveBtn");
        EXPECT_EQ(float(state().type18Chambers[0].Tmin), 0);
        test::click(form, "CloseBtn");
    });
    test::click(page, "EVsettingsBtn");
}

} // namespace
