/*
 * Drives the two windows of the notifier as a user and the tester would, with a mail server and a
 * broker simulated on this machine. The setup test types into fields, presses buttons and reads
 * the outcome from settings() or from what the servers received. The main window test goes the
 * whole way from a broadcast to the mail it causes.
 */
#include "formats/rootconfig.h"
#include "platform/processes/broadcast.h"
#include "testing/windows/windows.h"
#include "utilities/notify/tests/broker.h"
#include "utilities/notify/tests/mailserver.h"
#include "utilities/notify/windows/notifymainform.h"
#include "utilities/notify/windows/notifysetupform.h"

#include <QCheckBox>
#include <QListWidget>

namespace notify {
namespace {

using test::child, test::click, test::type;

TEST(NotifySetup, TakesWhatIsTyped)
{
    MailServer mails(25);
    SimulatedBroker simulated;
    RabbitMQ broker;
    TNotifySetupForm form({.SystemID = "Lab1", .UseSSL = true, .SMTPPassword = "secret", .Events = {{1, 27}}},
                          broker, {"log"});
    test::lookAt(form);
    EXPECT_EQ(form.settings().SMTPPassword, "secret");
    EXPECT_EQ(form.settings().Events, (std::vector<EventKind>{{1, 27}}));
    // The list has to be emptied first, since the default button only adds to what is ticked and
    // would leave {1, 27} standing.
    click(form, "NoneBtn");
    click(form, "SelectDefaultBtn");
    const auto usual = defaultEvents();
    EXPECT_EQ(form.settings().Events, std::vector(usual.begin(), usual.end()));

    // Unticks SSL. The password then no longer appears in settings(), and the test mail carries a
    // line with the time instead of the log.
    click(form, "UseSSLCD");
    EXPECT_EQ(form.settings().SMTPPassword, "");
    type(form, "SMTPHostEdit", "127.0.0.1");
    type(form, "FromAddressEdit", "tester@lab.example");
    type(form, "AddressMemo", "night@lab.example");
    click(form, "TestBtn");
    EXPECT_TRUE(
        mails.next().contains("subject: Test of \"Alarm from TREVIK tester Lab1\"\nTest message sent at "));

    test::Operator operator_;
    type(form, "MQAddressEdit", "127.0.0.1");
    click(form, "MQTestBtn");
    EXPECT_EQ(simulated.texts().size(), 1);
}

TEST(TvkNotify, TellsOfATesterThatHasFallenSilent)
{
    MailServer mails(25);
    test::must(formats::writeRootConfig({"C:\\Trevik", "Lab1"}));
    // The settings must be on disk before LoadSettings reads them for the window.
    test::putFile(
        "C:\\Trevik\\System\\Lab1\\System.ini",
        "[TvkNotify]\r\nSMTPHost=127.0.0.1\r\nFromAddress=a@lab.example\r\nAddress000=night@lab.example\r\n");
    QStringList remarks;
    TNotifyMainForm window(test::must(LoadSettings(remarks)), remarks);
    // Without listeners the broadcast below would reach nobody.
    test::must(window.listen());
    test::lookAt(window);
    platform::broadcast("TvkTest32WD", 0, 0);
    EXPECT_TRUE(mails.next().contains(": TvkTest32 has stopped responding.\n"));
}

} // namespace
} // namespace notify
