#include "chamber/tests/bench/bench.h"
#include "chamber/windows/controllerform.h"
#include "testing/windows/windows.h"
#include "widgets/program.h"

using namespace test;

TEST(ControllerWindow, ShowsItsChambersAndWhatItHasToSay)
{
    widgets::applyLook();
    const auto chamber = ChamberBench::onTcp<simulator::ModbusUnit>(2, 502);
    chamber->with([](auto &peer) { peer.unit.setFloat(361, 23.5f); });
    ChamberBench bench({.type = 31, .settings = "[General_Settings]\nMaxChambers=12\n"});
    bench.set(1, 85);
    bench.set(2, -40);
    ASSERT_TRUE(eventually([&] { return bench.controller->statusOf(2).sent.celsius == -40; }));
    chamber::TTrevikEVcontrollerForm form(std::move(bench.controller));
    const auto &cells = *child<QTableView>(form, "ChamberGrid").model();
    const auto cell = [&](int row, int column) { return cells.index(row, column).data().toString(); };
    EXPECT_TRUE(eventually([&] { return cell(1, 3) == "23.5"; }));
    EXPECT_EQ(cell(0, 3) + cell(0, 6), "N/ASet point waits");
    lookAt(form);
}
