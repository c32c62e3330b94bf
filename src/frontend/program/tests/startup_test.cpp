#include "frontend/program/testerprogram.h"
#include "frontend/status/window/mainstatus.h"
#include "platform/files/files.h"
#include "platform/processes/library.h"
#include "platform/processes/programs.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QProcess>
#include <QRegularExpression>

namespace {

using namespace frontend;
using test::must;
using testing::ElementsAre, testing::IsEmpty;

struct StartUp : testing::Test {
    explicit StartUp(const sample::Laboratory &layout = {.channels = 32}) : lab(layout) { dll::detach(); }

    static QStringList dumpedSteps()
    {
        static const QRegularExpression line(R"re(^"\d+ms; (.*)"$)re");
        return must(platform::readLines("C:\\Trevik\\StartDump.txt")).replaceInStrings(line, "\\1");
    }

    test::Laboratory lab;
    TesterProgram program{{3, 3, 0, 211}};
};

TEST_F(StartUp, TakesItsStepsInOrderAndSaysNothing)
{
    lab.startBoards();
    ASSERT_TRUE(program.startUp());
    EXPECT_EQ(
        dumpedSteps().join('|'),
        "5% Starting|10% Windows verified|15% Check for other instances completed|20% Duvezav.cfg checked|"
        "21% Initializing system|22% Initializing system|23% Initializing system|24% Initializing system|"
        "25% System initialized|30% Memory allocated|30.1% Init Var B complete|30.2% Init network complete|"
        "30.3% Init Var D complete|32% Variables initialized|35% Chan stat in DLL initialized|"
        "40% LAN adapter initialized|50% Half way|95 % Almost done|100% Start up completed.|Unload logo");
    EXPECT_EQ(program.window().windowTitle(), "TREVIK    Lab1");
    EXPECT_EQ(test::openWindow("logo"), nullptr);
    EXPECT_EQ(lab.countEvents(1, 27) + lab.countEvents(1, 41), 2);
    for (const auto &[date, file] :
         {std::pair(dll::TvkTest32ExeDT_DLL(), platform::programPath("TvkTest32")),
          std::pair(dll::TvkTest32DLLDT_DLL(), platform::libraryPath("TvkTest32"))})
        EXPECT_EQ(date, must(platform::fileTime(file)));
    EXPECT_FALSE(must(platform::InstanceLock::tryAcquireAdapter("tester0")))
        << "another may drive its boards";

    lab.startTest({31}, "ShortCycles");
    EXPECT_TRUE(lab.reaches(31, ChannelState::Active));
    EXPECT_THAT(lab.user->seen(), IsEmpty());
    EXPECT_EQ(lab.countEvents(1, 470), 0) << "a board was reset";
}

struct StartUpWithBatteries : StartUp {
    StartUpWithBatteries() : StartUp({.channels = 8, .smb4Boards = 1}) {}
};

// Nobody may be there to close the window.
TEST_F(StartUpWithBatteries, ASilentServerHoldsUpNeitherThePollingNorTheStart)
{
    lab.startBoards();
    const auto polls = [&] {
        return lab.boards[0]->with(
            [](simulator::Board &board) { return board.heard(simulator::pollMark & 0xFF); });
    };
    bool isPolled = false;
    test::onceOpen("CheckFWForm", [&](QWidget &form) {
        const int before = polls();
        isPolled =
            test::eventually([&] { return polls() > before + 10 || !form.isVisible(); }) && form.isVisible();
    });
    EXPECT_TRUE(program.startUp());
    EXPECT_TRUE(isPolled);
    EXPECT_TRUE(
        lab.runUntil([&] { return !lab.user->seen().filter("No answer from the smart battery").isEmpty(); }));
}

TEST_F(StartUp, EndsWithoutAnInstallation)
{
    must(platform::removeFile("C:\\DuvEzav.cfg"));
    EXPECT_FALSE(program.startUp());
    EXPECT_EQ(dumpedSteps().last(), "15% Check for other instances completed");
    EXPECT_THAT(
        lab.user->seen(),
        ElementsAre("No system found. Please use the Setup and Calibration program to setup a system"));
}

TEST_F(StartUp, EndsWithoutAnAdapter)
{
    lab.setKey(u"System_Settings", u"Net_Adapter_Name", "Trevik_ISA_NE2000_Adapter");
    const test::StandIn cancelled(dll::SetNetAdapter, [](const char *) {});
    EXPECT_FALSE(program.startUp());
    EXPECT_THAT(lab.user->seen(), ElementsAre("Could not initialize Trevik network adapter or it is not "
                                              "selected. Please check your settings."));
}

// As another home's does. Each would end the tests that the other starts.
TEST_F(StartUp, EndsBesideATesterThatDrivesTheSameBoards)
{
    const auto other = must(platform::InstanceLock::tryAcquireAdapter("tester0"));
    EXPECT_FALSE(program.startUp());
    EXPECT_THAT(lab.user->seen(),
                ElementsAre("Another tester program, or Setup and Calibration, works on the "
                            "adapter \"tester0\". End that one first."));
}

TEST_F(StartUp, GoesOnWithAnAdapterThatComesUpLateWithNobodyThere)
{
    const auto switchAdapter = [](const char *state) {
        ASSERT_EQ(QProcess::execute("ip", {"link", "set", "tester0", state}), 0);
    };
    switchAdapter("down");
    const auto before = platform::setMessageHook(
        [&](const platform::Message &, const auto &) { switchAdapter("up"); }); // and nobody closes the box
    EXPECT_TRUE(program.startUp());
    platform::setMessageHook(before);
}

TEST_F(StartUp, GoesOnWithTheAdapterThatIsChosenAndAfterALongPowerFailure)
{
    lab.setKey(u"System_Settings", u"Net_Adapter_Name", "");
    const test::StandIn chosen(dll::SetNetAdapter, [&](const char *) {
        lab.setKey(u"System_Settings", u"Net_Adapter_Name", "tester0");
    });
    const test::StandIn powerFailed(dll::LoadPosXX, [] { return -1; });
    EXPECT_TRUE(program.startUp());
    EXPECT_EQ(settings().Net_Adapter_Name, "tester0");
    lab.runUntil([&] { return lab.user->seen().size() > 1; });
    EXPECT_EQ(lab.user->seen().value(1),
              "Power fail timeout too long for AutoRestart! Channels must be manually resumed.");
}

} // namespace
