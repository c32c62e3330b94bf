/*
 * Opens a data file of about 1 GB in the viewer and times what a user does with it, from the first
 * rows to a filter. Loading is compared with a bare pass over the same file, the other steps with
 * fixed limits. The steps build on each other: the record appended for the refresh is the one that
 * the change search and the find must reach. Throughout the timed steps a heartbeat notes how long
 * the window handled no events.
 */
#include "benchmarks/datafile/largefile.h"
#include "platform/files/files.h"
#include "testing/windows/windows.h"
#include "viewer/windows/main/mainwindow.h"

#include <QElapsedTimer>
#include <QEventLoop>

using namespace test;

namespace {

double residentBytes()
{
    constexpr double pageSize = 4096;
    // The second number in statm is the resident set, counted in pages.
    return contentOf("/proc/self/statm").split(' ').value(1).toDouble() * pageSize;
}

// Holds the window, the heartbeat and the figures, which are collected during the test and
// reported in TearDown.
class LargeFile : public testing::Test
{
protected:
    LargeFile()
    {
        window.show();
        // The timer is due every millisecond, and restart() returns the time since the last beat.
        // Work that blocks the event loop delays the beat and so shows up as silence.
        m_heartbeat.callOnTimeout(
            [this] { longestSilence = std::max(longestSilence, double(m_sinceBeat.restart())); });
    }

    // The seconds from the command until the window has nothing more to load and `done` holds.
    double secondsOf(const std::function<void()> &command, std::function<bool()> done = {})
    {
        // The clock starts anew with each command, or the time between two measurements would
        // count as silence.
        m_sinceBeat.start();
        m_heartbeat.start(1);
        return bench::secondsOf(
            [&] {
                command();
                // `done` replaces the wait for loading, so loading may still go on when this
                // returns. The heartbeat also wakes the waiting call, so the condition is looked
                // at again even when nothing else happens.
                while (done ? !done() : window.isLoading())
                    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
                QCoreApplication::processEvents(); // paints
            },
            1);
    }

    void append(const QByteArray &bytes) { must(platform::appendToFile(legacy::dataFilePath, bytes)); }

    // Reported at the end: after a missed goal no dialog would be answered.
    void note(const char *name, double measured, double goal, const char *unit)
    {
        m_figures.emplace_back(name, measured, goal, unit);
    }
    void TearDown() override
    {
        for (const auto &figure : m_figures)
            std::apply(bench::report, figure);
    }

    Operator user;
    viewer::TDataScope2Form window;
    // Refers to a widget inside `window` and so must be declared after it.
    QTableView &grid = child<QTableView>(window, "VDataStringGrid");
    double longestSilence = 0; // ms

private:
    std::vector<std::tuple<const char *, double, double, const char *>> m_figures;
    QTimer m_heartbeat;
    QElapsedTimer m_sinceBeat;
};

} // namespace

TEST_F(LargeFile, FeelsLikeASmallOne)
{
    const QByteArray cycle = legacy::oneCycle();
    // This is already the final count: 101 records are missing from the file until the append
    // below adds 100 from the cycle and one of its own.
    const qint64 records = 4000 * legacy::writeLargeFile(cycle, legacy::gigabyte) + 101;
    const double barePass = bench::secondsOf(legacy::readEachPoint, 3), memory = residentBytes();
    std::printf("A bare pass takes %.2f s.\n", barePass);
    const auto rows = [&] { return grid.model()->rowCount(); };

    // Ends at the first rows. The empty command further down then waits for the rest, and the two
    // times add up to the full loading time.
    const double first =
        secondsOf([&] { window.OpenFile(legacy::dataFilePath); }, [&] { return rows() > 0; });
    note("viewer, 1 GB: first rows", first, 0.3, "s");
    note("viewer, 1 GB: all rows", (first + secondsOf([] {})) / barePass, 3, "times a bare pass");
    note("viewer, 1 GB: memory", (residentBytes() - memory) / double(records), 100, "bytes a row");

    // A record takes 264 bytes. The last one stands out by its number 5000 and its cycle 2, which
    // gives both searches a target in the last row.
    append(cycle.first(100 * 264) + legacy::bytesOf({.number = 5000, .cycle = 2}));
    note("viewer, 1 GB: refresh for 100 records", 1000 * secondsOf([&] { click(window, "Refresh1"); }), 100,
         "ms");
    ASSERT_EQ(rows(), records);

    note("viewer, 1 GB: change search to the last row", secondsOf([&] { click(window, "CyclePNext"); }), 1,
         "s");
    ASSERT_EQ(grid.currentIndex().row(), records - 1);

    // The change search ended in the last row, where the find must end too. If the selection
    // stayed there, the check below could hold without any search.
    press(window, Qt::Key_Home);
    // The answer must be in place before the click that opens the dialog.
    onceOpen("FindRecForm", [](QWidget &form) {
        type(form, "ValueEdit", "5000");
        click(form, "OKBtn");
    });
    note("viewer, 1 GB: find in the last row", secondsOf([&] { click(window, "mnuFind"); }), 1, "s");
    ASSERT_EQ(grid.currentIndex().row(), records - 1);

    const FileAnswers answers({"C:\\all.txt"});
    onceOpen("PrintRangeForm", [](QWidget &form) { click(form, "OkBtn"); });
    note("viewer, 1 GB: Save As", secondsOf([&] { click(window, "SaveAs1"); }), 15, "s");
    ASSERT_EQ(user.seen(), QStringList("File saved."));

    onceOpen("FilterForm", [](QWidget &form) {
        child<QComboBox>(form, "FilterFieldCombo1").setCurrentText("Voltage/V");
        child<QComboBox>(form, "FilterOpCombo1").setCurrentText(">=");
        type(form, "FilterValueEdit1", "3.1");
        click(form, "OKBtn");
    });
    note("viewer, 1 GB: filter", secondsOf([&] { click(window, "mnuFilter"); }), 1, "s");
    // The filter should keep three quarters of the rows, give or take one percent of all records.
    ASSERT_NEAR(rows(), records * 0.75, records * 0.01);
    // Comes last because it covers every timed step before it.
    note("viewer, 1 GB: longest silence of the window", longestSilence, 250, "ms");
}
