/*
 * Runs test procedures on the tester bench while the client shows their growing data file in a
 * statistics window, and checks that a window which followed the test has the same rows as one
 * opened afresh. The tester is switched on first, then the client is started; openNew() adds a
 * window, refresh() brings the windows up to date and rowsOf() gives a grid as text to compare.
 */
#include "datamgmt/program/windowkinds.h"
#include "datamgmt/statistics/frame/statisticswindow.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using enum records::ChannelState;

namespace {

Step timed(Step step, const char *next)
{
    // The step ends after one minute, so a discharge at 2 A yields 2 / 60 = 0.0333 Ah, the
    // capacity expected below.
    return step.end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:0:10");
}

QStringList rowsOf(const StatisticsWindow &window)
{
    QStringList rows;
    for (int row = 0; row < window.statistics().grid->rowCount(); ++row)
        rows << rowText(*window.statistics().grid, row).replace(u'\t', u'|');
    return rows;
}

class LiveStatistics : public testing::Test
{
protected:
    LiveStatistics() { putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n"); }

    StatisticsWindow &openNew(const char *type)
    {
        FileAnswers answers({Tester::dataFile(0)});
        // The handler has to be in place before the click on New1 opens the dialog.
        onceOpen("ChartTypeDlg", [type](QWidget &dialog) {
            click(dialog, type);
            click(dialog, "OKBtn");
        });
        click(*client, "New1");
        return *client->findChildren<StatisticsWindow *>().last();
    }
    void settle()
    {
        // A failed ASSERT leaves only settle() itself, so its caller goes on after a timeout.
        ASSERT_TRUE(eventually([&] {
            return std::ranges::none_of(client->findChildren<ChildWindow *>(), &ChildWindow::isLoading);
        }));
    }
    void refresh()
    {
        settle(); // or a new window would be passed over
        client->refreshAll(true);
        settle();
    }

    // Stays empty until a test emplaces it, so that the tester can be running before the client
    // starts.
    std::optional<TMainForm> client;
};

TEST_F(LiveStatistics, FollowATestToTheArchive)
{
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 100);
    tester.switchOn();
    tester.start({Step("  Do 1  "), Step("AdvCycle"), timed(charge("3"), "004"), timed(discharge("2"), "005"),
                  Step(" Loop 1 ").end("Loop Cnt", " = ", "4", "006"), endStep()},
                 {0});
    ASSERT_TRUE(tester.reaches(0, Active));
    client.emplace(windowKinds());
    client->start({});
    StatisticsWindow &followed = openNew("ChartTypeRG4");
    // The followed window has read the file piece by piece, the fresh one in one go. The fresh one
    // is closed again, as the next call opens another.
    const auto expectFresh = [&] {
        refresh();
        StatisticsWindow &fresh = openNew("ChartTypeRG4");
        refresh();
        EXPECT_EQ(rowsOf(followed), rowsOf(fresh));
        fresh.parentWidget()->close();
    };
    Operator user;
    // Both answers are queued before the click on AutoRefresh1, which asks the questions.
    user.willAnswer(platform::Button::Yes);
    user.willAnswer(platform::Button::Ok, "5");
    click(followed, "AutoRefresh1");
    // There is no refresh() in this wait: the second cycle has to arrive by the automatic one.
    ASSERT_TRUE(eventually([&] { return rowsOf(followed).first().contains("Cycle 2"); }));
    expectFresh();
    ASSERT_TRUE(tester.reaches(0, Completed));
    expectFresh();
    const QStringList rows = rowsOf(followed);
    EXPECT_THAT(rows.mid(0, 3), ElementsAre("|Cycle 1|Cycle 2|Cycle 3|Cycle 4", testing::_,
                                            "   DisCap|0.0333|0.0333|0.0333|0.0333"));

    tester.engine->ResetChan(0);
    // The file may not have moved yet after the reset, so the refresh is repeated until the window
    // names the archived one.
    ASSERT_TRUE(eventually([&] {
        refresh();
        return followed.fileNames().first().contains("\\Archive\\");
    }));
    EXPECT_EQ(rowsOf(followed), rows);
}

TEST_F(LiveStatistics, CountEachSecondUnderLoadOnceUpToTheEndVoltage)
{
    Tester tester;
    tester.addBoard(Bench::Transport::Udp, 100);
    tester.switchOn();
    tester.start({timed(rest(), "002"),
                  discharge("2").end("Voltage ", "<= ", "3.4", "003").report("StepTime", "0:0:10"),
                  timed(rest(), "004"), endStep()},
                 {0});
    client.emplace(windowKinds());
    client->start({});
    ASSERT_TRUE(eventually([&] { return tester.stateOf(0) == Active && tester.status[0].Step == 1; }));
    // Each window has its own options, so both need this one before their rows can be compared.
    const auto showEndVoltage = [&](StatisticsWindow &window) {
        onceOpen("StatsOptionsForm", [](QWidget &dialog) {
            type(dialog, "HiVEEdit", "3.4");
            click(dialog, "OKBtn");
        });
        click(window, "Options2");
    };
    StatisticsWindow &followed = openNew("ChartTypeRG3");
    showEndVoltage(followed);
    // The stop puts a break into the data, and the followed window reads the parts before and
    // after it in separate refreshes.
    tester.engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(0, Suspended));
    refresh();
    tester.engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(tester.reaches(0, Completed));
    refresh();
    StatisticsWindow &fresh = openNew("ChartTypeRG3");
    showEndVoltage(fresh);
    refresh();
    EXPECT_EQ(rowsOf(followed), rowsOf(fresh));

    const auto points = Tester::pointsOf(0);
    // The first point ended by voltage is the reference for time and capacity; its step time is
    // divided by 60 to compare with the grid.
    const auto end = std::ranges::find(points, ByVoltage, &formats::TTimeData::EndCode);
    ASSERT_NE(end, points.end());
    EXPECT_EQ(followed.statistics().grid->text(0, 3), "3.400 V");
    EXPECT_NEAR(followed.statistics().grid->value(2, 3), end->StepTime / 60, 1e-3);
    EXPECT_NEAR(followed.statistics().grid->value(5, 3), end->Capacity, 1e-6);
}

} // namespace
