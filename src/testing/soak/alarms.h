#pragma once

#include "records/sysevent.h"
#include "utilities/notify/tests/broker.h"
#include "utilities/notify/tests/mailserver.h"

namespace soak {

// The mail server and the message broker, and whether each alarm in the tester's log arrives at both.
class Alarms
{
public:
    Alarms(); // also tells the notifier where they are

    // To be called all the time, with the notifier's process or 0.
    void watch(qint64 notifier);
    int arrived() const { return m_arrived; }
    // Once the notifier has ended.
    QStringList findLost();

private:
    struct Event {
        double at;
        records::TSysEventStruct record;
    };
    struct Watch { // one life of the notifier
        double from, to;
        std::vector<Event> alarms;
    };

    void readLog();
    void takeMails(std::chrono::milliseconds patience);

    notify::MailServer m_mailServer;
    notify::SimulatedBroker m_broker;
    QString m_mails;
    std::vector<Watch> m_watches;
    qint64 m_notifier = 0;
    int m_slot = -1; // of the log, that was read last
    int m_arrived = 0;
};

} // namespace soak
