#include "frontend/status/tests/desk.h"

#include "frontend/status/intermediate/intermediateview.h"
#include "frontend/status/intermediate/printout.h"
#include "frontend/status/intermediate/rows.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"
#include "printing/printer/printer.h"
#include "records/channel.h"

#include <QProcess>

namespace {

using namespace frontend;
using namespace test;
using enum records::ChannelState;

TEST(IntermediateRow, ShowsWhatTheModeAllowsInTheChosenUnits)
{
    Laboratory lab;
    lab.bind();
    const ChannelModel channels;
    state().chParms[0].chg.Imax = 2;
    state().chParms[0].dis.Imax = 4;
    state().chParms[0].minV = 0;
    state().chParms[0].maxV = 5;
    // An hour at full scale, in ticks of 10 ms.
    state().status[0] = {
        .cycle = 0x1000002, .Step = 6, .current = 65535, .voltage = 65535, .amp_ticks = 65535LL * 360'000};
    const auto row = [&](ChannelState now, quint8 mode) {
        state().positions[0].Stat = now;
        state().status[0].RF1 = mode;
        QStringList texts;
        for (const widgets::Cell &cell : intermediateRow(channels, 0))
            texts << cell.text.trimmed();
        return texts.mid(IntermediateColumn::Cycle, 7).join(u'|');
    };
    EXPECT_EQ(row(Active, 1), "2|7|Charge|Active|2.0000|5.000|2.0000");
    EXPECT_EQ(row(Active, 20), "2|7|Discharge|Active|Pulse|5.000|4.0000");
    EXPECT_EQ(row(Active, 5), "2|7|Pause|Active|4.0000|5.000|");
    EXPECT_EQ(row(Active, 27), "2|7||Active||5.000|");
    EXPECT_EQ(row(Available, 0), "|||Available|0.00E+00|5.000|");
    EXPECT_EQ(row(EDA, 26), "2|7|FRA|FRA Prbl|0.00E+00|5.000|");
    state().positions[0].Mass = 8;
    EXPECT_EQ(row(Active, 1), "2|7|Charge|Active|2.0000|5.000|0.25000 /g") << "on paper nothing else tells";
    state().positions[0].Mass = 1; // as in a start without one
    settings().AmpFlag = settings().VoltFlag = settings().WattFlag = 0;
    EXPECT_EQ(row(Active, 1), "2|7|Charge|Active|2000.0|5000|2000.0");
    EXPECT_EQ(intermediateCaptions()[IntermediateColumn::Capacity], "Capacity [mAh]");
    row(Problem, 1);
    EXPECT_EQ(intermediateRow(channels, 0)[IntermediateColumn::State].ground, QColor(Qt::green));
}

TEST(IntermediateView, SaysThatChargeAndEnergyMayBePerGram)
{
    Laboratory lab;
    lab.bind();
    ChannelModel channels;
    const IntermediateView view(channels);
    for (const int column : {IntermediateColumn::Capacity, IntermediateColumn::Energy}) {
        const QVariant hint = view.model()->headerData(column, Qt::Horizontal, Qt::ToolTipRole);
        EXPECT_TRUE(hint.toString().contains("gram")) << column;
    }
}

// If the first click scrolled, the second would fall on the next row.
TEST(IntermediateView, ADoubleClickOnARowThatIsCutOpensItsChannel)
{
    Laboratory lab({.channels = 64});
    lab.bind();
    Desk desk;
    desk.window.selectTab(MainStatus::Intermediate);
    auto &view = child<QTableView>(desk.window, "IntermediateGrid");
    const int rowHeight = view.rowHeight(0);
    desk.window.resize(desk.window.width(),
                       desk.window.height() + rowHeight / 2 - view.viewport()->height() % rowHeight);
    QApplication::processEvents();
    const QPoint spot(50, view.viewport()->height() - 3);
    const int channel = view.rowAt(spot.y());
    QTest::mouseDClick(desk.window.windowHandle(), Qt::LeftButton, {},
                       view.viewport()->mapTo(&desk.window, spot));
    EXPECT_EQ(desk.window.tab(), MainStatus::Detailed);
    EXPECT_EQ(state().CurrentChannel, channel);
}

TEST(IntermediatePrintout, HasEveryChannelUnderItsHeader)
{
    Laboratory lab({.channels = 128});
    lab.bind();
    const StandIn noBoards(dll::MainPollTester, [](int) {});
    platform::setField(state().positions[127].DataFileName, u"The last cell of a long row.128");
    printing::TPrinter &printer = printing::Printer();
    must(printer.SetPrinterIndex(int(printer.Printers().indexOf(printing::pdfPrinterName))));
    const QString path = systemFile(u"Channels.pdf");
    printer.setOutputFile(path);
    must(printIntermediateTable(ChannelModel()));

    QProcess reader;
    reader.start("pdftotext", {"-layout", platform::nativePath(path), "-"});
    ASSERT_TRUE(reader.waitForFinished());
    const QString text = reader.readAllStandardOutput();
    EXPECT_EQ(text.count("Available"), 128);
    EXPECT_TRUE(text.contains("long row.128"));
    EXPECT_GT(text.count(u'\f'), 1);
    EXPECT_EQ(text.count("System ID; " + paths().SystemID), text.count(u'\f'));
    EXPECT_EQ(text.count("Voltage [V]"), text.count(u'\f'));
}

TEST(DetailedView, FollowsARunningTest)
{
    Laboratory lab({.channels = 8});
    lab.switchOn();
    Desk desk;
    desk.window.resize(1280, 740);
    platform::setField(state().positions[6].datestart, u"1/2/2027");
    desk.showDetails(7);
    EXPECT_EQ(child<QLineEdit>(desk.window, "StartTimeEdit").text(), platform::dateText({2027, 1, 2}));
    desk.showDetails(8);
    QTableView &steps = child<QTableView>(desk.window, "ProcGrid");
    EXPECT_EQ(steps.model()->rowCount(), 0);

    lab.startTest({7}, "ShortCycles", "Lot 17");
    ASSERT_TRUE(lab.reaches(7, Active));
    ASSERT_TRUE(lab.runUntil([&] { return child<QAction>(desk.window, "mnuForceStep").isEnabled(); }));
    click(desk.window, "mnuForceStep");
    const auto isMarked = [&](int row) {
        return steps.model()->index(row, 1).data(Qt::BackgroundRole) == QColor(Qt::green);
    };
    ASSERT_TRUE(lab.runUntil([&] { return state().status[7].Step > 0 && isMarked(state().status[7].Step); }));
    EXPECT_FALSE(isMarked(0));
    EXPECT_EQ(child<QLineEdit>(desk.window, "TestNameEdit").text(), "Lot 17.008");
    EXPECT_EQ(child<QTableView>(desk.window, "AuxGrid").model()->index(0, 1).data(), "8");
    lookAt(desk.window, "DetailedRunning");

    const QModelIndexList buttons = steps.model()->match(steps.model()->index(0, 11), Qt::DisplayRole, "Yes");
    ASSERT_FALSE(buttons.isEmpty());
    steps.scrollTo(buttons[0]);
    QTest::mouseClick(steps.viewport(), Qt::LeftButton, {}, steps.visualRect(buttons[0]).center());
    ASSERT_TRUE(eventually([&] { return lab.user->seen().size() == 1; }));
    EXPECT_TRUE(lab.user->seen()[0].startsWith("End conditions\r\n\r\n"));
    EXPECT_EQ(lab.user->seen()[0].count(" : GOTO "), 2);
}

} // namespace
