#include "engine/base/stores/configstores.h"
#include "engine/library/linkedengine.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/modules.h"
#include "records/position.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QSpinBox>

using namespace engine;
using namespace test;
using simulator::SmartBatteryBoard;

namespace {

QString rowOf(QWidget &window, const char *grid, int row, int columns)
{
    QStringList cells;
    for (int column = 0; column < columns; ++column)
        cells << child<QTableView>(window, grid).model()->index(row, column).data().toString();
    return cells.join('|');
}

TEST(SmbDetails, ShowWhatTheOlderBoardsRead)
{
    Tester tester(linkedApi());
    tester.settings.Smart_Battery_Boards = tester.settings.SMB3_Boards = 1;
    tester.settings.PosponeSMBerror = 1;
    tester.addBoard();
    tester.addSmartBatteryBoard(0);
    simulator::SimulatedSmartBatteryBoard &board = tester.addSmartBatteryBoard(1);
    board.with([](SmartBatteryBoard &modules) {
        modules.positions[2].registers = {{0x0A, "\xFE\xFF"}, {0x1B, "\x21\x4C"}, {0x16, "\xFF\xFF"}};
    });
    tester.switchOn();
    tester.positions[6].SMBbrd = tester.positions[6].SMBpos = 2;
    records::TSMBPosSettings &setup = link::smbSetupOf(1, 2);
    setup.bus_type = 1;
    setup.num_of_fields = 0;
    for (const auto &[name, address, format] :
         {std::tuple(u"Current", 0x0A, 8), std::tuple(u"Date", 0x1B, 13), std::tuple(u"Status", 0x16, 1),
          std::tuple(u"Voltage", 0x09, 2)}) {
        records::TSMBField &field = setup.Pos[setup.num_of_fields++];
        field = {quint8(address), 2, 2};
        field.Device = 0x16, field.InvalidMarker = -1, field.ValueType = quint16(format);
        platform::setField(field.FieldName, name);
    }
    must(base::StoreSMBSetup(false));

    tester.engine->ShowSMBDetails(6);
    QWidget &window = *openWindow("ShowSMBForm");
    click(window, "RefreshBtn");
    EXPECT_TRUE(board.with([](SmartBatteryBoard &modules) { return modules.scans; }));
    EXPECT_TRUE(eventually([&] { return rowOf(window, "SMBGrid", 0, 5) == "Current|0x16|0x0A|-0.002|OK"; }));
    EXPECT_EQ(rowOf(window, "SMBGrid", 1, 5), "Date|0x16|0x1B|1/1/2018|OK");
    EXPECT_EQ(rowOf(window, "SMBGrid", 2, 5), "Status|0x16|0x16|0b1111111111111111|No Srvr");
    EXPECT_TRUE(rowOf(window, "SMBGrid", 3, 5).endsWith("No data"));
    EXPECT_EQ(window.windowTitle(), "Smart Battery Readings SMB3");
    lookAt(window);

    child<QTabWidget>(window, "PageControl").setCurrentIndex(1);
    EXPECT_EQ(rowOf(window, "BoardGrid", 0, 4), "1|1||Reading none");
    EXPECT_EQ(rowOf(window, "BoardGrid", 14, 4), "2|3|7|Active; Boot Loader/Application Version: 1:0/2:0");
    lookAt(window, "ShowSMBForm-Boards");

    auto &boards = child<QTableView>(window, "BoardGrid");
    Q_EMIT boards.doubleClicked(boards.model()->index(3, 0));
    EXPECT_EQ(child<QSpinBox>(window, "SBposSpinEdit").value(), 4);
    EXPECT_EQ(child<QTableView>(window, "SMBGrid").model()->rowCount(), 0);
    EXPECT_FALSE(child(window, "GetHeaderBtn").isEnabled());
    tester.engine->ShowSMBDetails(6);
    EXPECT_FALSE(openWindow("ShowSMBForm"));
}

} // namespace
