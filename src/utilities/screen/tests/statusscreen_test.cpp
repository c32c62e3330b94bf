/*
 * Runs the screen against a tester that the fixture plays: it writes the configuration files,
 * opens the shared memory for 96 channels and holds the lock by which a running tester is known.
 * The tests compare the texts of the labels, send input to see the window close, and start the
 * built program with the requests that a screen saver gets.
 */
#include "formats/rootconfig.h"
#include "platform/processes/instancelock.h"
#include "testing/windows/windows.h"
#include "utilities/screen/statusscreen.h"

#include <QLabel>
#include <QProcess>
#include <QTest>

namespace screen {
namespace {

class Screen : public testing::Test
{
protected:
    Screen()
    {
        test::putFile(formats::rootConfigPath, "C:\\Lab\r\nF1\r\n");
        test::putFile("C:\\Lab\\System\\F1\\System.ini", "[Hardware_Configuration]\r\nMax_Channels=96\r\n");
        memshare::InitMemShare(&tester, 96);
    }
    ~Screen() override { memshare::CloseMemShare(&tester); }

    void publish(int first, int last, quint8 state)
    {
        for (int channel = first; channel <= last; ++channel)
            memshare::SetStateInfo(&tester, channel, &state);
    }

    memshare::TMemShareData tester{};
    // Held as long as the tester counts as running. Its reset() plays the tester's end, while the
    // shared memory keeps the states.
    std::optional<platform::InstanceLock> running =
        test::must(platform::InstanceLock::tryAcquire("TvkTest32"));
};

QStringList countsOf(const QWidget &window)
{
    QStringList counts;
    for (const char *line : {"Tot", "Act", "Susp", "Compl", "Prob", "ShutDown", "Waiting", "Other", "Avail"})
        counts << test::child<QLabel>(window, QString("%1ChanLabel").arg(line)).text();
    return counts;
}

// Channels 16 and 17 are in states that have no line and make up the 2 others. Channels 21 to 96
// are never published and show as the 76 available.
TEST_F(Screen, CountsWhatTheTesterPublishes)
{
    publish(1, 10, 2);
    publish(11, 15, 3);
    publish(16, 16, 7);
    publish(17, 17, 25);
    publish(18, 20, 10);
    StatusScreen window;
    window.resize(1024, 700);
    test::lookAt(window);
    EXPECT_EQ(countsOf(window).join(u' '), "96 10 5 0 3 0 0 2 76");
    running.reset();
    // The states are still in shared memory, but without the lock none is read: all 96 are unknown
    // and count as other.
    EXPECT_EQ(countsOf(StatusScreen()).join(u' '), "96 0 0 0 0 0 0 96 0");
}

TEST_F(Screen, EndsWhenSomebodyIsThere)
{
    StatusScreen window;
    const auto endsBy = [&](const std::function<void()> &act) {
        window.showFullScreen();
        act();
        return !window.isVisible();
    };
    const QPoint start = window.mapFromGlobal(QCursor::pos());
    const auto move = [&](QPoint by) {
        const QPoint to = start + by;
        QMouseEvent event(QEvent::MouseMove, to, window.mapToGlobal(to), Qt::NoButton, {}, {});
        // Handled before sendEvent() returns, so endsBy() can ask for the result right away.
        QApplication::sendEvent(&window, &event);
    };
    EXPECT_FALSE(endsBy([&] { move({90, 0}); }));
    EXPECT_TRUE(endsBy([&] { move({1, 1}); }));
    EXPECT_TRUE(endsBy([&] { QTest::keyClick(&window, Qt::Key_Shift); }));
    EXPECT_TRUE(endsBy([&] { QTest::mouseClick(&window, Qt::RightButton); }));
}

TEST(ScreenSaver, HasNoPreviewAndNoConfiguration)
{
    const QString program = QCoreApplication::applicationDirPath() + "/TvkScreen";
    // "/C" checks that case does not matter for the configuration request.
    for (const char *request : {"/p", "/c:1234", "/C"})
        EXPECT_EQ(QProcess::execute(program, {request}), 0) << request;
    QProcess running;
    running.start(program, {"/s"});
    EXPECT_FALSE(running.waitForFinished(1000));
    running.kill();
    running.waitForFinished();
}

} // namespace
} // namespace screen
