#include "engine/base/state/shared.h"
#include "engine/devices/balancer/balancers.h"
#include "engine/devices/balancer/cellbalance.h"
#include "engine/devices/balancer/settings.h"
#include "engine/library/linkedengine.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "records/procedures/stepkind.h"
#include "simulator/balancer/balancer.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QRegularExpression>

using namespace engine;
using namespace engine::devices;
using namespace test;
using namespace std::chrono_literals;
using records::ChannelState;
using simulator::Balancer;
using testing::ElementsAre;
using enum BalancerState;

namespace {

const QString iniPath = Bench::sysPath + "\\CellBalance.ini";
const QString folder = Bench::sysPath + "\\Balancer";

QByteArray reply(const QByteArray &params)
{
    return R"({"jsonrpc":"2.0","method":"TvkBalance","id":1,"params":{)" + params + "}}";
}

TEST(BalancerProtocol, KeepsItsOrderAndNamesWhatIsWrongWithAReply)
{
    const exec::TCellBalanceData step{20, 3.7f, 0.5f, 150, 10, 60, 0.00005f};
    EXPECT_THAT(
        balancerStart(step, 4, {11, 12}).toStdString(),
        testing::StartsWith(R"({"jsonrpc":"2.0","method":"TvkBalance","params":{"FClass":1,"FNum":3,"noB":2,)"
                            R"("gbip":[11,12],"activeCells":4,"Vset":3.7,"Iset":500,"Timeout":2,)"
                            R"("sampleTime":10,"finishTime":60,"Tolerance":0.00005},"id":)"));

    const std::pair<QByteArray, std::vector<int>> cases[] = {
        {" \r\n", {1318}},
        {"[1]", {1305}},
        {"{}", {1316, 1314, 1312}},
        {R"({"jsonrpc":"1.0","method":"x","id":1})", {1317, 1315}},
        {R"({"jsonrpc":"2.0","method":"TvkBalance","id":1})", {1307}},
        {reply(R"("FClass":0.5,"FNum":1)"), {1308}},
        {reply(R"("FClass":0)"), {1309}},
        {reply(R"("FClass":3,"FNum":1)"), {1310}},
        {reply(R"("FClass":0,"FNum":3)"), {1311}},
        {reply(R"("FClass":"1","FNum":"9")"), {}},
    };
    for (const auto &[text, faults] : cases)
        EXPECT_EQ(parseBalancerReply(text).faults, faults) << text.toStdString();
    const BalancerReply cells = parseBalancerReply(
        reply(R"("FClass":2,"FNum":16,"Error":256,"Vcells":[3.5,"2.5","x",4,5,6,7,8,9,10])"));
    EXPECT_THAT(*cells.Vcells, ElementsAre(3.5, 2.5, -1, 4, 5, 6, 7, 8));
    EXPECT_EQ(cells.Error, 255);
}

// Boards 0 and 1 serve channel 0, boards 2 and 3 channel 1. The test plays the boards and the clock.
struct BalancerStates : testing::Test {
    BalancerStates()
    {
        bench.settings.LogNormalEvents = records::wordTrue;
        bench.initialize();
        putFile(
            iniPath,
            "[Balancer_000]\nChan=0\n[Balancer_001]\nChan=0\n[Balancer_002]\nChan=1\n[Balancer_003]\nChan=1");
        restart();
        for (int board = 0; board < 4; ++board)
            status(board, false);
        balancers->UpdateBalancerStates();
    }

    void restart()
    {
        const auto note = [this](int board, const QByteArray &text, auto) {
            const auto call = QRegularExpression(R"(FClass":(\d),"FNum":(\d+))").match(text);
            sent << QString("%1:%2/%3").arg(board).arg(call.captured(1), call.captured(2));
        };
        balancers.emplace(must(loadCellBalanceIni(4, 8)), files,
                          Balancers::Surroundings{note, [this] { return now; }});
    }

    void answer(int board, const QByteArray &params)
    {
        balancers->HandleBalancerReply(QString("192.168.127.%1").arg(board + 1), reply(params));
    }

    void status(int board, bool isBalancing, int error = 0)
    {
        answer(board, QString::asprintf(R"("FClass":0,"FNum":1,"balState":"%s","Error":%d)",
                                        isBalancing ? "TRUE" : "no", error)
                          .toLatin1());
    }

    void enterStep(int channel, int cells)
    {
        bench.setState(channel, ChannelState::Active);
        exec::procData(channel).ActiveStep.StepType = records::StepKind::CellBalance;
        exec::procData(channel).CellBalanceData = {.Cells = cells};
        EXPECT_EQ(balancers->GetBalancingStatus(channel), 1);
    }

    BalancerState updated(int board)
    {
        balancers->UpdateBalancerStates();
        return balancers->setup.BalanceData[board].Status;
    }

    Bench bench{linkedApi()};
    BalancerTestFiles files{bench.sysPath};
    std::optional<Balancers> balancers;
    qint64 now = 100'000;
    QStringList sent;
};

TEST_F(BalancerStates, EachGroupIsSupervisedByItself)
{
    enterStep(0, 12);
    enterStep(1, 12);
    answer(0, R"("FClass":1,"FNum":3)");
    answer(2, R"("FClass":1,"FNum":3)");
    sent.clear();
    balancers->superviseGroups();
    EXPECT_THAT(sent, ElementsAre("1:1/3", "3:1/3"));

    answer(3, R"("FClass":1,"FNum":3)");
    for (int second = 0; second < 10; ++second)
        balancers->superviseGroups();
    EXPECT_EQ(std::pair(sent.count("1:1/3"), sent.count("3:1/3")), std::pair(qsizetype(5), qsizetype(1)));
    EXPECT_EQ(std::tuple(updated(0), updated(1), updated(2)), std::tuple(SlaveErrors, FailedStart, Starting));
    EXPECT_EQ(std::pair(bench.countEvents(1, 1300), bench.countEvents(1, 1302)), std::pair(2, 1));
}

TEST_F(BalancerStates, AStartThatIsNeverAcknowledgedFails)
{
    enterStep(0, 6);
    for (int pass = 0; pass < 100; ++pass, now += 90)
        balancers->GetBalancingStatus(0);
    EXPECT_EQ(sent, QStringList(7, "0:1/1"));
    EXPECT_EQ(updated(0), FailedStart);
}

TEST_F(BalancerStates, ASilentBoardOfAStoppedChannelIsToldToStopButNotCleared)
{
    enterStep(0, 6);
    status(0, true);
    EXPECT_EQ(updated(0), Active);
    now += 10'001;
    balancers->PollBalancers();
    EXPECT_EQ(updated(0), CommError);

    bench.setState(0, ChannelState::Problem);
    sent.clear();
    EXPECT_EQ(updated(0), CommError);
    EXPECT_THAT(sent, ElementsAre("0:1/2", "0:0/5"));
    EXPECT_EQ(bench.countEvents(1, 1301), 0);
    status(0, false, 2);
    status(1, false);
    EXPECT_EQ(updated(0), BoardError);
    answer(0, R"("FClass":0,"FNum":5,"Error":0)");
    EXPECT_EQ(updated(0), Available);
    EXPECT_EQ(bench.countEvents(1, 1301), 2);
}

TEST_F(BalancerStates, ABoardGoesOnWhenTheProgramWasRestarted)
{
    restart();
    bench.setState(0, ChannelState::Active);
    balancers->PollBalancers();
    EXPECT_EQ(std::pair(updated(0), balancers->GetBalancingStatus(0)), std::pair(Available, 0));
    sent.clear();
    status(0, true);
    status(1, true);
    EXPECT_EQ(updated(0), Active) << "although the channel has not told its step yet";
    exec::procData(0).ActiveStep.StepType = records::StepKind::CellBalance;
    exec::procData(0).Step = 1;
    EXPECT_EQ(std::pair(updated(0), balancers->GetBalancingStatus(0)), std::pair(Active, 2));
    EXPECT_THAT(sent, ElementsAre("0:2/16", "1:2/16"));

    now += 10'001;
    balancers->PollBalancers();
    EXPECT_EQ(updated(2), CommError);
}

TEST_F(BalancerStates, AGroupWhoseLeaderHasNothingToBalanceEndsWithTheOthers)
{
    enterStep(0, 12);
    answer(0, R"("FClass":1,"FNum":3)");
    now += 1501;
    status(0, false);
    EXPECT_EQ(updated(0), Starting);
    answer(1, R"("FClass":1,"FNum":3)");
    status(1, true);
    now += 1501;
    status(0, false);
    EXPECT_EQ(updated(0), Active);
    status(1, false);
    EXPECT_EQ(updated(0), Complete);
}

TEST_F(BalancerStates, AGroupThatIsForcedWhileItStartsIsComplete)
{
    enterStep(0, 12);
    balancers->ForceStopBalancing(0);
    sent.clear();
    balancers->superviseGroups();
    EXPECT_EQ(updated(0), Complete);
    EXPECT_THAT(sent, ElementsAre());
}

TEST(BalancerSetup, TakesDefaultsForBadValuesAndChangesOnlyFreeChannels)
{
    Bench bench(linkedApi());
    bench.settings.CellBalanceBoards = 3;
    putFile(iniPath, "[General_Settings]\nIP_address=192.127\n[Balancer_000]\nAddress=12\nChan=0\n"
                     "[Balancer_001]\nAddress=300\nChan=0\n[Balancer_002]\nChan=8");
    bench.initialize();
    const auto summary = [](int index) {
        const TBalancerBoard &board = BalanceData()[index];
        return QString("%1 %2 %3").arg(board.IPAddress).arg(board.TestChan).arg(board.GroupOrder);
    };
    EXPECT_THAT((std::array{summary(0), summary(1), summary(2)}),
                ElementsAre("192.168.127.12 0 1", "192.168.127.2 0 0", "192.168.127.3 -1 -1"));

    bench.setState(0, ChannelState::Active);
    bench.engine->SetupCellBalancer();
    QWidget &window = *openWindow("CellBalanceForm");
    lookAt(window);
    QAbstractItemModel &grid = *child<QTableView>(window, "CellBalancerGrid").model();
    EXPECT_FALSE(grid.index(0, 2).flags() & Qt::ItemIsEditable);
    EXPECT_FALSE(grid.setData(grid.index(2, 1), "192.168.127.12") || grid.setData(grid.index(2, 2), "1"));
    EXPECT_TRUE(grid.setData(grid.index(2, 1), "192.168.127.30") && grid.setData(grid.index(2, 2), "8"));
    click(window, "SaveBtn");
    EXPECT_FALSE(bench.engine->SetupCellBalancerVisible());
    EXPECT_EQ(summary(2), "192.168.127.30 7 -1");
    EXPECT_EQ(must(loadCellBalanceIni(3, 8)).BalanceData[2].OctetAddr, 30);
}

TEST(BalancerLink, HearsItsBoardsAsSoonAsItsPortIsFree)
{
    auto squatter = platform::Socket::open(platform::Socket::Kind::Udp);
    ASSERT_TRUE(squatter->bind({.port = 8887}));
    Bench bench(linkedApi());
    bench.settings.CellBalanceBoards = 1;
    const auto board = must(simulator::SimulatedBalancer::start(0xC0A87F01));
    bench.initialize();
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    squatter = platform::Socket(-1);
    EXPECT_TRUE(eventually([] { return BalanceData()[0].isKnown; }));
}

struct BalancerRoad : testing::Test {
    BalancerRoad()
    {
        tester.settings.CellBalanceBoards = 3;
        putFile(iniPath, "[Balancer_000]\nAddress=13\nChan=4\n[Balancer_001]\nAddress=11\nChan=4\n"
                         "[Balancer_002]\nAddress=12\nChan=4");
        for (quint32 index = 0; index < 3; ++index) {
            boards.push_back(must(simulator::SimulatedBalancer::start(0xC0A87F0B + index)));
            setSpeed(index, 0);
        }
        tester.addBoard();
        tester.switchOn();
        eventually([] { return std::ranges::count(BalanceData(), 0, &TBalancerBoard::ReportedError) == 3; });
        tester.start({Step("Cell Bal", "", "20")
                          .limit("Voltage ", "3.7")
                          .limit("Current ", "0.5")
                          .end("StepTime", " = ", "1:0:0"),
                      endStep()},
                     {4});
    }

    void setSpeed(int board, double voltsPerSecond)
    {
        boards[board]->with([&](Balancer &balancer) { balancer.voltsPerSecond = voltsPerSecond; });
    }

    Tester tester{linkedApi()};
    std::vector<std::unique_ptr<simulator::SimulatedBalancer>> boards;
};

TEST_F(BalancerRoad, TwentyCellsOnThreeBoardsEndTheStepAndLeaveAFileEach)
{
    putFile(folder + "\\Archive\\192.168.127.13_Cell.005", "an earlier test");
    ASSERT_TRUE(eventually(
        [] { return platform::fileSize(FindActiveBalancerTest("192.168.127.13")).value_or(0) > 616; }));
    EXPECT_EQ(FindActiveBalancerTest("192.168.127.1"), "");
    for (int index = 0; index < 3; ++index) {
        const QJsonObject start = boards[index]->with(&Balancer::orders).at(0).params;
        EXPECT_EQ(std::pair(start["activeCells"].toInt(), start["Iset"].toInt()),
                  std::pair(index < 2 ? 8 : 4, 500));
        setSpeed(index, 10);
    }
    ASSERT_TRUE(tester.reaches(4, ChannelState::Completed));
    ASSERT_TRUE(eventually([] { return FindActiveBalancerTest("192.168.127.13").isEmpty(); }));

    const QByteArray file = contentOf(folder + "\\Archive\\192.168.127.13_Cell (2).005");
    EXPECT_EQ(file.mid(260, 9), "\x08"
                                "Cell.005");
    EXPECT_EQ(file.mid(544, 16).toHex(), "0100000003000000140000000b0c0d00");
    EXPECT_FLOAT_EQ(platform::valueAt<float>(file, 616), 3.61f);
    EXPECT_EQ(platform::valueAt<quint16>(file, 616 + 72), 4);
}

TEST_F(BalancerRoad, ForcingTheStepStopsTheBoardsAndGoesOn)
{
    ASSERT_TRUE(eventually([] { return BalanceData()[1].Status == Active; }));
    tester.engine->ChForceStepDLL(4);
    ASSERT_TRUE(tester.reaches(4, ChannelState::Completed));
    for (const auto &board : boards)
        EXPECT_FALSE(board->with(&Balancer::isBalancing));
}

TEST_F(BalancerRoad, AMembersErrorStopsTheChannelAndTheOtherBoards)
{
    ASSERT_TRUE(eventually([] { return BalanceData()[1].Status == Active; }));
    boards[2]->with([](Balancer &balancer) { balancer.error = 6; });
    const auto orders = [&] {
        QString functions;
        for (const auto &order : boards[0]->with(&Balancer::orders))
            functions += QString::number(order.params["FNum"].toInt());
        return functions;
    };
    // A start that wasn't acknowledged in time is repeated.
    ASSERT_TRUE(eventually([&] { return orders().endsWith("25"); })) << orders().toStdString();
    EXPECT_NE(tester.stateOf(4), ChannelState::Active);
}

} // namespace
