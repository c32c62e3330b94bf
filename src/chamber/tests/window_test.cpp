/*
 * Runs the controller's main window against simulated devices of three types and reads its tables
 * as an operator would see them. Conditions are polled, since the window copies the controller's
 * state on a timer and the devices answer in their own time. Answers to questions are queued in an
 * Operator beforehand and used up in that order.
 */
#include "chamber/tests/bench/bench.h"
#include "chamber/windows/controllerform.h"
#include "simulator/chamber/coolers.h"
#include "simulator/chamber/mainline.h"
#include "simulator/chamber/modbusunit.h"
#include "testing/windows/windows.h"
#include "widgets/program.h"

#include <QTabWidget>
#include <QTest>

using namespace test;

TEST(ControllerWindow, ShowsItsChambersAndWhatItHasToSay)
{
    widgets::applyLook();
    // Only chamber 2 has a unit behind it. Chamber 1 stays unreachable, so its set point has to
    // wait.
    const auto chamber = ChamberBench::onTcp<simulator::ModbusUnit>(2, 502);
    chamber->with([](auto &peer) { peer.unit.setFloat(361, 23.5f); });
    ChamberBench bench({.type = 31, .settings = "[General_Settings]\nMaxChambers=12\n"});
    bench.set(1, 85);
    bench.set(2, -40);
    ASSERT_TRUE(eventually([&] { return bench.controller->statusOf(2).sent.celsius == -40; }));
    chamber::TTrevikEVcontrollerForm form(std::move(bench.controller));
    const auto &cells = *child<QTableView>(form, "ChamberGrid").model();
    const auto cell = [&](int row, int column) { return cells.index(row, column).data().toString(); };
    // Rows count from 0, so row 1 is chamber 2; column 3 is the actual temperature and column 6
    // the state.
    EXPECT_TRUE(eventually([&] { return cell(1, 3) == "23.5"; }));
    // Two cells joined in one check: "N/A" for the missing temperature and "Set point waits" for
    // the state.
    EXPECT_EQ(cell(0, 3) + cell(0, 6), "N/ASet point waits");
    lookAt(form);
}

TEST(ControllerWindow, ShowsTheFramesOfCoolersAndSimulatesTheirFaults)
{
    widgets::applyLook();
    const auto box = must(
        simulator::SimulatedCanGateway::start(0xC0A87F0A, simulator::CanGateway::Type::Udp, quint16(57540)));
    box->with([](auto &gateway) { simulator::addCoolers(gateway, 8); });
    ChamberBench bench({.type = 62,
                        .settings = "[General_Settings]\nMaxChambers=8\nCAN_IP_Addr=192.168.127.10\n"
                                    "Listening_Port=57541\n",
                        .haste = 1});
    ASSERT_TRUE(bench.read(8));
    bench.set(3, 40);
    // Belongs to the bench, not to the controller, so it stays valid after the move below.
    const auto &share = bench.share;
    Operator someone;
    // The first click uses two answers, the 9 and the Ok that closes the complaint, as there are
    // only 8 coolers. The second click uses the 5.
    someone.willAnswer(platform::Button::Ok, "9");
    someone.willAnswer(platform::Button::Ok);
    someone.willAnswer(platform::Button::Ok, "5");
    chamber::TTrevikEVcontrollerForm form(std::move(bench.controller));
    click(form, "SimFaultBtn");
    click(form, "SimFaultBtn");
    EXPECT_TRUE(eventually([&] { return (share.flags(5) & records::EVFlag::Fault) != 0; }));
    EXPECT_THAT(someone.seen(), testing::Contains("9 is not a valid Chill number."));

    auto &tabs = child<QTabWidget>(form, "CoolerTabs");
    const auto &details = *child<QTableView>(form, "DetailGrid").model();
    // Column 7 is "Value", filled from the driver's rows once the table's own timer has fired.
    EXPECT_TRUE(eventually([&] { return details.index(0, 7).data() == "22.00"; }));
    lookAt(form);
    tabs.setCurrentIndex(1);
    lookAt(form, "Signals");
    click(form, "ClearFaultBtn");
    EXPECT_TRUE(eventually([&] { return (share.flags(5) & records::EVFlag::Fault) == 0; }));
}

TEST(ControllerWindow, EndsAProblemStateAFewTimesADayAndThenOnlyWithThePassword)
{
    widgets::applyLook();
    const auto line = ChamberBench::onUdp<simulator::MainLine>(1, 6767, 22, std::vector{1, 2});
    // Chamber 2 never gets nearer to the 60 it is sent, so it comes to report an error, and does
    // so again after each reset.
    line->with([](auto &peer) { peer.unit.climateOf(2).degreesPerSecond = 0; });
    ChamberBench bench({.type = 22,
                        .settings = "[General_Settings]\nMaxChambers=2\n",
                        .system = "Environmental_Chamber_Use_IP=1\n",
                        .haste = 200});
    bench.set(2, 60);
    // Refers to the controller itself and not to the pointer, so moving the pointer into the form
    // does no harm.
    const auto &controller = *bench.controller;
    const auto isStuck = [&] { return controller.statusOf(2).reportsError; };
    chamber::TTrevikEVcontrollerForm form(std::move(bench.controller));
    auto &grid = child<QTableView>(form, "ChamberGrid");
    const auto reset = [&](const QString &password = {}) {
        // A failed ASSERT leaves only this lambda; the test itself goes on.
        ASSERT_TRUE(eventually([&] { return isStuck() && grid.model()->rowCount() == 2; }));
        Operator someone;
        someone.willAnswer(platform::Button::Yes);
        someone.willAnswer(platform::Button::Ok, password);
        someone.willAnswer(platform::Button::Ok);
        const QPoint place = grid.visualRect(grid.model()->index(1, 0)).center();
        // Qt's item views report a double click only on the cell that was pressed last, so a
        // single click has to come first.
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, place);
        EXPECT_THAT(someone.seen().value(0).toStdString(), testing::HasSubstr("Are you absolutely sure"));
        // Without a password there is just the question. A right one adds the password box, and a
        // wrong one also a message, which makes three.
        EXPECT_EQ(someone.seen().size(), password.isEmpty() ? 1 : password == "wrong" ? 3 : 2);
    };
    const auto cell = [&](int row, int column) { return grid.model()->index(row, column).data().toString(); };
    EXPECT_TRUE(eventually([&] { return cell(0, 3) != "N/A" && cell(1, 6) == "Reports an error"; }));
    lookAt(form, "ProblemState");
    // Four resets pass without a password; the fifth and later ones ask for it.
    for (int time = 0; time < 4; ++time) {
        reset();
        EXPECT_TRUE(eventually([&] { return !isStuck(); }));
    }
    reset("wrong");
    reset("QWPLTRZN");
    EXPECT_TRUE(eventually([&] { return !isStuck(); }));

    Operator someone;
    // With two chambers, 3 is refused and its message takes the Ok; the second click then uses the
    // 1.
    someone.willAnswer(platform::Button::Ok, "3");
    someone.willAnswer(platform::Button::Ok);
    someone.willAnswer(platform::Button::Ok, "1");
    click(form, "DefrostBtn");
    click(form, "DefrostBtn");
    EXPECT_THAT(someone.seen(), testing::Contains("3 is not a legal chamber number."));
    EXPECT_TRUE(eventually([&] {
        return line->with([](auto &peer) {
            // The keyword `template` is needed because the type of `peer` is only known when the
            // lambda is instantiated.
            return peer.unit.template chamber<simulator::ModbusUnit>(1).registers[978] == 6;
        });
    }));
}
