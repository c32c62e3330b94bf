#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "calibration/windows/main/maincalform.h"
#include "platform/processes/programs.h"
#include "records/channel.h"
#include "testing/desktop.h"
#include "testing/windows/windows.h"

#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QTabWidget>

#include <csignal>

using namespace calibration;
using namespace test;
using platform::Button;

namespace {

TEST(TheMainWindow, SavesTheSettingsAndSwitchesTheChannelOffWhenItCloses)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    lookAt(window);
    EXPECT_THAT(user.seen(), testing::IsEmpty());
    EXPECT_EQ(child<QLabel>(window, "SystemTypeEdit").text(), "Lab system");

    user.willAnswer(Button::Yes);
    user.willAnswer(Button::No);
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(platform::fileExists(sample::sysPath + "\\Calibrate.ini"));
    EXPECT_EQ(bench.heard(quint8(boards::ChannelCommand::Stop)), 0);
    user.willAnswer(Button::Yes);
    EXPECT_TRUE(window.close());
    EXPECT_GE(bench.heard(quint8(boards::ChannelCommand::Stop)), 1) << "repeated while the board is busy";
    EXPECT_THAT(user.seen(),
                testing::ElementsAre("Save Calibration Settings before Exit?",
                                     "Are you sure you want to exit?", "Are you sure you want to exit?"));
}

TEST(TheMainWindow, OffersToSaveWhatAStoppedRunHasMeasured)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    NewConstants &constants = bench.session->newConstants;
    constants = {{{.channel = 0}, {1.01, 5}}, {{.channel = 5}, {1.02, 5}}, {{.channel = 6}, {1.03, 5}}};
    decline(constants, {{.channel = 5}}); // after its run
    setState(bench, 6, records::ChannelState::Suspended);
    const auto slopes = [&] {
        const auto &channels = bench.session->tester.ChParms;
        return std::tuple(channels[0].chg.Islope3, channels[5].chg.Islope3, channels[6].chg.Islope3);
    };
    for (int question = 0; question < 3; ++question) // of the settings, the constants and the exit
        user.willAnswer(Button::No);
    EXPECT_FALSE(window.close());
    EXPECT_EQ(slopes(), std::tuple(1.f, 1.f, 1.f));
    EXPECT_TRUE(window.close());
    EXPECT_EQ(slopes(), std::tuple(1.01f, 1.f, 1.f));
    EXPECT_EQ(user.seen().filter("Channel 7 holds a test").size(), 1);
    EXPECT_EQ(user.seen().count("New calibration values have been saved."), 1);
}

TEST(TheMainWindow, SavesNothingOfAStoppedRunForEnterAlone)
{
    CalibrationBench bench;
    QStringList seen;
    const auto before = platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        seen << message.text;
        answered({enterButton(message), {}});
    });
    TMainCalForm window(*bench.session);
    window.start({});
    bench.session->newConstants = {{{.channel = 7}, {0.96, 8}}};
    EXPECT_TRUE(window.close());
    EXPECT_EQ(bench.session->tester.ChParms[7].chg.Islope3, 1.f);
    EXPECT_EQ(seen.filter("channel 8, whose run did not come to its end").size(), 1);
    platform::setMessageHook(before);
}

TEST(TheMainWindow, ClosesWithASilentBoardAndNamesIt)
{
    CalibrationBench bench;
    bench.board->setFaults({.silent = true});
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    user.willAnswer(Button::No);
    user.willAnswer(Button::Yes);
    EXPECT_TRUE(window.close());
    EXPECT_EQ(user.seen().last(),
              "The board with address 0 did not answer. Check its power and its network cable.");
}

class TheMainWindowOfType : public testing::TestWithParam<int>
{
};

INSTANTIATE_TEST_SUITE_P(Settings, TheMainWindowOfType, testing::Values(3, 7));

TEST_P(TheMainWindowOfType, BeginsWithWhatThatTypeNeeds)
{
    CalibrationBench bench{{.channels = 8, .systemType = GetParam(), .temperatures = false}};
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    QStringList texts;
    for (const char *name : {"Range4HiCurrent", "Range4LowCurrent", "R4HEdit", "R4MEdit", "R4LEdit"})
        texts << child<QLineEdit>(window, name).text();
    EXPECT_EQ(texts.join(u' '), GetParam() == 7 ? "12 6 15 5 1" : "75 6.25 95 50 2");
    EXPECT_EQ(child<QSpinBox>(window, "MeasDlySpinEdit").value(), GetParam() == 3 ? 1000 : 200);
    bench.session->link.clear();
}

TEST(TheMainWindow, KeepsTheVerificationTabWithCriteriaThatNoChannelCanMeet)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    auto &pages = child<QTabWidget>(window, "PageControl1");
    pages.setCurrentIndex(4);
    type(window, "CurrentPassingEdit", "0.01"); // % of full scale
    pages.setCurrentIndex(2);
    EXPECT_EQ(pages.currentIndex(), 4);
    EXPECT_EQ(user.seen().last(), "Criteria exceeds channel reading");
    type(window, "CurrentPassingEdit", "0.02");
    pages.setCurrentIndex(2);
    EXPECT_EQ(pages.currentIndex(), 2);
    bench.session->link.clear();
}

TEST(TheMainWindow, OpensWithoutALink)
{
    CalibrationBench bench;
    must(platform::removeFile(sample::sysPath + "\\IPBrd.cfg"));
    must(saveAdapterName(sample::sysPath, {}));
    bench.load();
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    EXPECT_THAT(user.seen(), testing::ElementsAre("Net adapter settings required."));
    EXPECT_TRUE(window.close());
}

TEST(TheMainWindow, HasHelpOnF1AndTheNoiseTestOnCtrlF1)
{
    CalibrationBench bench;
    Operator user;
    TMainCalForm window(*bench.session);
    window.start({});
    ASSERT_TRUE(eventually([&] { return window.isActiveWindow(); }));
    press(window, Qt::Key_F1);
    EXPECT_THAT(user.seen(), testing::ElementsAre("Trevik.chm was not found in the Trevik directory."));
    EXPECT_FALSE(openWindow("TLeakageNoiseForm"));
    press(window, Qt::Key_F1, Qt::ControlModifier);
    EXPECT_TRUE(openWindow("TLeakageNoiseForm"));
    bench.session->link.clear();
}

// As the screen is lost, as a session's processes are ended, and as its programs are asked whether it may
// end.
class TheEnd : public testing::TestWithParam<const char *>
{
};

INSTANTIATE_TEST_SUITE_P(OfTheSession, TheEnd, testing::Values("LostScreen", "Signals", "Question"),
                         [](const auto &way) { return way.param; });

TEST_P(TheEnd, LeavesNoChannelDrivenByHand)
{
    CalibrationBench bench;
    putFile(sample::sysPath + "\\Tester_ID.txt", {}); // or the program would ask for it
    const auto isDriven = [&] {
        return bench.board->with([](simulator::Board &board) { return board.channel(0).isMaintained(); });
    };
    Desktop desktop;
    QProcess program, hand;
    for (QProcess *each : {&program, &hand})
        each->setProcessEnvironment(desktop.environment);
    program.start(platform::programPath("TrevikCalibration"), {});
    hand.start("xdotool", {"search", "--sync", "--onlyvisible", "--name", "Setup and Calibration",
                           "windowfocus", "--sync", "key", "alt+s"});
    ASSERT_TRUE(hand.waitForFinished() && eventually(isDriven));
    const QByteArray way = GetParam();
    if (way == "Question") {
        EXPECT_EQ(desktop.heard(), "restart 3");
        desktop.logOut();
        desktop.letAsk();
        EXPECT_TRUE(eventually([&] { return !isDriven(); })) << "until somebody answers";
        program.terminate(); // with the question open
    } else if (way == "Signals") {
        ::kill(pid_t(program.processId()), SIGTERM);
        ::kill(pid_t(program.processId()), SIGHUP);
    } else {
        desktop.screen.kill();
    }
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_FALSE(isDriven());
}

TEST(TheConfigurationFiles, AreAllCopied)
{
    CalibrationBench bench;
    for (int number = 0; number < 40; ++number)
        putFile(sample::sysPath + QString("\\More%1.cfg").arg(number), "x");
    putFile(sample::sysPath + "\\CalibrateCS.ini", "x");
    const QString target = sample::sysPath + "\\Configuration File Copies";
    EXPECT_EQ(copyConfigFiles(bench.session->tester), "Configuration files successfully copied to " + target);
    EXPECT_EQ(platform::findFiles(target, "More*.cfg").size(), 40);
    EXPECT_TRUE(platform::isMissing(target + "\\CalibrateCS.ini"));
}

} // namespace
