#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "calibration/windows/boards/boardtab.h"
#include "calibration/windows/main/maincalform.h"
#include "platform/files/inichange.h"
#include "records/channel.h"
#include "testing/windows/lists.h"
#include "testing/windows/tables.h"

#include <QSpinBox>
#include <QTabWidget>

using namespace calibration;
using namespace test;
using platform::Button;
using records::ChannelState;
using testing::ElementsAre;

namespace {

class TheBoardTab : public testing::Test
{
protected:
    void open(const sample::Laboratory &laboratory = {.channels = 16, .temperatures = false})
    {
        tab.reset();
        bench.reset();
        bench = std::make_unique<CalibrationBench>(laboratory);
        for (const char *image :
             {"v5_cntl1.bin", "v5_cntl8.bin", "v5_cntl1_nice32.bin", "v5_cntl8_nice32.bin"})
            putFile(sample::rootPath + u'\\' + image, simulator::firmwareImage(50000));
        show();
    }
    void show()
    {
        tab.reset(makeBoardTab(*bench->session));
        tab->resize(1000, 640);
        tab->show();
        tab->enter();
    }
    Tester &tester() { return bench->session->tester; }
    void save(const QString &lastWords)
    {
        click(*tab, "SaveBoardBtn");
        EXPECT_TRUE(eventually([&] {
            return !user.seen().isEmpty() && user.seen().last().contains(lastWords);
        })) << user.seen().join(u'\n').toStdString();
    }

    std::unique_ptr<CalibrationBench> bench;
    Operator user;
    std::unique_ptr<Tab> tab;
};

TEST_F(TheBoardTab, GivesABoardFewerChannelsAndBack)
{
    open();
    pick(*tab, "RangeCombo", "Dual range");
    pick(*tab, "BoardTypeCombo", "1: Multi range");
    click(*tab, "PowerFailCB");
    lookAt(*tab);
    save("Please review and save suggested Channel Assignments.");
    EXPECT_THAT(user.seen().first(), "Board saved");
    EXPECT_EQ(tester().BrdTypes[0].activeChan, 3);
    EXPECT_EQ(tester().BrdTypes[0].PowerFailFlag & 1, 0);
    EXPECT_EQ(tester().stateOf(4), ChannelState::NotApplicable);
    EXPECT_EQ(bench->heard(8), 1); // the configuration
    EXPECT_EQ(rowText(*tab, "ChAssignGrid", 4), "5|1|0");

    user.willAnswer(Button::Yes); // the second board is not there
    click(*tab, "SaveAssignBtn");
    EXPECT_TRUE(eventually([&] { return tester().channelCount() == 12; }));
    EXPECT_EQ(tester().stateOf(4), ChannelState::Available);

    pick(*tab, "ActChansCombo", "8");
    pick(*tab, "RangeCombo", "Normal");
    save("New channels were detected.");
    EXPECT_EQ(rowText(*tab, "ChAssignGrid", 15), "16|1|7");
}

TEST_F(TheBoardTab, BuildsOnASuggestionThatWaitsToBeSaved)
{
    open();
    const auto channels = [&] { return child<QTableView>(*tab, "ChAssignGrid").model()->rowCount(); };
    pick(*tab, "ActChansCombo", "4");
    save("Please review and save");
    child<QSpinBox>(*tab, "BrdNumSE").setValue(1);
    pick(*tab, "ActChansCombo", "2");
    user.willAnswer(Button::Yes); // it is not there
    click(*tab, "SaveBoardBtn");
    EXPECT_TRUE(eventually([&] { return channels() == 6; }));

    pick(*tab, "ActChansCombo", "8");
    user.willAnswer(Button::Yes);
    click(*tab, "SaveBoardBtn");
    EXPECT_TRUE(eventually([&] { return channels() == 12; }));
    child<QSpinBox>(*tab, "BrdNumSE").setValue(0);
    pick(*tab, "ActChansCombo", "8");
    click(*tab, "SaveBoardBtn");
    EXPECT_TRUE(eventually([&] { return channels() == 16; }));
    EXPECT_EQ(tester().channelCount(), 16);
    EXPECT_EQ(tester().stateOf(7), ChannelState::Available);
}

TEST_F(TheBoardTab, LoadsTheOtherFirmwareForASingleChannel)
{
    open();
    pick(*tab, "ActChansCombo", "1");
    pick(*tab, "BoardTypeCombo", "3: MR high speed");
    type(*tab, "SpeedEdit", "10");
    save("Please review and save");
    EXPECT_EQ(user.seen().first(), "Board saved");
    EXPECT_EQ(bench->heard(boards::resetCommand), 1);
    EXPECT_FALSE(bench->board->with([](simulator::Board &each) { return each.loader.isActive(); }));
}

TEST_F(TheBoardTab, AsksAboutTestsAndLeavesTheirBoardToTheTester)
{
    constexpr int tick = 2083; // 16.664 ms for all channels, which the page rounds
    open();
    must(tester().BrdTypes.change(0, [](records::BrdTypeStruct &board) { board.minorTic = tick; }));
    tab->enter();
    setState(*bench, 2, ChannelState::Suspended);
    user.willAnswer(Button::No);
    save("Channel 3 is Suspended. All channels must normally have Available status for saving the board. Are "
         "you sure you wish to save the board?");
    user.willAnswer(Button::Yes);
    type(*tab, "SpeedEdit", "20");
    save("before the speed, type or range switching of its board changes.");
    user.willAnswer(Button::Yes);
    tab->enter();
    click(*tab, "PowerFailCB");
    save("Board saved. It gets its settings when the tester program starts");
    EXPECT_EQ(tester().BrdTypes[0].minorTic, tick);
    EXPECT_EQ(tester().BrdTypes[0].PowerFailFlag & 1, 0);
    EXPECT_EQ(bench->heard(8), 0);
    EXPECT_EQ(
        platform::valueAt<records::TBinFooter>(contentOf(sample::sysPath + "\\BinFooters.dat")).TimeDate, -1);

    user.willAnswer(Button::Yes);
    pick(*tab, "ActChansCombo", "4");
    save("before the number of channels changes.");
    setState(*bench, 3, ChannelState::Active);
    save("Channel 4 is not available. The settings for board 0 are NOT saved.");
    EXPECT_EQ(tester().BrdTypes[0].activeChan, 7);
}

TEST_F(TheBoardTab, WarnsOfPowerThatDoesNotSuitTheBoard)
{
    open();
    const auto limit = [&](float charge, float discharge) {
        must(tester().ChParms.change(0, [&](records::ChParm &each) {
            each.chg.Plim = charge;
            each.dis.Plim = discharge;
        }));
    };
    limit(0.5, 0);
    save("Please set channel specifications first.");
    limit(200, 0);
    onceOpen("TWarnForm", [](QWidget &window) {
        lookAt(window);
        click(window, "SaveBtn");
    });
    user.willAnswer(Button::Ok, "vornexglint");
    save("Incorrect password");
    pick(*tab, "BoardTypeCombo", "6: H3 brick");
    user.willAnswer(Button::No);
    save("PBat safe of 0W");
    EXPECT_EQ(tester().BrdTypes[0].brdType, 1);
}

TEST_F(TheBoardTab, KeepsTheTimingThatTheOperatorGives)
{
    open();
    putFile(sample::sysPath + "\\Debug.ini", "[General]\nUseBoardTimingData=1\n");
    show();
    click(*tab, "UseTimingDataCB");
    type(*tab, "SpeedEdit", "10");
    type(*tab, "lost_heartbeat_SE", "29");
    save("Lost heartbeat must be 30-600 seconds. Off is 0.");
    type(*tab, "lost_heartbeat_SE", "90");
    type(*tab, "DacOnDelayEdit", "1120");
    save("DAC ON delay is not legal.");
    type(*tab, "DacOnDelayEdit", "100");
    lookAt(*tab, "BoardTiming");
    save("Board saved");
    const records::BrdTypeStruct &board = tester().BrdTypes[0];
    EXPECT_THAT((std::vector<int>{board.ISO_CONN_USER, board.CHG_CD_USER, board.PWR_OFF_USER,
                                  board.DL_lost_heartbeat, board.SWFlags & 2}),
                ElementsAre(26, 29, 32, 8000, 2));
    EXPECT_TRUE(contentOf(sample::sysPath + "\\System.ini").contains("UseBoardTimingData=1"));
    click(*tab, "UseTimingDataCB");
    save("Board saved");
    EXPECT_TRUE(eventually([&] { return !(tester().BrdTypes[0].SWFlags & 2); }));
    EXPECT_TRUE(contentOf(sample::sysPath + "\\System.ini").contains("UseBoardTimingData=0"));
}

struct SavedBoard {
    int systemType, activeChan, minorTic;
};

class TheBoardTabOfType : public TheBoardTab, public testing::WithParamInterface<SavedBoard>
{
};

INSTANTIATE_TEST_SUITE_P(Boards, TheBoardTabOfType,
                         testing::Values(SavedBoard{1, 7, 1953}, SavedBoard{3, 7, 1562},
                                         SavedBoard{4, 3, 4167}, SavedBoard{5, 3, 2500},
                                         SavedBoard{6, 7, 1250}, SavedBoard{7, 7, 1250}));

TEST_P(TheBoardTabOfType, SavesItsBoards)
{
    const auto [systemType, activeChan, minorTic] = GetParam();
    open({.channels = systemType == 1 ? 256 : 32,
          .systemType = systemType,
          .fourRanges = systemType == 4,
          .temperatures = false});
    if (systemType == 4)
        type(*tab, "SpeedEdit", "60");
    lookAt(*tab, QString("BoardsOfType%1").arg(systemType));
    click(*tab, "SaveBoardBtn");
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Board saved"); }));
    EXPECT_EQ(bench->heard(8), 1);
    EXPECT_EQ(tester().BrdTypes[0].activeChan, activeChan);
    EXPECT_EQ(tester().BrdTypes[0].minorTic, minorTic);
}

struct AnAutomaticDownload : testing::Test {
    AnAutomaticDownload()
    {
        const QByteArray image = simulator::firmwareImage(50000, {}, 50'000);
        putFile("C:\\Trevik\\v5_cntl8.bin", image);
        putFile("C:\\Trevik\\v5_cntl8_nice32.bin", image);
        putFile(sample::sysPath + "\\CalibrateCS.ini", "");
        bench.board->with([](simulator::Board &each) { each.reset(); });
    }
    bool hasFirmware()
    {
        return !bench.board->with([](simulator::Board &each) { return each.loader.isActive(); });
    }

    CalibrationBench bench;
    Operator user;
    TMainCalForm window{*bench.session};
};

TEST_F(AnAutomaticDownload, SendsNoImageTwiceAtOnceWhenItIsCancelled)
{
    constexpr quint8 block = 16;
    onceOpen("TDLForm", [&](QWidget &dialog) {
        EXPECT_TRUE(eventually([&] { return bench.heard(block) > 0; }));
        click(dialog, "CancelBtn");
    });
    window.start({});
    EXPECT_TRUE(eventually([&] { return hasFirmware() && child(window, "PageControl1").isEnabled(); }));
    EXPECT_LT(bench.heard(block), 2 * 49);
}

TEST_F(AnAutomaticDownload, ServesTheBoardsThatAskForFirmware)
{
    onceOpen("TDLForm", [](QWidget &dialog) { lookAt(dialog); });
    window.start({});
    EXPECT_TRUE(eventually([&] { return hasFirmware() && child(window, "PageControl1").isEnabled(); }));

    click(window, "mnuForceDownload");
    EXPECT_TRUE(eventually(
        [&] { return bench.heard(boards::resetCommand) == 1 && child(window, "PageControl1").isEnabled(); }));
    EXPECT_TRUE(hasFirmware());
}

} // namespace
