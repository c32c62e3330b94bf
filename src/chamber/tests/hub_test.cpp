/*
 * Starts the real programs EVHub.exe and TvkEVcontroller.exe on settings files written by the
 * tests, and checks which controllers run and what they do. Orders reach the controllers through
 * the shared records and flags, as from a tester; the simulated chambers, the locks and the list
 * of running programs show the outcome. The files have to be written before a program is started.
 * The last test calls GenerateMaster directly and needs no program.
 */
#include "chamber/hub/generatemaster.h"
#include "chamber/share/chambershare.h"
#include "chamber/share/startinglock.h"
#include "chamber/tests/bench/bench.h"
#include "platform/files/files.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "simulator/chamber/mainline.h"
#include "simulator/chamber/modbuschamber.h"
#include "testing/leftovers.h"

#include <QTimer>

using namespace test;
using platform::InstanceLock;
using records::EVFlag::NewSetPoint;
using records::EVFlag::StopRequest;
using testing::UnorderedElementsAre;

namespace {

const QString systemFolder = "C:\\Trevik\\System\\Lab1";

// Writes the tester's files, starts the hub and gives access to the share. A test that needs
// something to run before the hub calls writeSettings() and starts the programs itself.
struct Hub : testing::Test {
    static void writeSettings(const QByteArray &settings)
    {
        putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        // The text is added behind the section's first key, so a test passes bare keys that belong
        // to [System_Settings].
        putFile(systemFolder + "\\System.ini", "[System_Settings]\nEnvironmental_Chamber=1000\n" + settings);
    }
    static void start(const QByteArray &settings)
    {
        writeSettings(settings);
        must(platform::startProgram("EVHub.exe"));
    }
    static platform::IniFile file(const QString &name)
    {
        return must(platform::IniFile::load(systemFolder + u'\\' + name));
    }

    // Opened before a test starts programs, so orders can already lie there when the first
    // controller looks.
    chamber::ChamberShare share = must(chamber::ChamberShare::open());
};

} // namespace

TEST_F(Hub, GivesEachTypeItsControllerAndARestartedTesterOnlyThoseThatAreGone)
{
    const int types[] = {51, 65, 55};
    const auto chamberAt = [&](int index) {
        // The index counts from 0 and the chambers from 1: index 1 is chamber 2 with type 65.
        return ChamberBench::onTcp<simulator::ModbusChamber>(index + 1, 502, types[index]);
    };
    const std::array chambers{chamberAt(0), chamberAt(1), chamberAt(2)};
    const auto has = [&](int number, double celsius) {
        return eventually([&] {
            return chambers[number - 1]->with(
                [&](auto &peer) { return peer.unit.climate.wanted().celsius == celsius; });
        });
    };
    const auto order = [&](int number, float celsius) {
        share.record(number).SetTempK = celsius + 273.15f;
        share.record(number).SetHum = -1;
        // The flag comes last, as it announces the order. Set earlier, it could make a controller
        // read a record that is only half written.
        share.flags(number) |= NewSetPoint;
    };
    for (int number = 1; number <= 3; ++number)
        order(number, float(30 + number));
    const QByteArray settings =
        "Multi_Chamber=51, 65,55\nMulti_IP=192.168.127.101,192.168.127.102,192.168.127.103\n";
    start(settings);
    EXPECT_TRUE(has(1, 31) && has(2, 32) && has(3, 33));
    const auto allRun =
        UnorderedElementsAre("EVHub", "TvkEVcontroller 1 TG", "TvkEVcontroller 2 TG", "TvkEVcontroller 3 TG");
    EXPECT_THAT(leftovers(), allRun);

    // Chamber 2 now has nobody to serve it. That the order for chamber 3 is carried out shows both
    // that the others still run and that there was time to answer the stop, which must still be
    // waiting.
    endLeftovers("TvkEVcontroller 2");
    share.flags(2) |= StopRequest;
    order(3, 60);
    EXPECT_TRUE(has(3, 60));
    EXPECT_TRUE(share.flags(2) & StopRequest);
    start(settings);
    EXPECT_TRUE(eventually([&] { return (share.flags(2) & StopRequest) == 0; }));
    EXPECT_FALSE(chambers[1]->with([](auto &peer) { return peer.unit.climate.isRunning(); }));
    // The match is exact in number, so a second controller for chamber 1 or 3 would make it fail.
    EXPECT_TRUE(eventually([&] { return testing::Value(leftovers(), allRun); }));
}

TEST(TvkEVcontroller, TakesAChangedSetUpWhenItsTesterIsStartedAgain)
{
    using records::EVFlag::ReadingValid, records::EVFlag::ReadRequest;
    const auto line = ChamberBench::onUdp<simulator::MainLine>(1, 6767, 27, std::vector{1, 2});
    const chamber::ChamberShare share = must(chamber::ChamberShare::open());
    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    // Starts the program again every three seconds until the chamber can be read. The timer fires
    // only while events are processed during the wait. The read request is renewed with each poll,
    // and ReadingValid is taken from the same flags.
    const auto becomesReadable = [&](int chamber) {
        QTimer restarts;
        restarts.callOnTimeout([] { must(platform::startProgram("TvkEVcontroller.exe")); });
        restarts.start(3000);
        return eventually([&] { return ((share.flags(chamber) |= ReadRequest) & ReadingValid) != 0; });
    };
    const auto setUp = [](const QByteArray &address, const QByteArray &chambers) {
        putFile(systemFolder + "\\System.ini",
                "[System_Settings]\nEnvironmental_Chamber=27\nEnvironmental_Chamber_Use_IP=1\n"
                "Environmental_Chamber_IP="
                    + address + '\n');
        putFile(systemFolder + "\\EVType27.ini", "[General_Settings]\nMaxChambers=" + chambers + '\n');
    };
    // Nothing is simulated at this first address, so chamber 1 can become readable only when the
    // second set-up has been taken.
    setUp("192.168.127.9", "1");
    must(platform::startProgram("TvkEVcontroller.exe"));
    // The files may change only after the controller is running. Otherwise it might start with the
    // second set-up and there would be no change to take.
    ASSERT_TRUE(eventually([] { return InstanceLock::isHeld(chamber::controllerLock()); }));
    setUp("192.168.127.101", "1");
    EXPECT_TRUE(becomesReadable(1));
    setUp("192.168.127.101", "2");
    EXPECT_TRUE(becomesReadable(2));
}

TEST_F(Hub, MakesTheListOfChambersFromTheTestersSettings)
{
    start("Multi_Chamber=5, 7,5\nMulti_Use_IP=1,0,1\nMulti_IP=10.0.0.9\nMulti_COM_No=0,4\n");
    // The lock of the third controller is the sign that the hub is through with its files, which
    // are read next.
    ASSERT_TRUE(eventually([] { return InstanceLock::isHeld(chamber::controllerLock(3)); }));
    const platform::IniFile master = file("ChamberMaster.ini");
    EXPECT_EQ(master.readInt(u"General_Settings", u"ChamberCount", 0), 3);
    const auto entry = [&](const QString &section) {
        QStringList values;
        for (const QString &key : master.keys(section))
            values << master.readString(section, key);
        return values.join(u' ');
    };
    EXPECT_EQ(entry("Chamber_001"), "5 1 0 10.0.0.9 6767 0 9600 0");
    EXPECT_EQ(entry("Chamber_002"), "7 0 0 0 0 4 0 0");
    // The lists of addresses and COM numbers are shorter than that of the types, and the chambers
    // they don't reach get 0.
    EXPECT_EQ(entry("Chamber_003"), "5 1 0 0 0 0 0 0");
    for (const char *name : {"EVType5.ini", "EVType7.ini", "EVType1000.ini"})
        EXPECT_EQ(file(name).readInt(u"General_Settings", u"MaxChambers", 0), 3) << name;
}

TEST_F(Hub, AControllerThatTellsWhyItCannotGoOnCountsAsStarted)
{
    must(platform::makeFolders(systemFolder + "\\RUdode5.ini")); // which it can't read
    start("Multi_Chamber=51,55\n");
    // The controller has to hold its lock even though it can't read its settings, because the lock
    // is what shows that it was started.
    EXPECT_TRUE(eventually([] { return InstanceLock::isHeld(chamber::controllerLock(1)); }));
}

TEST_F(Hub, StartsItsControllersBesideOneThatWasStartedWithoutANumber)
{
    writeSettings("Multi_Chamber=51,55\n");
    must(platform::startProgram("TvkEVcontroller.exe")); // as before the tester had several types
    const auto isHeld = [] { return InstanceLock::isHeld(chamber::controllerLock()); };
    // The result is left unchecked. The wait only gives the controller without a number a head
    // start of up to two seconds.
    eventually(isHeld, std::chrono::seconds(2));
    must(platform::startProgram("EVHub.exe"));
    EXPECT_TRUE(eventually([] { return InstanceLock::isHeld(chamber::controllerLock(1)); }));
}

TEST_F(Hub, TakesOverWhenAnOlderControllerIsClosedAsItsFirstMessageAsks)
{
    // The test itself plays the older controller by holding its lock. The starting lock then shows
    // that a new program has come as far as its message.
    auto older = must(InstanceLock::tryAcquire(chamber::controllerLock()));
    start("Multi_Chamber=51,55\n");
    ASSERT_TRUE(eventually([] { return InstanceLock::isHeld(chamber::startingLock); }));
    older.reset();
    must(platform::startProgram("EVHub.exe")); // while the message is still open
    // The test has let go of this lock, so it can be held again only by a program that took over.
    EXPECT_TRUE(eventually([] { return InstanceLock::isHeld(chamber::controllerLock()); }));
}

TEST(GenerateMaster, RefusesListsThatMakeNoSenseAndWritesNothing)
{
    const auto settings = formats::chamberKeys(formats::Tester::TG, systemFolder);
    // A word for a type, an empty last entry, the type 0, no list at all, and a word for a port.
    for (const char *lists : {"Multi_Chamber=51,F4T", "Multi_Chamber=51,", "Multi_Chamber=0", "",
                              "Multi_Chamber=51\nMulti_Port=high"}) {
        putFile(settings.path, QByteArray("[System_Settings]\n") + lists);
        const auto refusal = chamber::GenerateMaster(settings, systemFolder);
        // Has to end the test if a list is accepted, as there would be no error() to read below.
        ASSERT_FALSE(refusal) << lists;
        EXPECT_THAT(refusal.error().toStdString(), testing::HasSubstr("No chamber is controlled until"))
            << lists;
    }
    // Looked at after the last list, so a file left behind by any of the five would show.
    EXPECT_EQ(platform::findFiles(systemFolder, "*"), QStringList("System.ini"));
}
