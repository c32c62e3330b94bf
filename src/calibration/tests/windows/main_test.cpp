#include "calibration/tests/core/bench.h"
#include "calibration/windows/main/maincalform.h"
#include "testing/windows/windows.h"

#include <QLabel>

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
    user.willAnswer(Button::Yes);
    EXPECT_TRUE(window.close());
    EXPECT_EQ(bench.heard(quint8(boards::ChannelCommand::Stop)), 1);
    EXPECT_THAT(user.seen(),
                testing::ElementsAre("Save Calibration Settings before Exit?",
                                     "Are you sure you want to exit?", "Are you sure you want to exit?"));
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
