/*
 * Drives the detail, cell and marking windows against a simulated tester and checks what they show
 * and what reaches the tester or the shell's state. The work on a window is handed to onceOpen
 * before the call that opens it, and it ends with the click that closes the window. What passes
 * through the tester arrives later, so the tests wait for it with eventually() and don't read it
 * at once.
 */
#include "formation/core/tests/laboratory.h"
#include "formation/windows/detail/chanmarkform.h"
#include "formation/windows/detail/detailform.h"
#include "formation/windows/openings.h"
#include "testing/windows/windows.h"

namespace formation {
namespace {

using testing::ElementsAre;

// Tray 1 gets channels in four different states, while nothing is published for channels 9 to 16.
// The constructor returns once the shell has seen channel 8, the last one published, so a test
// begins with a filled tray.
class TrayWindows : public testing::Test
{
protected:
    TrayWindows()
    {
        tester.publishAll(1, 4, ChannelState::Active, 3.71);
        tester.publish(5, ChannelState::Suspended);
        tester.publish(6, ChannelState::Blocked);
        tester.publishAll(7, 8, ChannelState::Completed, 4.1, 2);
        shell = test::must(Shell::open({lab.settings, lab.layout}));
        EXPECT_TRUE(test::eventually([&] { return cell(8).state == ChannelState::Completed; }));
    }

    const Cell &cell(int channel) const { return shell->state().cells[size_t(channel)]; }

    FormationLaboratory lab;
    Tester tester;
    std::unique_ptr<Shell> shell;
};

QString textOf(const QWidget &window, const char *name)
{
    return test::child<QLineEdit>(window, name).text();
}

// Joins the first two lines of each tile, as in "5:Suspended". A tile without lines gives an empty
// string, which keeps the positions in step with the cells; any other tile must have at least two
// lines.
QStringList tilesOf(const QWidget &window, const char *name)
{
    QStringList tiles;
    const auto &grid = test::child<CellGrid>(window, name);
    for (int index = 0; index < std::ssize(grid.tray().cells); ++index) {
        const widgets::Tile &tile = grid.tile(index);
        tiles << (tile.lines.empty() ? QString() : tile.lines[0].text + tile.lines[1].text);
    }
    return tiles;
}

TEST_F(TrayWindows, ShowEachCellAndCommandIt)
{
    test::onceOpen("DetailForm", [&](QWidget &window) {
        EXPECT_EQ(textOf(window, "TrayNoEdit"), "Tray 1; Ch. 1-8");
        EXPECT_THAT(tilesOf(window, "DetailGrid"),
                    ElementsAre("1:Active ", "2:Active ", "3:Active ", "4:Active ", "5:Suspended",
                                "6:Blocked", "7:Completed", "8:Completed"));
        test::lookAt(window);
        auto &grid = test::child<CellGrid>(window, "DetailGrid");
        // The cell is given by its channel number in the tray, not by an index from 0: the stop
        // request below is for channel 3.
        grid.setCurrentCell(3);
        test::click(window, "SuspendChannelBtn");
        EXPECT_TRUE(
            test::eventually([&] { return tester.take(memshare::RemoteRequest::Stop) == std::vector{3}; }));

        test::click(window, "CellDetailBtn");
        QWidget *cellWindow = test::openWindow("CellDetailForm");
        ASSERT_TRUE(cellWindow);
        EXPECT_EQ(textOf(*cellWindow, "VoltageEdit"), "3.7100");
        // The cell window moves the grid's current cell along with it, here from 3 to 4.
        test::click(*cellWindow, "NextBtn");
        EXPECT_EQ(grid.currentCell()->Channel, 4);

        test::click(window, "NextBtn");
        EXPECT_EQ(textOf(window, "TrayNoEdit"), "Tray 2; Ch. 9-16");
        test::click(window, "AbsRB");
        EXPECT_EQ(tilesOf(window, "DetailGrid").first(), "9:Available");
        // After the last tray the button goes round to the first.
        test::click(window, "NextBtn");
        EXPECT_EQ(textOf(window, "TrayNoEdit"), "Tray 1; Ch. 1-8");
        test::click(window, "MainBtn");
    });
    openings().detail(*shell, nullptr, {1, 1});
}

// Of a hall's second tester, in a tray that is numbered from its other end.
TEST_F(TrayWindows, CallACellByOneNumber)
{
    lab.settings.tester.ChannelNumberOffset = 256;
    // The shell works with its own settings, so the changed offset has to be stored there before
    // the window opens.
    test::must(shell->system().SetIni(lab.settings));
    const QString layout = formats::trayLayoutPath(lab.settings.SystemPath, "Eight");
    // The scramble lists the printed numbers by position: the third is 6, so channel 3 is printed
    // as 6. With the offset its absolute number is 3 + 256 = 259, and the title has all three.
    test::putFile(layout, test::contentOf(layout) + "\r\nScramble\r\n8,7,6,5,\r\n4,3,2,1,\r\n");
    test::onceOpen("DetailForm", [&](QWidget &window) {
        EXPECT_EQ(textOf(window, "TrayNoEdit"), "Tray 1; Ch. 257-264");
        test::child<CellGrid>(window, "DetailGrid").setCurrentCell(3);
        test::click(window, "CellDetailBtn");
        EXPECT_EQ(test::openWindow("CellDetailForm")->windowTitle(), "Ch. 3/259, printed 6");
        // Relative numbers begin at 1 in the marking window, absolute ones at 1 + 256 = 257.
        test::click(window, "RelRB");
        test::onceOpen("ChanMarkForm", [](QWidget &marking) {
            EXPECT_EQ(tilesOf(marking, "MarkUpGrid").first(), "1:");
            test::click(marking, "AbsRB");
            EXPECT_EQ(tilesOf(marking, "MarkUpGrid").first(), "257:");
            test::click(marking, "OKBtn");
        });
        test::click(window, "MarkBtn");
        test::click(window, "MainBtn");
    });
    openings().detail(*shell, nullptr, {1, 1});
}

TEST_F(TrayWindows, MarkCells)
{
    const auto markSome = [&](QWidget &window) {
        auto &grid = test::child<CellGrid>(window, "MarkUpGrid");
        // Rows 0 to 1 and columns 0 to 1, with four cells to a row, are channels 1, 2, 5 and 6.
        grid.setRangeSelected({0, 0, 1, 1}, true);
        test::click(window, "MarkBadBtn");
        // Without this the four cells would still be selected when the next button marks channel 8
        // as empty.
        grid.clearSelection();
        grid.setCurrentCell(8);
        test::click(window, "MarkEmptyBtn");
        test::lookAt(window);
        test::click(window, "OKBtn");
    };
    test::onceOpen("ChanMarkForm", markSome);
    openings().markChannels(*shell, nullptr, {1, 1}, Openings::Marks::EmptyToo);
    ASSERT_TRUE(test::eventually([&] { return cell(8).MarkEmpty; }));
    std::vector<int> bad;
    // Goes on into the second tray, to show that marks stay within the tray that was opened.
    for (int channel = 1; channel <= 16; ++channel) {
        if (cell(channel).MarkBad)
            bad.push_back(channel);
    }
    EXPECT_THAT(bad, ElementsAre(1, 2, 5, 6));

    // Confirming with bad marks only, without touching a cell, removes the empty mark of channel 8
    // but keeps the bad ones.
    test::onceOpen("ChanMarkForm", [](QWidget &window) {
        EXPECT_FALSE(test::child(window, "MarkEmptyBtn").isVisible());
        test::click(window, "OKBtn");
    });
    openings().markChannels(*shell, nullptr, {1, 1}, Openings::Marks::BadOnly);
    EXPECT_TRUE(test::eventually([&] { return !cell(8).MarkEmpty && cell(1).MarkBad; }));
}

TEST_F(TrayWindows, NeedATrayLayout)
{
    test::must(platform::removeFile(formats::trayLayoutPath(lab.settings.SystemPath, "Eight")));
    test::Operator person;
    openings().detail(*shell, nullptr, {1, 1});
    openings().markChannels(*shell, nullptr, {1, 1}, Openings::Marks::BadOnly);
    // One message for each of the two windows; neither opening may fail silently.
    ASSERT_EQ(person.seen().size(), 2);
    EXPECT_TRUE(person.seen().first().contains("Cannot find tray layout file"));
}

} // namespace
} // namespace formation
