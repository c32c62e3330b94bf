#include "engine/base/neighbours/dialogs.h"
#include "engine/dialogs/boards/boardsaving.h"
#include "engine/dialogs/boards/r950auxconfig.h"
#include "engine/dialogs/tests/setup/setupbench.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/rights.h"

#include <QLineEdit>
#include <QSpinBox>
#include <QTabWidget>

namespace {

using namespace test;
using namespace engine::dialogs;
using namespace boards;
using enum records::ChannelState;
using platform::Button;
using testing::ElementsAre;

records::BrdTypeStruct storedBoard(int board)
{
    return platform::valueAt<records::BrdTypeStruct>(contentOf(SetupBench::file("brd.cfg")), board * 64);
}

QWidget &openBoards(SetupBench &bench)
{
    bench.engine->BoardConfig();
    return opened("TBoardConfigForm");
}

TEST(BoardConfig, ASavedBoardReachesItsFileTheBoardAndItsChannels)
{
    SetupBench bench({.channels = 16});
    bench.addBoard();
    bench.addBoard();
    bench.switchOn();
    ASSERT_TRUE(bench.reaches(15, Available));
    static QByteArray sent;
    engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &frame, bool, quint16) {
        if (platform::bytesOf(frame)[16] == 8)
            sent = platform::bytesOf(frame).toByteArray();
    };

    QWidget &window = openBoards(bench);
    child<QSpinBox>(window, "BrdNumSE").setValue(1);
    EXPECT_FALSE(child(window, "SpeedEdit").isEnabled());
    bench.enterPassword(window);
    pick(window, "ActChansCombo", "4");
    pick(window, "BoardTypeCombo", "1: Multi range");
    bench.chParms[8].chg.Ratio1 = 1; // from a board with a single range
    type(window, "SpeedEdit", "20");
    click(window, "PulseModeRG1");
    Grid(window, "SDGrid").choose(2, 1, "Dig I/O");
    lookAt(window);
    bench.user.willAnswer(Button::Cancel);
    click(window, "CloseBtn");
    EXPECT_TRUE(bench.isTold("Board settings not saved. Close without saving?") && window.isVisible());
    bench.user.willAnswer(Button::Cancel);
    child<QSpinBox>(window, "BrdNumSE").setValue(0);
    EXPECT_EQ(child<QSpinBox>(window, "BrdNumSE").value(), 1);
    click(window, "SaveBoardBtn");
    EXPECT_TRUE(bench.isTold("Board saved. Enter the currents of its ranges"));

    const records::BrdTypeStruct stored = storedBoard(1);
    EXPECT_THAT((std::vector<int>{stored.brdType, stored.activeChan, stored.minorTic, stored.SWFlags,
                                  stored.ISO_CONN_USER, stored.CHG_CD_USER, stored.PWR_OFF_USER}),
                ElementsAre(1, 3, 5000, 1, 19, 21, 24));
    EXPECT_EQ(platform::fieldText(stored.SpecialDevice), "00200000");
    EXPECT_EQ(sent.mid(6, 1) + sent.mid(17, 5), "1" + QByteArray::fromHex("0100038813"));
    EXPECT_EQ(bench.positions[11].Stat, Available);
    EXPECT_EQ(bench.positions[12].Stat, NotApplicable);

    bench.combinedChannels[12].NumBlocked = 1;
    pick(window, "ActChansCombo", "8");
    pick(window, "RangeCombo", "Hyper switch");
    EXPECT_FALSE(child(window, "BoardTypeCombo").isVisible());
    click(window, "SaveBoardBtn");
    EXPECT_EQ(storedBoard(1).SpecialRange, 4);
    EXPECT_EQ(bench.positions[12].Stat, Available);
    EXPECT_EQ(bench.positions[13].Stat, Blocked);

    child<QTabWidget>(window, "PageControl").setCurrentIndex(1);
    Grid(window, "ChAssignGrid").choose(15, 2, "3");
    lookAt(window, "ChannelAssignment");
    EXPECT_EQ(bench.extParams[15].BrdPos, 7);
}

TEST(BoardConfig, ARefusedSaveLeavesTheRecordAlone)
{
    SetupBench bench;
    bench.settings.ChannelNumberOffset = 100;
    bench.bind();
    QWidget &window = openBoards(bench);
    bench.enterPassword(window);
    QByteArray before = platform::bytesOf(bench.boards[0]).toByteArray();
    const auto expectRefusal = [&](const QString &speed, const QString &words) {
        pick(window, "BoardTypeCombo", "1: Multi range");
        type(window, "SpeedEdit", speed);
        click(window, "SaveBoardBtn");
        EXPECT_TRUE(bench.isTold(words)) << words.toStdString();
        EXPECT_EQ(platform::bytesOf(bench.boards[0]).toByteArray(), before);
        EXPECT_FALSE(platform::fileExists(bench.file("brd.cfg")));
    };
    expectRefusal("fast", "fast is not a number.");
    expectRefusal("0", "greater than 0");
    expectRefusal("600", "1 to 65535");
    expectRefusal("0.2", "Relay cycle timing is not legal.");

    bench.boards[0].brdType = 1;
    ASSERT_TRUE(enterUserTiming(bench.boards[0], 10, {{30, 30, 30}}));
    before = platform::bytesOf(bench.boards[0]).toByteArray();
    expectRefusal("100", "DAC ON delay is not legal.");
    EXPECT_TRUE(child(window, "DacOnDelayEdit").isVisible());

    bench.chParms[0].dis.Plim = 150.5;
    bench.user.willAnswer(Button::Yes);
    bench.user.willAnswer(Button::Ok, "vornexglint");
    expectRefusal("10", "Incorrect password");

    // A remote start comes while the operator reads the question.
    const platform::MessageHook listening = platform::setMessageHook({});
    platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        bench.positions[7].Stat = Active;
        listening(message, answered);
    });
    bench.user.willAnswer(Button::Yes);
    bench.user.willAnswer(Button::Ok, "VORNEXglint");
    expectRefusal("10", "Channel 108 is not available. The settings for board 0 are NOT saved.");
}

TEST(BoardConfig, FewerActiveChannelsPartNoCombinedOnes)
{
    SetupBench bench;
    bench.bind();
    records::TVBBrdTypeStruct board = bench.boards[0];
    const auto combine = [&](int master, int followers) {
        bench.combinedChannels[master].NumBlocked = qint16(followers);
        for (int channel = master + 1; channel <= master + followers; ++channel)
            bench.positions[channel].Stat = Blocked;
    };
    combine(4, 3); // goes and comes back as a whole
    for (const int last : {3, 7}) {
        board.activeChan = quint8(last);
        must(saveBoard(0, board));
        EXPECT_EQ(bench.positions[5].Stat, last == 3 ? NotApplicable : Blocked);
    }
    combine(0, 7);
    board.activeChan = 3;
    EXPECT_FALSE(saveBoard(0, board));
    EXPECT_EQ(bench.boards[0].activeChan, 7);
}

TEST(BoardConfig, OwnTimingComesFromTheDiagram)
{
    SetupBench bench;
    putFile(bench.file("Debug.ini"), "[General]\nUseBoardTimingData=1\n");
    bench.boards[0].SWFlags = userTimingFlag;
    bench.chParms[0].chg.Plim = bench.chParms[0].dis.Plim = 150;
    bench.bind();
    QWidget &window = openBoards(bench);
    bench.enterPassword(window);
    type(window, "SpeedEdit", "10");
    pick(window, "BoardTypeCombo", "6: H3 brick");
    type(window, "lost_heartbeat_SE", "90");
    QTest::mouseClick(&child(window, "BrdTimPanel"), Qt::LeftButton, {}, {5, 5});
    QWidget &diagram = opened("THBoardTimingForm");
    type(diagram, "Edit3", "100");
    lookAt(diagram);
    click(diagram, "OKBtn");
    click(window, "SaveBoardBtn");

    const records::BrdTypeStruct stored = storedBoard(0);
    EXPECT_THAT((std::vector<int>{stored.ISO_CONN_USER, stored.CHG_CD_USER, stored.PWR_OFF_USER,
                                  stored.DL_lost_heartbeat}),
                ElementsAre(26, 28, 31, 8000));
    EXPECT_EQ(child<QLineEdit>(window, "DacOnDelayEdit").text(), "100.0 ms");
    EXPECT_EQ(child(window, "lost_heartbeat_SE").property("value"), 90);
    lookAt(window, "OwnTiming");
}

TEST(BoardConfig, ABoardHasOwnTimingOnlyIfItWasGivenSome)
{
    SetupBench bench;
    putFile(bench.file("Debug.ini"), "[General]\nUseBoardTimingData=1\n");
    bench.bind();
    click(openBoards(bench), "SaveBoardBtn");
    EXPECT_TRUE(bench.isTold("Board saved"));
    EXPECT_EQ(storedBoard(0).SWFlags & userTimingFlag, 0);

    ASSERT_TRUE(enterUserTiming(bench.boards[0], 10, {{100, 200, 300}, 90}));
    struct Case {
        BoardSettings settings;
        std::array<double, 4> expected; // ms, and seconds
    };
    for (const Case &c : {Case{{8, 0, "20"}, {100, 200, 300, 90}},
                          {{2, 0, "10"}, {100, 200, 300, 90}},
                          {{1, 4, "5"}, {100, 200, 300, 90}},
                          {{8, 6, "10"}, {30, 20, 70, 90}}}) {
        const auto changed = withTiming(bench.boards[0], c.settings);
        ASSERT_TRUE(changed) << changed.error().text.toStdString();
        const auto [delays, heartbeat] = storedTiming(*changed, c.settings.speed.toDouble());
        EXPECT_THAT(c.expected, ElementsAre(delays.chgDis, delays.isoClose, delays.dacOn, heartbeat))
            << c.settings.channels << ' ' << c.settings.brdType;
    }
}

TEST(BoardConfig, EachSystemTypeHasItsTicks)
{
    struct Case {
        int systemType;
        BoardSettings settings;
        std::vector<int> expected; // activeChan, minorTic, then the relay cycle; empty when refused
    };
    const UserTiming slow{{30, 30, 910}};
    for (const Case &c : {
             Case{0, {1, 6, "5"}, {0, 5000, 23, 25, 28}},
             Case{0, {.channels = 1, .brdType = 3, .speed = "10", .timing = slow}, {}},
             Case{0, {.channels = 2, .brdType = 1, .speed = "10", .timing = slow}, {1, 5000, 107, 110, 113}},
             Case{1, {256, 0, "500"}, {7, 1953, 19, 20, 23}},
             Case{2, {}, {}},
             Case{3, {32, 1, "50"}, {7, 1562, 19, 20, 23}},
             Case{4, {4, 1, "60"}, {3, 4167, 19, 20, 23}},
             Case{5, {4, 0, "2,5"}, {3, 625, 28, 40, 52}},
         }) {
        SetupBench bench({.systemType = c.systemType});
        bench.bind();
        std::vector<int> found;
        if (const auto b = withTiming({}, c.settings))
            found = {b->activeChan, b->minorTic, b->ISO_CONN_USER, b->CHG_CD_USER, b->PWR_OFF_USER};
        EXPECT_EQ(found, c.expected) << c.systemType;
        lookAt(openBoards(bench), QString("SystemType%1").arg(c.systemType));
    }
}

TEST(BoardConfig, AnUnusualSpeedAndASilentBoardOnlyWarn)
{
    SetupBench bench;
    bench.bind();
    QWidget &window = openBoards(bench);
    bench.enterPassword(window);
    type(window, "SpeedEdit", "8");
    click(window, "SaveBoardBtn");
    click(window, "SaveBoardBtn");
    EXPECT_TRUE(bench.isTold("Board saved, but the board did not answer"));
    EXPECT_EQ(bench.user.seen().count("The board speed must be between 10 and 200 ms."), 1);
    EXPECT_EQ(storedBoard(0).minorTic, 1000);
}

TEST(CombineChannels, NeedsTheRightAndAnIdleBoardAndKeepsTheFullScale)
{
    SetupBench bench({.systemType = 1, .channels = 512});
    bench.bind();
    bench.positions[3].Stat = Suspended;
    for (records::TVBChParm &parm : bench.chParms)
        parm.chg.Ilim = 1;
    QWidget &window = openBoards(bench);
    child<QTabWidget>(window, "PageControl").setCurrentIndex(2);
    EXPECT_EQ(child<QComboBox>(window, "CombineBrdCombo").count(), 1);
    const auto combine = [&](int item, const QString &words, int shown) {
        click(window, QString("CombinedRG%1").arg(item));
        EXPECT_TRUE(bench.isTold(words));
        EXPECT_TRUE(eventually(
            [&] { return child(window, QString("CombinedRG%1").arg(shown)).property("checked").toBool(); }));
    };
    const auto charge = [&](int channel) {
        const records::CdParm side = bench.chParms[channel].chg;
        return std::vector{side.Imax, side.Ilim, side.Plim};
    };

    combine(2, records::featureDenied, 0);
    bench.engine->SetOperatorRights(records::flagOf(records::Right::Combine));
    combine(2, "Remember to check", 2);
    EXPECT_THAT(charge(508), ElementsAre(20, 4, 100));
    EXPECT_EQ(bench.positions[511].Stat, Blocked);
    lookAt(window, "CombineChannel");

    bench.positions[508].Stat = Active;
    combine(1, "Channel 509 is not available", 2);
    bench.positions[508].Stat = Available;
    combine(0, "Remember to check", 0);
    EXPECT_THAT(charge(508), ElementsAre(5, 5, 25));
    EXPECT_EQ(bench.positions[511].Stat, Available);
}

TEST(R950AuxConfig, CountsOnlyWithItsFirstKey)
{
    SetupBench bench;
    bench.settings.LogNormalEvents = records::wordTrue;
    bench.bind();
    putFile(bench.file("System.ini"), "[Hardware_Configuration]\nR950_Aux_Board_Port=17000\n");
    EXPECT_EQ(must(TR950AuxConfig::GetConfig()).Port, 16389);
    EXPECT_EQ(bench.countEvents(1, 40), 0);

    must(TR950AuxConfig{2, "192.168.127.90", 17001}.SaveConfig());
    const TR950AuxConfig read = must(TR950AuxConfig::GetConfig());
    EXPECT_EQ(std::tuple(read.BoardCnt, read.FirstAddr, read.Port), std::tuple(2, "192.168.127.90", 17001));
    EXPECT_EQ(bench.countEvents(1, 40), 1);
}

} // namespace
