#include "engine/base/events/sysevents.h"
#include "platform/files/paths.h"
#include "records/position.h"
#include "testing/bench/smb4tester.h"
#include "testing/windows/windows.h"

using namespace engine::devices::smb4;
using namespace test;
using platform::Button;
using simulator::Smb4Server;

namespace {

constexpr int doubled = Smb4Tester::stateOfCharge;

QWidget &openSetup()
{
    SetupSMB4();
    EXPECT_EQ(SetupSMB4Visible(), -1);
    return *openWindow("SetupSMB4Form");
}

QTableView &grid(QWidget &window, const char *name)
{
    return child<QTableView>(window, name);
}

QString cell(QWidget &window, const char *name, int row, int column)
{
    return grid(window, name).model()->index(row, column).data().toString();
}

void enter(QWidget &window, const char *name, int row, int column, const QString &text)
{
    QTableView &view = grid(window, name);
    view.setCurrentIndex(view.model()->index(row, column));
    EXPECT_TRUE(view.model()->setData(view.currentIndex(), text));
}

void loadPlugin(QWidget &window)
{
    const QString library = Bench::sysPath + "\\QSCI\\Doubler.DLL";
    putFile(library, contentOf(platform::programFolder() + "/libuserlib_doubler.so"));
    const FileAnswers answers({library});
    click(window, "cbQSCIEnable");
    type(window, "BusVEdit", "3.3");
    click(window, "btnQSCISetandLoad");
    ASSERT_TRUE(eventually([] { return Smb4Tester::word(0, doubled) == 100; }));
}

struct Smb4Setup : testing::Test, Smb4Tester {
};

TEST_F(Smb4Setup, AssignsABatteryAndGivesItTheStandardLists)
{
    switchOn();
    positions[4].Stat = records::ChannelState::Selected;
    positions[7].SMBbrd = 0;
    QWidget &window = openSetup();
    EXPECT_EQ(cell(window, "AssignGrid", 4, 2), "In use (5)");
    enter(window, "AssignGrid", 1, 2, "Not assigned");
    EXPECT_FALSE(child(window, "SavePosBtn").isEnabled());
    enter(window, "AssignGrid", 11, 2, "8");
    click(window, "SaveBtn");
    EXPECT_EQ(placeOfChannel(7), (Place{0, 11}));
    EXPECT_FALSE(placeOfChannel(1));

    click(window, "StdSetupBtn");
    type(window, "BusVEdit", "5");
    EXPECT_EQ(child<QLineEdit>(window, "DataBytesEdit").text(), "15.6%");
    lookAt(window);
    child<QTabWidget>(window, "PageControl1").setCurrentIndex(1);
    click(window, "StdSetupBtn");
    enter(window, "SetupHeaderGrid", 0, 1, "1a");
    click(window, "MovDnBtn");
    click(window, "InsBtn");
    EXPECT_EQ(cell(window, "SetupHeaderGrid", 1, 0), "0x16");
    click(window, "DelBtn");
    EXPECT_EQ(cell(window, "SetupHeaderGrid", 1, 1), "0x1A");
    click(window, "SavePosBtn");
    EXPECT_TRUE(eventually([] { return GetSMB4ValChanAddr(0, 11, battery, voltage) == 14.8; }));

    user.willAnswer(Button::Ok, "1 - 2;6");
    click(window, "CopyToBtn");
    EXPECT_TRUE(user.seen().last().contains("is not clear"));
    user.willAnswer(Button::Ok, "1-5");
    click(window, "CopyToBtn");
    for (const int position : {0, 1, 2, 4, 5})
        EXPECT_EQ(setupOf({0, position}).SMB4HeaderSetup.Settings.num_fields,
                  position == 0 || position == 2 ? 12 : 0);
    user.willAnswer(Button::Ok, "13");
    click(window, "CopyFromBtn");
    EXPECT_TRUE(isTold("Invalid SMB position"));
    click(window, "CloseBtn");
    EXPECT_EQ(SetupSMB4Visible(), 0);
}

TEST_F(Smb4Setup, DefaultGivesEachChannelItsOwnBatteryBesideTests)
{
    switchOn();
    positions[2].Stat = positions[5].Stat = records::ChannelState::Active;
    positions[2].SMBbrd = 0;
    positions[5].SMBpos = 7;
    positions[7].SMBpos = 2;
    positions[0].SMBpos = 10;
    QWidget &window = openSetup();
    click(window, "DefaultBtn");
    click(window, "SaveBtn");
    const std::optional<Place> none;
    for (const auto &[channel, place] :
         {std::pair(0, 0), {1, 1}, {2, -1}, {3, 3}, {4, 4}, {5, 7}, {6, 6}, {7, 2}})
        EXPECT_EQ(placeOfChannel(channel), place < 0 ? none : Place(0, place)) << channel;
}

TEST_F(Smb4Setup, APluginIsCopiedAsShownAtTheClickAndUnloadedOnRequestOrFailure)
{
    switchOn();
    QWidget &window = openSetup();
    loadPlugin(window);
    EXPECT_EQ(cell(window, "SetupGrid", 0, 5), "Twice");
    lookAt(window, "SetupSMB4FormWithPlugin");

    user.willAnswer(Button::Ok, "2");
    click(window, "CopyToBtn");
    grid(window, "AssignGrid").selectRow(5);
    ASSERT_TRUE(eventually([] { return word(1, doubled) == 100; }));
    EXPECT_EQ(draftOf(setupOf({0, 1})).busVoltage, "3.30");

    engine::base::ReportSysEvent({.SysEventID = 1, .DisplayedEvent = true}); // an old one of somebody else
    withBattery(1, [](Smb4Server::Position &pack) { pack.setWord(stateOfCharge, 99); });
    EXPECT_TRUE(eventually([] { return !setupOf({0, 1}).plugin.QSCI_Loaded; }));
    EXPECT_TRUE(isTold("SB Module 1 SB Position 2 has failed"));
    EXPECT_FALSE(word(1, doubled));

    grid(window, "AssignGrid").selectRow(0);
    onceOpen("repeatedQuestion", [](QWidget &question) {
        lookAt(question);
        click(question, "neverAgain");
        click(question, "YesBtn");
    });
    click(window, "cbQSCIEnable");
    EXPECT_FALSE(Verify_Unload());
    EXPECT_EQ(setupOf({0, 0}).SMB4Setup.Settings.num_fields, 0);

    positions[0].Stat = records::ChannelState::Selected;
    const FileAnswers answers({sysPath + "\\QSCI\\Doubler.DLL"});
    click(window, "cbQSCIEnable");
    EXPECT_TRUE(isTold("is in use by channel 1"));
    EXPECT_FALSE(setupOf({0, 0}).plugin.QSCI_Configured);
}

TEST(Smb4Setups, AreCopiedFromPositionsThatAreCountedOverAllModules)
{
    Smb4Tester tester(2);
    tester.switchOn();
    tester.positions[3].SMBbrd = 2;
    QWidget &window = openSetup();
    grid(window, "AssignGrid").setCurrentIndex(grid(window, "AssignGrid").model()->index(12 + 3, 2));
    click(window, "CopyFromBtn");
    EXPECT_TRUE(tester.isTold("position to copy from. Module 2 has 13 to 24."));
}

TEST(Smb4Plugin, IsBackAfterARestart)
{
    {
        Smb4Tester tester;
        tester.switchOn();
        loadPlugin(openSetup());
    }
    Smb4Tester tester;
    tester.switchOn();
    EXPECT_TRUE(eventually([] { return Smb4Tester::word(0, doubled) == 100; }));
    EXPECT_TRUE(tester.isTold("All QSCI DLls loaded!"));
}

} // namespace
