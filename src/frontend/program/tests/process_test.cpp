#include "formats/datafile/readdatafile.h"
#include "memshare/memshare.h"
#include "platform/files/files.h"
#include "platform/processes/broadcast.h"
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

    void raise(memshare::Flag flag)
    {
        quint32 flags = 0;
        memshare::GetFlagsInfo(&block, &flags);
        flags |= flag;
        memshare::SetFlagsInfo(&block, &flags);
    }

    static QString request(const char *name) { return sample::rootPath + "\\RemoteCtrl\\" + name; }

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
    constexpr int cells = 8;
    for (int number = 1; number <= cells; ++number) {
        const QByteArray file = "RemStart.000" + QByteArray::number(number);
        test::putFile(request(file), "Capacity.000\r\nCell\r\n");
    }
    const auto driven = [this] {
        return lab.boards[0]->with([](simulator::Board &board) {
            int count = 0;
            for (int cell = 0; cell < cells; ++cell)
                count += board.channel(cell).amperes() != 0;
            return count;
        });
    };
    ASSERT_TRUE(eventually([&] { return driven() == cells; }, std::chrono::seconds(60)));
    screen.kill();
    EXPECT_TRUE(tester.ends());
    EXPECT_EQ(driven(), 0);
    screen.waitForFinished();
}

// Prints where it listens and how the program wants to be restarted. An "L" is a log-out; with "?" the
// program may ask, if it wants to, and then it prints whether that refuses.
constexpr char sessionManager[] = R"(
import os
from ctypes import *
from select import select
sm, ice, text = CDLL('libSM.so.6'), CDLL('libICE.so.6'), create_string_buffer(256)
ice.IceGetListenConnectionString.restype, ice.IceAcceptConnection.restype = c_char_p, c_void_p
class Value(Structure):
    _fields_ = [('length', c_int), ('bytes', c_char_p)]
class Property(Structure):
    _fields_ = [('name', c_char_p), ('type', c_char_p), ('count', c_int), ('values', POINTER(Value))]
handler = CFUNCTYPE(c_int, c_void_p, c_void_p, c_void_p)
trust = CFUNCTYPE(c_int, c_char_p)(lambda host: 1)
answer = handler(lambda *_: 1)
interact = handler(lambda *_: print('wants to ask', flush=True) or 1)
done = handler(lambda client, _, refuses: print('refused' if refuses else 'agreed', flush=True) or 1)
@handler
def register(client, _, former):
    global session
    if former:
        return 0
    session = c_void_p(client)
    sm.SmsRegisterClientReply(session, b'1')
    sm.SmsSaveYourself(session, 1, 0, 0, 0)
    return 1
@CFUNCTYPE(None, c_void_p, c_void_p, c_int, POINTER(POINTER(Property)))
def note(client, _, count, properties):
    global restart
    for each in properties[:count]:
        if each.contents.name == b'RestartStyleHint':
            restart = each.contents.values[0].bytes[0]
# Only now may a log-out begin: it would be taken for a part of this.
saved = handler(lambda *_: print('restart', restart, flush=True) or 1)
@CFUNCTYPE(c_int, c_void_p, c_void_p, POINTER(c_ulong), POINTER(c_void_p), c_void_p)
def admit(client, _, mask, callbacks, reason):
    mask[0], own = 0x3ff, {0: register, 1: interact, 2: done, 5: saved, 7: note}
    for number in range(10):
        callbacks[2 * number] = cast(own.get(number, answer), c_void_p).value
    return 1
sm.SmsInitialize(b'Desktop', b'1', admit, None, trust, 256, text)
count, listeners, status = c_int(), POINTER(c_void_p)(), c_int()
ice.IceListenForConnections(byref(count), byref(listeners), 256, text)
listener = c_void_p(listeners[count.value - 1]) # not one on the network
ice.IceSetHostBasedAuthProc(listener, trust)
print(ice.IceGetListenConnectionString(listener).decode(), flush=True)
client = c_void_p(ice.IceAcceptConnection(listener, byref(status)))
while True:
    if 0 not in select([0, ice.IceConnectionNumber(client)], [], [])[0]:
        ice.IceProcessMessages(client, None, None)
    elif os.read(0, 1) == b'L':
        sm.SmsSaveYourself(session, 2, 1, 2, 0)
    else:
        sm.SmsInteract(session)
)";

// The screen is still there, as when a desktop's session manager crashes. Before that somebody logs out.
TEST_F(Shell, ALostSessionManagerStopsNoCell)
{
    QProcess screen, manager;
    screen.start("Xvfb", {"-displayfd", "1", "-nolisten", "unix"});
    ASSERT_TRUE(screen.waitForReadyRead());
    manager.start("python3", {"-c", sessionManager});
    ASSERT_TRUE(manager.waitForReadyRead());
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", ':' + screen.readAll().trimmed());
    environment.insert("QT_QPA_PLATFORM", "xcb");
    environment.insert("SESSION_MANAGER", manager.readAll().trimmed());
    TesterProcess tester(environment);
    test::putFile(request("RemStart.0001"), "Capacity.000\r\nCell\r\n");
    ASSERT_TRUE(sees(1, ChannelState::Active));
    const auto says = [&](const char *expected) {
        return eventually([&] { return manager.canReadLine() && manager.readLine().trimmed() == expected; });
    };
    EXPECT_TRUE(says("restart 3")) << "never: a second tester would start at the next log-in";
    manager.write("L");
    EXPECT_TRUE(says("wants to ask"));
    EXPECT_TRUE(eventually([this] { return isPolledOften(); })) << "while another program asks";
    manager.write("?");
    EXPECT_TRUE(says("refused"));
    manager.kill();
    manager.waitForFinished();
    test::putFile(request("RemStart.0002"), "Capacity.000\r\nCell\r\n");
    EXPECT_TRUE(sees(2, ChannelState::Active));
    EXPECT_TRUE(sees(1, ChannelState::Active));
    screen.kill();
    EXPECT_TRUE(tester.ends());
    screen.waitForFinished();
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
