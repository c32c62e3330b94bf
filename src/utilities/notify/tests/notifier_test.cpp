#include "utilities/notify/core/notifier.h"

#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"
#include "utilities/notify/core/report.h"
#include "utilities/notify/tests/broker.h"
#include "utilities/notify/tests/mailserver.h"
#include "utilities/notify/windows/notifymainform.h"
#include "utilities/sysevents/tests/logfile.h"

namespace notify {
namespace {

using test::must, test::putFile;
using namespace std::chrono_literals;

const QString systemIni = "C:\\Trevik\\System\\Lab1\\System.ini";

Settings loadedFrom(const QByteArray &section, QStringList remarks = {})
{
    must(formats::writeRootConfig({"C:\\Trevik", "Lab1"}));
    putFile(systemIni, "[Other]\r\nKey=1\r\n" + section);
    Settings settings = must(LoadSettings(remarks));
    EXPECT_EQ(remarks, QStringList());
    return settings;
}

class Notified : public testing::Test
{
protected:
    Settings settings = [] {
        Settings local = loadedFrom({});
        local.SMTPHost = "127.0.0.1";
        local.FromAddress = "tester@lab.example";
        local.EmailAdresses = {"refused@lab.example", "night@lab.example"};
        return local;
    }();
    MailServer mails{25};
    QStringList shown;
    std::unique_ptr<Notifier> notifier;

    void start()
    {
        notifier = std::make_unique<Notifier>(settings, [this](const QStringList &lines) { shown = lines; });
    }
    void event(int slot, const records::TSysEventStruct &record)
    {
        notifier->takeEvent(record.SysEventType * records::sysEventSlots + slot, record.SysEventID);
    }
};

TEST_F(Notified, EverybodyLearnsOfTheChosenEventsOnceItIsQuiet)
{
    SimulatedBroker broker;
    settings.RabbitMQ = {true, "127.0.0.1", "guest", "secret", "/", "alarms"};
    start();
    const std::vector log{test::eventOf(1, 448, 0, 4), test::eventOf(1, 27, 1), test::eventOf(0, 75, 2)};
    test::putLog(log, 0); // the ring has wrapped: slot 1 holds the oldest record
    const QString details =
        putFile("C:\\Trevik\\System\\Lab1\\TempSysEventFiles\\000000.dat", "RF1\t7\r\nStep\t3\r\n");
    for (int slot = 0; slot < 3; ++slot)
        event(slot, log[slot]);

    notifier->tick(Notifier::Clock::now() + 9s);
    EXPECT_GT(notifier->quietShare(Notifier::Clock::now() + 9s), 0.85);
    notifier->tick(Notifier::Clock::now() + 10s);
    EXPECT_EQ(notifier->quietShare(), 0);
    const QByteArrayList texts = broker.texts();
    ASSERT_EQ(texts.size(), 2) << "event 1:27 isn't chosen";
    EXPECT_TRUE(texts[0].contains("\r\n   \"Channel\" : <5>\r\n   \"RF1\" : <7>\r\n"))
        << texts[0].toStdString();
    EXPECT_TRUE(texts[0].endsWith("\r\n   \"TimeStamp\" : <2026-03-02T08:00:00>\r\n}"));
    EXPECT_TRUE(texts[1].contains("\"Channel\" : <65536>"));
    EXPECT_FALSE(platform::fileExists(details));

    const QString mail = mails.next();
    EXPECT_TRUE(mail.startsWith("to: night@lab.example\n")) << mail.toStdString();
    EXPECT_TRUE(
        mail.contains("subject: Alarm from TREVIK tester Lab1\nReport from Trevik test system Lab1\n"));
    EXPECT_TRUE(mail.contains(" the following events were reported:\n\n"));
    EXPECT_TRUE(mail.contains("Code [1:448], channel 5\n") && mail.contains("Code [0:75]\n")
                && mail.endsWith("RabbitMQ updated\n"));
    EXPECT_TRUE(test::eventually([&] { return shown.contains("Email sent to night@lab.example"); }));
    EXPECT_EQ(shown.filter("No email sent to refused@lab.example: ").size(), 1);
}

TEST_F(Notified, ASafetyStopNamesItsReason)
{
    start();
    std::vector log{test::eventOf(1, 138, 0, 3), test::eventOf(1, 138, 0, 4), test::eventOf(1, 448, 0, 4)};
    log[0].Info.Params[0] = 1;
    log[1].Info.Params[0] = 256;
    test::putLog(log, 2);
    event(2, log[2]);
    notifier->tick(Notifier::Clock::now() + 10s);
    const QString mail = mails.next();
    EXPECT_TRUE(mail.contains("Over temperature") && !mail.contains("VHi")) << mail.toStdString();
}

TEST_F(Notified, StepNotesOfOneMomentReachTheirOwnAddresses)
{
    settings.EmailAdresses.clear();
    start();
    const std::vector log{test::eventOf(5, 1, 0, 1), test::eventOf(0, 66, 0), test::eventOf(5, 1, 0, 2)};
    test::putLog(log, 2);
    const QByteArray key = platform::formatFixed(log[0].TimeStamp, 7).toLatin1();
    putFile("C:\\Trevik\\System\\Lab1\\WinEvent.txt",
            key + "\tCell is hot\r\ntell ann@lab.example, please\r\n" + key + "\tbob@lab.example\r\n");
    event(0, log[0]);
    event(2, log[2]);
    notifier.reset(); // what waits when the program ends is reported too
    EXPECT_TRUE(mails.next().startsWith("to: ann@lab.example\n"));
    EXPECT_TRUE(mails.next().startsWith("to: bob@lab.example\n"));
}

TEST_F(Notified, NoEventIsDroppedWhileManyCome)
{
    start();
    const std::vector log(120, test::eventOf(0, 66, 0));
    test::putLog(log, 119);
    for (int slot = 0; slot < 120; ++slot)
        event(slot, log[slot]);
    notifier->tick();
    EXPECT_EQ(mails.next().count("Code [0:66]"), 120);
}

TEST_F(Notified, TheAlarmsFromBeforeItsStartAreInTheLog)
{
    std::vector log{test::eventOf(0, 66, 0), test::eventOf(0, 64, 0), test::eventOf(0, 75, 0)};
    for (const auto &[slot, minutes] : {std::pair(0, 0), std::pair(1, 4), std::pair(2, 1)})
        log[slot].TimeStamp = platform::now() - minutes / 1440.0;
    test::putLog(log, 0); // the ring has wrapped
    start();
    notifier->takeRecentEvents();
    event(0, log[0]); // its broadcast was still on the way
    notifier->tick(Notifier::Clock::now() + 10s);
    const QString mail = mails.next();
    EXPECT_EQ(mail.count("Code ["), 2) << mail.toStdString();
    EXPECT_TRUE(mail.contains("Code [0:66]") && mail.contains("Code [0:75]"));
}

TEST_F(Notified, EverybodyLearnsWhyTestsStandWhateverIsChosen)
{
    settings.Events.clear();
    start();
    const std::vector log{test::eventOf(0, 66, 0), test::eventOf(0, records::SmokeDetected, 0)};
    test::putLog(log, 1);
    for (int slot = 0; slot < 2; ++slot)
        event(slot, log[slot]);
    notifier->tick(Notifier::Clock::now() + 10s);
    const QString mail = mails.next();
    EXPECT_TRUE(mail.contains("Smoke Alarm. All tests suspended!") && !mail.contains("Code [0:66]"))
        << mail.toStdString();
}

TEST_F(Notified, EverybodyLearnsOfSmokeWhileTheLogCannotBeWritten)
{
    start();
    test::putLog({test::eventOf(0, 66, 0)}, 0);
    notifier->takeUnloggedEvent(records::typeAndPlace(test::eventOf(0, 1, 0)), records::SmokeDetected);
    notifier->tick(Notifier::Clock::now() + 10s);
    const QString mail = mails.next();
    EXPECT_TRUE(mail.contains("Smoke Alarm. All tests suspended!") && !mail.contains("Code [0:66]")
                && mail.contains("can't write its event log"))
        << mail.toStdString();
}

TEST_F(Notified, AClosedTesterIsToldFromOneThatHasCrashed)
{
    start();
    for (const bool isClosed : {true, false}) {
        notifier->takeWatchdog();
        if (isClosed)
            event(0, test::eventOf(1, 29, 0));
        for (int second = 0; second < 21; ++second)
            notifier->tick();
        const QString mail = mails.next();
        EXPECT_TRUE(mail.contains(isClosed ? ": TvkTest32 was shut down.\n"
                                           : ": TvkTest32 has stopped responding.\n"))
            << mail.toStdString();
    }
}

// After a power failure the tester is up before the network.
TEST_F(Notified, WhoeverWasNotReachedIsToldLater)
{
    settings.SMTPPort = 2526;
    start();
    const std::vector log{test::eventOf(0, 66, 0), test::eventOf(0, 75, 1)};
    test::putLog(log, 1);
    event(0, log[0]);
    auto now = Notifier::Clock::now() + 10s;
    notifier->tick(now);
    EXPECT_TRUE(
        test::eventually([&] { return !shown.filter("No email sent to night@lab.example").isEmpty(); }));

    settings.SMTPPort = 25;
    notifier->setSettings(settings);
    QString mail;
    const auto arrives = [&] {
        notifier->tick(now += 1min);
        mail = mails.next(100ms);
        return !mail.isEmpty();
    };
    EXPECT_TRUE(test::eventually(arrives));
    EXPECT_TRUE(mail.startsWith("to: night@lab.example\n") && mail.contains("Code [0:66]"))
        << mail.toStdString();
    event(1, log[1]);
    EXPECT_TRUE(test::eventually(arrives));
    EXPECT_TRUE(mail.contains("Code [0:75]")) << mail.toStdString();
}

TEST_F(Notified, ABrokerThatWasAwayIsToldLater)
{
    settings.RabbitMQ = {true, "127.0.0.1", "guest", "secret", "/", "alarms"};
    start();
    const std::vector log{test::eventOf(0, 66, 0)};
    test::putLog(log, 0);
    event(0, log[0]);
    auto now = Notifier::Clock::now() + 10s;
    notifier->tick(now);
    EXPECT_TRUE(mails.next().contains("Code [0:66]"));
    SimulatedBroker broker;
    EXPECT_TRUE(test::eventually([&] {
        notifier->takeWatchdog(); // or the silent tester would be the next alarm
        notifier->tick(now += 1min);
        return notifier->broker().waiting().isEmpty();
    }));
}

TEST_F(Notified, ANotifierClosesWhoseBrokerHangsUp)
{
    SimulatedBroker broker;
    broker.hangsUp = true;
    settings.RabbitMQ = {true, "127.0.0.1", "guest", "wrong", "/", "alarms"};
    start();
    const std::vector log{test::eventOf(0, 66, 0)};
    test::putLog(log, 0);
    event(0, log[0]);
    notifier.reset();
    EXPECT_TRUE(mails.next().contains("Code [0:66]"));
    EXPECT_TRUE(shown.contains("Email sent to night@lab.example"));
}

// A mail server that takes connections and says nothing.
class WithASilentMailServer : public Notified
{
protected:
    WithASilentMailServer()
    {
        settings.SMTPPort = 2525;
        EXPECT_TRUE(silent && silent->listen({0x7F000001, 2525}, 5));
    }

    void hangInARepetition()
    {
        settings.SMTPPort = 2526;
        start();
        test::putLog(log, 1);
        event(0, log[0]);
        notifier->tick(now = Notifier::Clock::now() + 10s);
        EXPECT_TRUE(test::eventually([&] { return !shown.filter("No email sent to night").isEmpty(); }));
        settings.SMTPPort = 2525;
        notifier->setSettings(settings);
        EXPECT_TRUE(test::eventually([&] {
            notifier->tick(now += 1min);
            return silent->canRead(50ms);
        }));
    }

    platform::SocketResult<platform::Socket> silent = platform::Socket::open(platform::Socket::Kind::Tcp);
    const std::vector<records::TSysEventStruct> log{test::eventOf(0, 66, 0), test::eventOf(0, 75, 1)};
    Notifier::Clock::time_point now;
};

TEST_F(WithASilentMailServer, TheBrokerStillHasEachAlarmAndTheNextMailHasThemAll)
{
    SimulatedBroker broker;
    settings.RabbitMQ = {true, "127.0.0.1", "guest", "secret", "/", "alarms"};
    start();
    const std::vector alike(3, test::eventOf(0, 66, 0));
    test::putLog(alike, 2);
    for (int slot = 0; slot < 3; ++slot) {
        event(slot, alike[slot]);
        EXPECT_TRUE(test::eventually([&] {
            notifier->tick(Notifier::Clock::now() + 10s);
            return notifier->quietShare() == 0;
        }));
        EXPECT_EQ(broker.texts().size(), 1);
        EXPECT_TRUE(silent->canRead(60s)); // the first mail is under way, with the first alarm alone
    }
    EXPECT_TRUE(test::eventually([&] { return shown.filter("Code [0:66]").size() == 1; }));
    silent->shutDown();
    EXPECT_TRUE(test::eventually([&] { return shown.filter("Code [0:66]").size() == 2; }));
}

TEST_F(WithASilentMailServer, ANotifierThatClosesWaitsForNoRepetition)
{
    hangInARepetition();
    notifier.reset();
}

TEST_F(WithASilentMailServer, TheNextAlarmWaitsForNoRepetition)
{
    hangInARepetition();
    settings.SMTPPort = 25;
    notifier->setSettings(settings);
    event(1, log[1]);
    notifier->tick(now += 10s);
    EXPECT_TRUE(mails.next().contains("Code [0:75]"));
}

TEST_F(WithASilentMailServer, ANotifierThatClosesMakesRoomForTheNext)
{
    constexpr char lockName[] = "TREVIK_NOTIFIER_MUTEX";
    auto lock = test::must(platform::InstanceLock::tryAcquire(lockName));
    auto window = std::make_unique<TNotifyMainForm>(settings, QStringList());
    std::vector log(1, test::eventOf(0, 66, 0));
    log[0].TimeStamp = platform::now();
    test::putLog(log, 0);
    must(window->listen(std::move(lock)));
    bool isFree = false;
    std::jthread next([&] {
        for (int attempt = 0; attempt < 1000 && !isFree; ++attempt) {
            std::this_thread::sleep_for(10ms);
            isFree = !platform::InstanceLock::isHeld(lockName);
        }
        silent->shutDown();
    });
    window.reset(); // waits for its last report
    next.join();
    EXPECT_TRUE(isFree);
}

TEST(NotifierSettings, KeepTheirSecretsFromReadersOfTheFile)
{
    Settings settings =
        loadedFrom("[TvkNotify]\r\nUSE_TvkNotify=1\r\nSMTPPassword=plain one\r\nPasscode=other\r\n"
                   "address7= ann@lab.example \r\nEVENT3=1_27\r\n");
    EXPECT_EQ(settings.SMTPPassword + settings.RabbitMQ.Passcode, "plain oneother");
    EXPECT_EQ(settings.EmailAdresses, QStringList("ann@lab.example"));
    EXPECT_EQ(settings.Events, (std::vector<EventKind>{{1, 27}}));
    EXPECT_FALSE(test::contentOf(systemIni).contains("plain one")) << "protected as soon as it was read";

    settings.SMTPPassword = "neu ü";
    EXPECT_FALSE(must(SaveSettings(settings))) << "the tester opens the notifier already";
    QStringList remarks;
    EXPECT_EQ(must(LoadSettings(remarks)).SMTPPassword, "neu ü");
    EXPECT_TRUE(test::contentOf(systemIni).startsWith("[Other]\r\nKey=1\r\n"));

    must(platform::removeFile(platform::userStorePath("TvkNotify")));
    EXPECT_EQ(must(LoadSettings(remarks)).SMTPPassword, "");
    EXPECT_EQ(remarks.size(), 2) << "both secrets are lost, and the log says so";
}

TEST(NotifierSettings, BeginWithTheUsualEvents)
{
    const auto usual = defaultEvents();
    for (const char *section : {"", "[TvkNotify]\r\nUSE_TvkNotify=1\r\n"})
        EXPECT_EQ(loadedFrom(section).Events, std::vector(usual.begin(), usual.end())) << section;
}

TEST(NotifierSettings, AreTheTestersOnlyFromItsNextStartOn)
{
    Settings settings = loadedFrom("");
    EXPECT_TRUE(must(SaveSettings(settings)));
    EXPECT_FALSE(must(SaveSettings(settings)));
}

TEST(StepNotes, NameTheirAddress)
{
    for (const auto &[text, address] :
         {std::pair("mail ann.b+c@lab.example, now", "ann.b+c@lab.example"), std::pair("@lab.example", ""),
          std::pair("a @ b", ""), std::pair("none", ""), std::pair("tell ann@mailhost", "ann@mailhost"),
          std::pair("Capacity @ 1C done, hall@lab.example", "hall@lab.example"),
          std::pair("Capacity@0.5C, hall@lab.example", "hall@lab.example")})
        EXPECT_EQ(addressIn(text), address);
}

} // namespace
} // namespace notify
