#include "engine/devices/balancer/balancedetails.h"
#include "engine/devices/balancer/cellbalance.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "simulator/balancer/balancer.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QComboBox>
#include <QFile>
#include <QTableView>

using namespace engine;
using namespace test;
using devices::BalanceData;
using devices::BalancerState;
using devices::TBalancerBoard;
using simulator::Balancer;

namespace {

enum Row { Address, Active, Error, Status, FirstCell };

TEST(BalancerTexts, NameErrorsAndHideWhatASilentBoardSaidLast)
{
    const std::pair<quint8, QString> errors[] = {{6, "Too hot"},          {7, "Unexpected V"},
                                                 {22, "Open Cell Conn."}, {23, "V too high"},
                                                 {31, "Over V on C/D"},   {38, "Error 38"}};
    for (const auto &[error, text] : errors)
        EXPECT_EQ(devices::balancerTexts({.ReportedError = error})[Error], text);
    EXPECT_EQ(devices::balancerTexts({.Status = BalancerState::CommError}).mid(Active, 4).join(u'|'),
              "Comm Error|Comm Error|Comm Error| - ");
}

// Three boards on channel 4, a lone one on channel 1, and one without a channel.
struct BalanceDetails : testing::Test {
    BalanceDetails()
    {
        tester.settings.CellBalanceBoards = 5;
        putFile(Bench::sysPath + "\\CellBalance.ini",
                "[Balancer_000]\nAddress=14\nChan=1\n[Balancer_001]\nAddress=13\nChan=4\n"
                "[Balancer_002]\nAddress=11\nChan=4\n[Balancer_003]\nAddress=12\nChan=4\n"
                "[Balancer_004]\nAddress=15\nChan=-1");
        for (quint32 index = 0; index < 4; ++index) {
            boards.push_back(must(simulator::SimulatedBalancer::start(0xC0A87F0B + index)));
            boards.back()->with([](Balancer &balancer) { balancer.voltsPerSecond = 0; });
        }
        tester.addBoard();
        tester.switchOn();
        eventually([] { return std::ranges::count(BalanceData(), 0, &TBalancerBoard::ReportedError) == 4; });
    }

    QWidget &open(int channel)
    {
        tester.engine->ShowCellBalanceDetails(channel);
        return *openWindow("CellBalanceDetailForm");
    }

    void balance(int channel, const char *cells)
    {
        tester.start({Step("Cell Bal", "", cells)
                          .limit("Voltage ", "3.7")
                          .limit("Current ", "0.5")
                          .end("StepTime", " = ", "1:0:0"),
                      endStep()},
                     {channel});
    }

    static QString shown(const QWidget &window, int row)
    {
        const QAbstractItemModel &grid = *child<QTableView>(window, "Grid").model();
        QStringList texts;
        for (int column = 0; column < grid.columnCount(); ++column)
            texts << grid.index(row, column).data().toString();
        return texts.join(u'|');
    }

    Tester tester{linkedApi()};
    std::vector<std::unique_ptr<simulator::SimulatedBalancer>> boards;
};

TEST_F(BalanceDetails, FollowsAGroupAndHandsItsRecordToTheChartProgram)
{
    const QString program = "C:\\Trevik\\PackTrendPane.exe";
    putFile(program, "#!/bin/sh\nprintf '%s' \"$*\" > \"$0.new\" && mv \"$0.new\" \"$0.arguments\"\n");
    QFile::setPermissions(platform::nativePath(program), QFile::ReadOwner | QFile::ExeOwner);
    balance(4, "20");
    QWidget &window = open(4);
    EXPECT_EQ(child<QComboBox>(window, "ChanCB").count(), 2);
    EXPECT_EQ(shown(window, Address), "192.168.127.11|192.168.127.12|192.168.127.13");
    ASSERT_TRUE(eventually([&] { return shown(window, FirstCell) == "3.610 V|3.610 V|3.610 V"; }));
    EXPECT_FALSE(child(window, "ClearErrorBtn").isEnabled());
    lookAt(window);

    click(window, "ChartBtn");
    ASSERT_TRUE(eventually([&] { return platform::fileExists(program + ".arguments"); }));
    EXPECT_EQ(contentOf(program + ".arguments"),
              QFile::encodeName(
                  platform::nativePath(Bench::sysPath + "\\Balancer\\Active\\192.168.127.11_Cell.005")));

    child<QComboBox>(window, "ChanCB").setCurrentIndex(0);
    EXPECT_EQ(shown(window, Active), "OFF");
    boards[3]->with([](Balancer &balancer) { balancer.error = 6; });
    ASSERT_TRUE(eventually([&] { return shown(window, Error) == "Too hot"; }));
    EXPECT_FALSE(child(window, "ChartBtn").isEnabled());
    click(window, "ClearErrorBtn");
    EXPECT_TRUE(eventually([&] { return shown(window, Error) == "OK"; }));

    tester.engine->ShowCellBalanceDetails(4);
    EXPECT_FALSE(openWindow("CellBalanceDetailForm"));
}

TEST_F(BalanceDetails, ClearErrorsFreesABoardThatFailedToStart)
{
    BalanceData()[0].FailedStartCount = 6;
    QWidget &window = open(7);
    ASSERT_TRUE(eventually([&] { return shown(window, Status) == "Failed Start"; }));
    click(window, "ClearErrorBtn");
    balance(1, "6");
    EXPECT_TRUE(eventually([&] { return shown(window, Status) == "Active"; }));
}

} // namespace
