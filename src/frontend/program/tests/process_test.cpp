#include "formats/datafile/readdatafile.h"
#include "memshare/memshare.h"
#include "platform/files/files.h"
#include "platform/processes/broadcast.h"
#include "testing/desktop.h"
#include "testing/frontend/laboratory.h"
#include "testing/frontend/testerprocess.h"

namespace {

using records::ChannelState;
using test::eventually, test::must, test::TesterProcess;
using testing::ElementsAre;

// The test plays the formation shell, and the program runs as it does in a laboratory.
struct Shell : testing::Test {
    Shell()
    {
        lab.startBoards(5);
        memshare::InitMemShare(&block, lab.layout.channels);
    }

    ~Shell() override { memshare::CloseMemShare(&block); }

    bool sees(int number, ChannelState wanted)
    {
        const auto isThere = [&] {
            quint8 state = 0;
            return memshare::GetStateInfo(&block, number, &state) == memshare::done
                   && ChannelState(state) == wanted;
        };
        return eventually(isThere, std::chrono::seconds(60));
    }

    // Twenty times a second is usual.
    bool isPolledOften()
    {
        const auto polls = [this] {
            return lab.boards[0]->with(
                [](const simulator::Board &board) { return board.heard(simulator::pollMark & 0xFF); });
        };
        const int before = polls();
        test::processEventsFor(std::chrono::seconds(1));
        return polls() - before > 10;
    }

    int driven()
    {
        return lab.boards[0]->with([](simulator::Board &board) {
            int count = 0;
            for (int cell = 0; cell < cells; ++cell)
                count += board.channel(cell).amperes() != 0;
            return count;
        });
    }

    bool drives(int count)
    {
        return eventually([&] { return driven() == count; }, std::chrono::seconds(60));
    }

    static void requestForFirstBoard(const QByteArray &name, const QByteArray &content)
    {
        for (int number = 1; number <= cells; ++number)
            test::putFile(request(name + ".000" + QByteArray::number(number)), content);
    }

    void raise(memshare::Flag flag)
    {
        quint32 flags = 0;
        memshare::GetFlagsInfo(&block, &flags);
        flags |= flag;
        memshare::SetFlagsInfo(&block, &flags);
    }

    static QString request(const char *name) { return sample::rootPath + "\\RemoteCtrl\\" + name; }

    static constexpr int cells = 8;
    test::Laboratory lab{{.channels = 32}};
    memshare::TMemShareData block{};
    std::vector<int> alarms;
    decltype(platform::BroadcastListener::listen({}, {})) listener = platform::BroadcastListener::listen(
        memshare::alarmMessage, [this](qint64, qint64 code) { alarms.push_back(int(code)); });
};

TEST_F(Shell, ATestFromTheRequestFolderOutlivesAKilledTester)
{
    test::putFile(request("RemStart.0032"), "QuickCheck.000\r\nSurvivor\r\n");
    std::optional<TesterProcess> tester(std::in_place);
    ASSERT_TRUE(sees(32, ChannelState::Active));
    ASSERT_TRUE(eventually([] { return platform::fileExists(request("RemRunning.0032")); }));

    tester.emplace();
    ASSERT_TRUE(sees(32, ChannelState::Completed));
    EXPECT_TRUE(eventually([] { return platform::fileExists(request("RemComplete.0032")); }));

    formats::TReadDataFile file(sample::sysPath + "\\Active\\Survivor.032");
    formats::TTimeData last;
    int count = 0;
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered; ++count)
        last = point;
    EXPECT_NEAR(last.TestTime, 30, 0.5);
    EXPECT_GE(count + 1, last.RecNum) << "only the point on its way may die with the program";
}

TEST_F(Shell, ASecondInstanceEndsAtOnceAndTheFirstOnRequest)
{
    TesterProcess first;
    ASSERT_TRUE(eventually([&] { return lab.countEvents(1, 41) == 1; }));
    EXPECT_TRUE(TesterProcess().ends());

    raise(memshare::ShutDownTester);
    ASSERT_TRUE(first.ends());
    EXPECT_EQ(first.exitCode(), 0);
    EXPECT_TRUE(platform::isMissing("C:\\Trevik\\StartDump.txt"));
    EXPECT_TRUE(eventually([&] { return alarms.size() >= 3; }));
    EXPECT_THAT(alarms, ElementsAre(2, 1, 3));
}

struct LostScreen : Shell, testing::WithParamInterface<const char *> {
};

INSTANTIATE_TEST_SUITE_P(, LostScreen,
                         testing::Values("KDE", "XFCE"), // whose theme, which CI installs, brings GTK in
                         [](const auto &desktop) { return desktop.param; });

// As at a log-out.
TEST_P(LostScreen, StopsAllCells)
{
    QProcess screen;
    screen.start("Xvfb", {"-displayfd", "1", "-nolisten", "unix"});
    ASSERT_TRUE(screen.waitForReadyRead());
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", ':' + screen.readAll().trimmed());
    environment.insert("QT_QPA_PLATFORM", "xcb");
    environment.insert("XDG_CURRENT_DESKTOP", GetParam());
    TesterProcess tester(environment);
    requestForFirstBoard("RemStart", "Capacity.000\r\nCell\r\n");
    ASSERT_TRUE(drives(cells));
    screen.kill();
    EXPECT_TRUE(tester.ends());
    EXPECT_EQ(driven(), 0);
    screen.waitForFinished();
}

// The screen is still there, as when a desktop's session manager crashes. Before that somebody logs out.
TEST_F(Shell, ALostSessionManagerStopsNoCell)
{
    test::Desktop desktop;
    TesterProcess tester(desktop.environment);
    test::putFile(request("RemStart.0001"), "Capacity.000\r\nCell\r\n");
    ASSERT_TRUE(sees(1, ChannelState::Active));
    EXPECT_EQ(desktop.heard(), "restart 3") << "never: a second tester would start at the next log-in";
    desktop.logOut();
    EXPECT_EQ(desktop.heard(), "wants to ask");
    EXPECT_TRUE(eventually([this] { return isPolledOften(); })) << "while another program asks";
    desktop.letAsk();
    EXPECT_EQ(desktop.heard(), "refused");
    desktop.manager.kill();
    desktop.manager.waitForFinished();
    test::putFile(request("RemStart.0002"), "Capacity.000\r\nCell\r\n");
    EXPECT_TRUE(sees(2, ChannelState::Active));
    EXPECT_TRUE(sees(1, ChannelState::Active));
    desktop.screen.kill();
    EXPECT_TRUE(tester.ends());
    desktop.screen.waitForFinished();
}

// Another program's question may stay open for hours, and comes while the engine lets events run.
TEST_F(Shell, ALogoutHoldsUpNoStop)
{
    test::Desktop desktop;
    TesterProcess tester(desktop.environment);
    requestForFirstBoard("RemStart", "Capacity.000\r\nCell\r\n");
    ASSERT_TRUE(drives(cells));
    EXPECT_EQ(desktop.heard(), "restart 3");
    requestForFirstBoard("RemReset", {});
    ASSERT_TRUE(eventually([this] { return driven() < cells; }));
    desktop.logOut();
    EXPECT_EQ(desktop.heard(), "wants to ask");
    EXPECT_TRUE(drives(0));
}

TEST(SampleInstallation, LeavesAnExistingOneAlone)
{
    const auto run = [] { return QProcess::execute(platform::programPath("SampleInstallation"), {}); };
    test::putFile("C:\\DuvEzav.cfg", "\"D:\\Cells\"\r\n\"Mine\"\r\n");
    ASSERT_EQ(run(), 0);
    EXPECT_TRUE(platform::isMissing(sample::rootPath));

    must(platform::removeFile("C:\\DuvEzav.cfg"));
    ASSERT_EQ(run(), 0);
    EXPECT_EQ(test::contentOf("C:\\DuvEzav.cfg"), "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
}

} // namespace
