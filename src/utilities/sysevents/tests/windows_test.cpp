#include "testing/windows/windows.h"
#include "utilities/sysevents/tests/logfile.h"
#include "utilities/sysevents/windows/readsyseventsform.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDateEdit>
#include <QGuiApplication>
#include <QLineEdit>
#include <QTableView>
#include <QTest>

using namespace sysevents;
using namespace test;
using platform::Button;

namespace {

struct EventViewer : testing::Test {
    EventViewer()
    {
        for (int minute = 0; minute < 40; ++minute)
            records.push_back(eventOf(minute % 2, 69 + minute % 3, 100 * minute, minute % 5));
        putLog(records, 39);
        window.start(eventLogPath);
    }

    int row() const { return child<QTableView>(window, "StringGrid").currentIndex().row(); }

    std::vector<records::TSysEventStruct> records;
    Operator user;
    TReadSysEventsForm window;
};

TEST_F(EventViewer, FollowsTheLogAndSearchesIt)
{
    lookAt(window);
    EXPECT_EQ(row(), 39);
    onceOpen("TFindDialog", [&](QWidget &dialog) {
        type(dialog, "ChanEdit", "2");
        lookAt(dialog);
        click(dialog, "FindPrevBtn");
        EXPECT_EQ(row(), 36);
        type(dialog, "ChanEdit", "1;2");
        click(dialog, "FindPrevBtn");
        EXPECT_TRUE(eventually([&] { return user.seen().filter("is not clear").size() == 1; }));
        click(dialog, "CloseBtn");
    });
    click(window, "FindBtn");
    window.activateWindow();
    ASSERT_TRUE(eventually([&] { return window.isActiveWindow(); }));
    press(window, Qt::Key_F3, Qt::ShiftModifier);
    EXPECT_EQ(row(), 31);

    records.push_back(eventOf(1, 5, 5000));
    putLog(records, 40);
    press(window, Qt::Key_F5);
    EXPECT_EQ(child<QTableView>(window, "StringGrid").model()->rowCount(), 42);
    EXPECT_EQ(row(), 31);
}

TEST_F(EventViewer, ShowsTheTimeWholeInALargeFont)
{
    const QFont usual = QApplication::font();
    const auto restore = qScopeGuard([&] { QApplication::setFont(usual); });
    QApplication::setFont(QFont(usual.family(), 14));
    TReadSysEventsForm large;
    large.start(eventLogPath);
    auto &table = child<QTableView>(large, "StringGrid");
    const int width = table.columnWidth(Time);
    table.resizeColumnToContents(Time);
    EXPECT_GE(width, table.columnWidth(Time));
}

TEST_F(EventViewer, CopiesTheTable)
{
    click(window, "CopyBtn");
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains("\t-\t5\tAnn\t1\t"));

    const FileAnswers answers({"C:\\events.csv", "C:\\events.csv", "C:\\events.csv", "C:\\events.csv"});
    click(window, "CopyEventsToCSV");
    const QByteArray once = contentOf("C:\\events.csv");
    EXPECT_EQ(once.count("Date and time"), 1);
    user.willAnswer(Button::No);
    click(window, "CopyEventsToCSV");
    EXPECT_EQ(contentOf("C:\\events.csv"), once + once);
    user.willAnswer(Button::Cancel);
    click(window, "CopyEventsToCSV");
    EXPECT_EQ(contentOf("C:\\events.csv"), once + once);
    user.willAnswer(Button::Yes);
    click(window, "CopyEventsToCSV");
    EXPECT_EQ(contentOf("C:\\events.csv"), once);
}

TEST_F(EventViewer, DrawsItsStatisticsAndTellsWhatABarStandsFor)
{
    for (const auto &[button, name] : {std::pair("StatChanBtn", "TStatsChanForm"),
                                       {"StatTypeBtn", "TStatsTypeForm"},
                                       {"StatTimeBtn", "TStatsTimeForm"},
                                       {"StatsExeSuspBtn", "TStatsExeSuspForm"}}) {
        click(window, button);
        QWidget &statistics = *openWindow(name);
        if (auto *type = statistics.findChild<QComboBox *>("TypeCombo"))
            type->setCurrentIndex(0);
        click(statistics, "AnalyzeBtn");
        lookAt(statistics);
    }
    QWidget &channels = *openWindow("TStatsChanForm");
    type(channels, "ChannelEdit", "1;2");
    click(channels, "AnalyzeBtn");
    EXPECT_TRUE(eventually([&] { return user.seen().filter("is not clear").size() == 1; }));
    QWidget &chart = child(channels, "Chart");
    const QPoint inBar3 = chart.rect().center() + QPoint(60, 0);
    QTest::mouseClick(chart.childAt(inBar3), Qt::LeftButton, {}, inBar3);
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Channel 3 has 8 events."); }));
}

struct SuspensionStatistics : EventViewer { // 7 events, each 10 hours after the one before
    SuspensionStatistics()
    {
        click(window, "StatsExeSuspBtn");
        statistics = openWindow("TStatsExeSuspForm");
    }

    QString counted() const { return child<QLineEdit>(*statistics, "LabeledEdit1").text(); }

    QWidget *statistics;
};

TEST_F(SuspensionStatistics, CountTheEndDatesOwnEvents)
{
    auto &end = child<QDateEdit>(*statistics, "EndDateTimePicker");
    click(*statistics, "AnalyzeBtn");
    EXPECT_EQ(counted(), "7");
    EXPECT_EQ(end.date(), QDate(2026, 3, 5)) << "of the last event";
    child<QDateEdit>(*statistics, "StartDateTimePicker").setDate({2026, 3, 3});
    end.setDate({2026, 3, 3});
    click(*statistics, "AnalyzeBtn");
    EXPECT_EQ(counted(), "2");
}

TEST_F(SuspensionStatistics, FollowTheEnterKey)
{
    child(*statistics, "EndDateTimePicker").setFocus();
    press(*statistics, Qt::Key_Return);
    EXPECT_EQ(counted(), "7");
}

TEST_F(SuspensionStatistics, TakeADateAsItIsTyped)
{
    auto &end = child<QDateEdit>(*statistics, "EndDateTimePicker");
    auto &text = *end.findChild<QLineEdit *>();
    const std::function<void()> ways[] = {
        [&] { end.setFocus(Qt::TabFocusReason); },
        [&] { press(*statistics, Qt::Key_A, Qt::ControlModifier); },
        [&] {
            QTest::mouseClick(&text, Qt::LeftButton, {}, {5, text.height() / 2});
        },
    };
    for (const auto &go : ways) {
        end.setDate({2026, 2, 6});
        go();
        QTest::keyClicks(&end, end.locale().toString(QDate(2026, 12, 31), end.displayFormat()));
        EXPECT_EQ(end.date(), QDate(2026, 12, 31)) << end.text().toStdString();
    }
}

} // namespace
