/*
 * Sends the notifier a burst of 512 events while its mail server is slow, and times it until each
 * of them has been both mailed and published. The log is filled before the window opens, and each
 * broadcast then names one of its slots. Mails and broker messages are counted separately, and the
 * clock stops when both counts have reached 512.
 */
#include "benchmarks/figures.h"
#include "formats/rootconfig.h"
#include "platform/processes/broadcast.h"
#include "utilities/notify/tests/broker.h"
#include "utilities/notify/tests/mailserver.h"
#include "utilities/notify/windows/notifymainform.h"
#include "utilities/sysevents/tests/logfile.h"

using namespace notify;

TEST(Notifier, LosesNoEventOfABurstWhileTheMailServerIsSlow)
{
    constexpr int events = 512;
    MailServer mails(25, "slow");
    SimulatedBroker broker;
    test::must(formats::writeRootConfig({"C:\\Trevik", "Lab1"}));
    const std::vector log(events, test::eventOf(0, 66, 0));
    test::putLog(log, events - 1);
    TNotifyMainForm window({.SystemID = "Lab1",
                            .SystemPath = "C:\\Trevik\\System\\Lab1",
                            .SMTPHost = "127.0.0.1",
                            .EmailAdresses = {"night@lab.example"},
                            .FromAddress = "tester@lab.example",
                            .RabbitMQ = {true, "127.0.0.1", "guest", "secret", "/", "alarms"},
                            .Events = {{0, 66}}},
                           {});
    test::must(window.listen());

    // The second half comes while the mail server is busy with the first.
    int published = 0, mailed = 0;
    const auto start = std::chrono::steady_clock::now();
    for (int slot = 0; slot < events; ++slot) {
        platform::broadcast(records::sysEventsMessage, slot, 66);
        // The broker's messages are fetched once in the middle of the burst and added to the count
        // that the last loop completes.
        if (slot == events / 2)
            published += int(broker.texts().size());
    }
    while (mailed < events) {
        // Events are counted by their code in the text and not by mail, since one mail may tell of
        // several: a mail with 200 of them moves the count on by 200.
        const qsizetype more = mails.next(std::chrono::seconds(100)).count("Code [0:66]");
        // A wait that brings no further event fails the test here instead of repeating forever.
        ASSERT_GT(more, 0) << "after " << mailed;
        mailed += int(more);
    }
    while (published < events)
        published += int(broker.texts().size());
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    bench::report("notifier, 512 events mailed and published, slow mail server", time.count(), 90, "s");
}
