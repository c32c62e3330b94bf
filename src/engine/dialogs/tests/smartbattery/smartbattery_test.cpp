#include "engine/base/stores/debugsettings.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "records/position.h"
#include "testing/bench/smb4tester.h"
#include "testing/windows/tables.h"
#include "testing/windows/windows.h"

#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableView>

using namespace engine;
using namespace test;
using platform::Button;
using records::ChannelState;
using simulator::SmartBatteryBoard;

namespace {

// An SMB1 board and an SMB3 board; channels are shown from 101.
struct OlderBoards : Tester {
    static constexpr int smb3Row = 12;

    OlderBoards() : Tester(linkedApi())
    {
        settings.Smart_Battery_Boards = settings.SMB3_Boards = settings.PosponeSMBerror = 1;
        settings.ChannelNumberOffset = 100;
        addBoard();
        addSmartBatteryBoard(0);
        board = &addSmartBatteryBoard(1);
        switchOn();
        engine->SetupSMB();
        window = openWindow("SetupSMBForm");
    }

    // Channel `channel` gets the position of the same number on the SMB3 board, which is then shown.
    void assign(int channel)
    {
        EXPECT_TRUE(enterCell(*window, "AssignGrid", smb3Row + channel, 2, QString::number(101 + channel)));
        click(*window, "SaveBtn");
    }

    std::size_t fieldsOnBoard(int position)
    {
        return board->with(
            [&](SmartBatteryBoard &inside) { return inside.positions[position].scanList.size(); });
    }

    void import(const QByteArray &content)
    {
        putFile("C:\\Trevik\\SMB\\In.SMB", content);
        const FileAnswers answers({"C:\\Trevik\\SMB\\In.SMB"});
        click(*window, "ImportBtn");
    }

    simulator::SimulatedSmartBatteryBoard *board;
    QWidget *window;
};

TEST(SmbSetup, ReachesTheBoardAndSurvivesARestart)
{
    {
        OlderBoards lab;
        QWidget &window = *lab.window;
        lab.board->with([](SmartBatteryBoard &inside) {
            inside.positions[2].registers = {{0x09, "\xD0\x39"}};
        });
        EXPECT_FALSE(child(window, "ServerSettingsGB").isVisible());
        lookAt(window, "SetupSMBForm-SMB1");
        for (const int channel : {0, 1, 3, 2})
            lab.assign(channel);
        click(window, "StdSetupBtn");
        type(window, "BusVEdit", "3.3");
        EXPECT_EQ(child<QLineEdit>(window, "DataBytesEdit").text(), "31%");
        EXPECT_FALSE(enterCell(window, "SetupGrid", 0, 1, "300"));
        lookAt(window);
        click(window, "SavePosBtn");
        EXPECT_TRUE(eventually([] { return link::ChannelSmbValue(2, 0x16, 0x09) == 14.8; }));

        lab.positions[1].Stat = ChannelState::Selected;
        lab.user.willAnswer(Button::Ok, "101-102");
        click(window, "CopyToBtn");
        EXPECT_TRUE(eventually([&] { return lab.fieldsOnBoard(0) == 32; }));
        EXPECT_EQ(link::smbSetupOf(1, 1).num_of_fields + link::smbSetupOf(1, 3).num_of_fields, 0);

        lab.positions[1].Stat = ChannelState::Available;
        enterCell(window, "AssignGrid", lab.smb3Row, 2, "Not assigned");
        click(window, "SaveBtn");
        EXPECT_TRUE(eventually([&] { return lab.fieldsOnBoard(0) == 0; }));
        click(window, "CloseBtn");
        EXPECT_EQ(lab.engine->SetupSMBVisible(), 0);
    }
    OlderBoards lab;
    EXPECT_EQ(rowText(*lab.window, "AssignGrid", lab.smb3Row), "2|1|Not assigned");
    EXPECT_EQ(rowText(*lab.window, "AssignGrid", lab.smb3Row + 2), "2|3|103");
    enterCell(*lab.window, "AssignGrid", lab.smb3Row + 2, 2, "103");
    EXPECT_EQ(rowText(*lab.window, "SetupGrid", 10), "0x16|0x09|2|Word|0xFFFE|Voltage|Float2UD1000");
    EXPECT_EQ(+link::smbSetupOf(1, 2).Pos[0].BusLogicVoltage, 2502);
}

TEST(SmbSetup, ClosesOverNothingUnsavedWithoutAQuestion)
{
    OlderBoards lab;
    lab.assign(0);
    click(*lab.window, "StdSetupBtn");
    const auto staysOver = [&](const char *question) {
        lab.user.willAnswer(Button::Cancel);
        click(*lab.window, "CloseBtn");
        return lab.engine->SetupSMBVisible() && lab.user.seen().last() == question;
    };
    ASSERT_TRUE(staysOver("Position setup not saved. Close without saving?"));
    auto &grid = child<QTableView>(*lab.window, "AssignGrid");
    lab.user.willAnswer(Button::Cancel);
    grid.setCurrentIndex(grid.model()->index(OlderBoards::smb3Row + 3, 2));
    EXPECT_TRUE(eventually([&] { return grid.currentIndex().row() == OlderBoards::smb3Row; }));
    EXPECT_EQ(lab.user.seen().last(), "Position setup not saved. Continue without saving?");
    EXPECT_EQ(rowText(*lab.window, "SetupGrid", 10), "0x16|0x09|2|Word|0xFFFE|Voltage|Float2UD1000");
    click(*lab.window, "SavePosBtn");
    enterCell(*lab.window, "AssignGrid", OlderBoards::smb3Row, 2, "Not assigned");
    EXPECT_TRUE(staysOver("Channel assignment not saved. Close without saving?"));
    click(*lab.window, "SaveBtn");
    click(*lab.window, "CloseBtn");
    EXPECT_FALSE(lab.engine->SetupSMBVisible());
}

TEST(SmbSetup, LeavesAPositionAloneWhoseTestStartedMeanwhile)
{
    OlderBoards lab;
    lab.assign(0);
    click(*lab.window, "StdSetupBtn");
    lab.positions[0].Stat = ChannelState::Selected;
    click(*lab.window, "SavePosBtn");
    click(*lab.window, "SaveModuleBtn");
    enterCell(*lab.window, "AssignGrid", lab.smb3Row, 2, "105");
    click(*lab.window, "SaveBtn");

    ASSERT_TRUE(eventually([&] { return lab.user.seen().size() == 2; }));
    EXPECT_TRUE(lab.user.seen()[0].contains("in use by channel 101"));
    EXPECT_EQ(lab.user.seen()[1], "All test channels assigned to this module must be available.");
    EXPECT_EQ(link::smbSetupOf(1, 0).num_of_fields, 0);
    EXPECT_EQ(std::tuple(+lab.positions[0].SMBbrd, +lab.positions[4].SMBbrd), std::tuple(2, 0));
}

TEST(SmbSetup, ThePingPeriodNeedsThePassword)
{
    OlderBoards lab;
    lab.assign(0);
    auto &period = child<QSpinBox>(*lab.window, "ClientPingTimeSE");
    EXPECT_FALSE(period.isEnabled());
    lab.user.willAnswer(Button::Ok, "quorvin58");
    lab.window->actions().first()->trigger();
    ASSERT_TRUE(eventually([&] { return period.isEnabled(); }));
    period.setValue(300);
    click(*lab.window, "SaveModuleBtn");
    EXPECT_EQ(contentOf(lab.sysPath + "\\SMBSetup.cfg").mid(103776 + 8 + 36, 2).toHex(), "2c01");
    EXPECT_TRUE(lab.board->with([](simulator::Device &inside) { return inside.lastRequest(19); })
                    .contains(QByteArray::fromHex("01002c01")));
}

TEST(SmbSetup, FilesCarryTheListsAndDamagedOnesChangeNothing)
{
    OlderBoards lab;
    QWidget &window = *lab.window;
    lab.import("[protocolsettings]\r\nDeviceAddr=0x20\r\n[ScanList_000]\r\nAddress=0x08\r\nBytes=2\r\n"
               "[ScanList_001]\r\nDev_Addr=\r\n[ScanList_003]\r\nAddress=0x09\r\n");
    const FileAnswers answers({"C:\\Trevik\\SMB\\Out.SMB"});
    click(window, "ExportBtn");
    const QByteArray exported = contentOf("C:\\Trevik\\SMB\\Out.SMB");
    for (const char *line :
         {"DeviceAddr=0x20", "AccessDelay=50", "Dev_Addr=0x20\r\nAddress=0x08", "[ScanList_001]"})
        EXPECT_TRUE(exported.contains(line)) << line;
    EXPECT_FALSE(exported.contains("0x09"));

    const auto rows = [](int count, const QByteArray &bytes) {
        QByteArray text;
        for (int row = 0; row < count; ++row)
            text +=
                QString::asprintf("[ScanList_%03d]\nDev_Addr=0x16\nBytes=", row).toLatin1() + bytes + '\n';
        return text;
    };
    const std::pair<QByteArray, const char *> damaged[] = {
        {rows(65, "1"), "at most 64 fields"},
        {rows(1, "256"), "at most 255 bytes"},
        {rows(1, "x"), "not a valid number"},
        {rows(3, "165"), "Too much data requested"},
        {"[ProtocolSettings]\nBusType=HDQ8\n" + rows(1, "2"), "Choose a bus type"},
        {"[ProtocolSettings]\nDeviceAddr=22\n" + rows(1, "2"), "Choose a device address"}};
    for (const auto &[content, refusal] : damaged) {
        lab.import(content);
        click(window, "SavePosBtn");
        EXPECT_TRUE(eventually([&] { return !lab.user.seen().filter(refusal).isEmpty(); })) << refusal;
        EXPECT_EQ(link::smbSetupOf(0, 0).num_of_fields, 0);
    }
}

TEST(Smb4Readings, FollowABatteryUntilItsServerDies)
{
    Smb4Tester lab;
    lab.switchOn();
    devices::smb4::PositionDraft draft = lab.draftWith({lab.voltage, 0x55});
    draft.fields[0][devices::smb::FieldColumn::Format] = "Float2UD1000";
    draft.headerFields = lab.draftWith({lab.stateOfCharge}).fields;
    must(devices::smb4::SavePos({0, 2}, draft));
    lab.engine->ShowSMB4Details(2);
    QWidget &window = *openWindow("ShowSMB4Form");
    const auto shows = [&](const char *grid, int row, const QString &text) {
        return eventually([&] { return rowText(window, grid, row).startsWith(text); });
    };
    EXPECT_TRUE(shows("SMBGrid", 0, "Field|0x16|0x09|14.800|OK"));
    EXPECT_TRUE(shows("SMBGrid", 1, "Field|0x16|0x55|65534|No data"));
    EXPECT_EQ(child<QLineEdit>(window, "LastHdrEdit").text(), "Not acquired");
    EXPECT_TRUE(eventually([&] {
        click(window, "GetHeaderBtn"); // not served before the scan is under way
        return rowText(window, "SMBhdrGrid", 0).startsWith("Field|0x16|0x0D|50|OK");
    }));
    lookAt(window);

    child<QTabWidget>(window, "PageControl").setCurrentIndex(1);
    EXPECT_TRUE(shows("BoardGrid", 2, "1|3|3|Reading"));
    lookAt(window, "ShowSMB4Form-Boards");
    const auto lists = [&] { return lab.servers[0]->with([](auto &server) { return server.heard(249); }); };
    const int before = lists();
    lab.user.willAnswer(Button::Ok);
    click(window, "RefreshAllBtn");
    EXPECT_TRUE(eventually([&] { return lists() >= before + 12; }));

    base::debugSettings().SpecialClientStat = true;
    must(lab.servers[0]->vanish());
    EXPECT_TRUE(shows("BoardGrid", 2, "1|3|3|No Server"));
    EXPECT_TRUE(child<QLineEdit>(window, "ClientStatEdit").text().startsWith("0xFE - "));
    child<QSpinBox>(window, "SBposSpinEdit").setValue(12);
    EXPECT_EQ(child<QLineEdit>(window, "ClientStatEdit").text(), "Not assigned");
    lab.engine->ShowSMB4Details(2);
    EXPECT_FALSE(openWindow("ShowSMB4Form"));
}

} // namespace
