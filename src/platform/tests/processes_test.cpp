#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/library.h"
#include "platform/processes/programs.h"
#include "platform/processes/protectedcall.h"
#include "platform/processes/sharedmemory.h"
#include "platform/time/clock.h"
#include "testing/support.h"

#include <QFile>

#include <csignal>

using namespace platform;
using test::eventually;
using test::must;
using testing::HasSubstr;

namespace {

class Peer
{
public:
    explicit Peer(int increments = 0)
        : m_id(must(startProgram("C:\\Trevik\\Platform_Peer.EXE", {QString::number(increments)})))
    {}
    ~Peer()
    {
        ::kill(pid_t(m_id), SIGKILL);
        EXPECT_TRUE(eventually([] { return !InstanceLock::isHeld("Peer"); }));
    }

    bool waitUntilReady()
    {
        return eventually([this] { return m_ready; });
    }

private:
    bool m_ready = false;
    BroadcastListener m_listener =
        must(BroadcastListener::listen("ready", [this](qint64, qint64) { m_ready = true; }));
    qint64 m_id;
};

TEST(InstanceLock, HasOneHolderAndSurvivesNoCrash)
{
    {
        Peer peer;
        ASSERT_TRUE(peer.waitUntilReady());
        EXPECT_TRUE(InstanceLock::isHeld("PEER"));
        EXPECT_FALSE(must(InstanceLock::tryAcquire("Peer")));
    }
    auto lock = must(InstanceLock::tryAcquire("Peer"));
    ASSERT_TRUE(lock);
    EXPECT_FALSE(must(InstanceLock::tryAcquire("Peer")));
    EXPECT_TRUE(InstanceLock::isHeld("Peer")) << "neither the look nor the failed attempt may free it";
    lock.reset();
    EXPECT_FALSE(InstanceLock::isHeld("Peer"));
}

TEST(InstanceLock, OfAFileHoldsHoweverItIsReached)
{
    const QString path = test::putFile("C:\\Trevik\\System\\Tester.lock", "");
    ASSERT_TRUE(QFile::link(nativePath("C:\\Trevik\\System"), nativePath("C:\\Trevik\\Other")));
    const auto lock = must(InstanceLock::tryAcquireFile(path));
    ASSERT_TRUE(lock);
    EXPECT_FALSE(must(InstanceLock::tryAcquireFile("C:\\Trevik\\Other\\Tester.lock")));
}

TEST(InstanceLock, IsNotInheritedByAStartedProgram)
{
    auto lock = must(InstanceLock::tryAcquire("Tester"));
    Peer peer;
    ASSERT_TRUE(peer.waitUntilReady());
    lock.reset();
    EXPECT_FALSE(InstanceLock::isHeld("Tester"));
}

TEST(SharedMemory, CountsAcrossProcessesAndStartsAfreshAfterTheLastUser)
{
    {
        const SharedMemory memory = must(SharedMemory::open("counter", 64));
        memory.bytes()[63] = 'x';
        Peer peer(1'000'000);
        const auto count = memory.wordAt<qint32>(0);
        ASSERT_TRUE(eventually([&] { return count != 0; }));
        for (int i = 0; i < 1'000'000; ++i)
            ++count;
        ASSERT_TRUE(peer.waitUntilReady());
        EXPECT_EQ(count.load(), 2'000'000);
        EXPECT_EQ(memory.bytes()[63], 'x');
        EXPECT_FALSE(must(SharedMemory::open("counter", 4)).isNew());
    }
    ASSERT_TRUE(eventually([] { return must(SharedMemory::open("counter", 4)).isNew(); }));
    EXPECT_EQ(must(SharedMemory::open("counter", 4)).wordAt<qint32>(0).load(), 0);
}

TEST(Broadcast, CarriesABurstInOrderAndClearsUpAfterAKilledListener)
{
    setHomeFolder(homeFolder() + u'/' + QString(150, u'x'));
    qint64 pongs = 0;
    const auto listener = must(BroadcastListener::listen("pong", [&](qint64 w, qint64 l) {
        EXPECT_EQ(w, pongs++);
        EXPECT_EQ(l, -(1LL << 40));
    }));
    {
        Peer peer;
        ASSERT_TRUE(peer.waitUntilReady());
        for (int i = 0; i < 500; ++i)
            broadcast("ping", i, -(1LL << 40));
        EXPECT_TRUE(eventually([&] { return pongs == 500; }));
    }
    EXPECT_TRUE(eventually([] {
        broadcast("ping", 0, 0);
        return findFiles(homeFolder() + "/run/broadcast/ping", "*").isEmpty();
    }));
}

TEST(Broadcast, AListenerThatDoesNotReadHoldsNobodyUp)
{
    const auto deaf = must(BroadcastListener::listen("event", [](qint64, qint64) {}));
    for (int i = 0; i < 10'000; ++i)
        broadcast("event", i, 0);
    qint64 heard = 0;
    const auto fresh = must(BroadcastListener::listen("event", [&](qint64 w, qint64) { heard = w; }));
    broadcast("event", 7, 0);
    EXPECT_TRUE(eventually([&] { return heard == 7; }));
}

// The linker's names for the beginning and the end of this program's code.
extern "C" const std::byte __executable_start, etext;

TEST(ProtectedCall, IsLeftInItsOwnCodeAndNeverAmidAService)
{
    const CallLimits limits{{&__executable_start, &etext}, std::chrono::seconds(2)};
    const auto workFor = [](qint64 milliseconds) {
        for (const quint64 end = tick64() + milliseconds; tick64() < end;) {
        }
    };
    const auto callSlowService = [&] {
        {
            const LibraryService service;
            workFor(2500);
        }
        workFor(100);
    };
    const auto askForever = [&] {
        for (;;) {
            const LibraryService service;
            workFor(1);
        }
    };
    EXPECT_EQ(callProtected(callSlowService, limits), CallEnd::Returned);
    EXPECT_EQ(callProtected(askForever, limits), CallEnd::Left);
    EXPECT_EQ(callProtected([&] { workFor(60'000); }, limits), CallEnd::Left);
    EXPECT_EQ(callProtected([] { std::abort(); }, limits), CallEnd::Left);
}

TEST(Programs, AreFoundByTheSystemsNamesOrNamedInTheFailure)
{
    EXPECT_TRUE(must(Library::open("Platform.dll")).find<void()>("_ZN8platform3nowEv"));
    EXPECT_THAT(Library::open("Nothing.dll").error().toStdString(), HasSubstr("\"Nothing.dll\""));
    EXPECT_THAT(startProgram("Nothing").error().toStdString(), HasSubstr("\"Nothing\""));
    EXPECT_FALSE(startProgram(test::putFile("C:\\notes.txt", "no program")));
}

} // namespace
