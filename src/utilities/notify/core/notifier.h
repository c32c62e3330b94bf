#pragma once

#include "utilities/notify/core/report.h"
#include "utilities/notify/core/settings.h"

#include <QObject>
#include <QThreadPool>

#include <chrono>
#include <functional>
#include <mutex>
#include <stop_token>

namespace notify {

// Collects the tester's events and has them reported once it has been quiet for 10 seconds; tells too when
// the tester itself falls silent. Broker and mail have a thread each, so that a mail server that hangs keeps
// no alarm from the broker.
class Notifier : public QObject
{
public:
    using Clock = std::chrono::steady_clock; // which nobody sets

    Notifier(Settings settings, std::function<void(const QStringList &)> show);
    // Reports what still waits, and returns when everybody has been told or couldn't be reached.
    ~Notifier() override;

    const Settings &settings() const { return m_settings; }
    void setSettings(const Settings &settings) { m_settings = settings; }
    RabbitMQ &broker() { return m_broker; }

    void takeEvent(qint64 typeAndSlot, qint64 id); // as the engine broadcasts it
    void takeUnloggedEvent(qint64 typeAndPlace, qint64 id);
    // What the log has of the last two minutes: the tester starts a notifier some seconds after its first
    // alarms. Better told twice than never.
    void takeRecentEvents();
    void takeWatchdog()
    {
        m_silentSeconds = 0;
        m_isTesterClosed = false;
    }
    void tick(Clock::time_point now = Clock::now()); // every second
    double
    quietShare(Clock::time_point now = Clock::now()) const; // of the time before a report; 0 without events

private:
    bool noteEvent(const EventKind &event); // whether it is to be reported
    void report();
    void mail(Reporter reporter);
    void tellAgain(Clock::time_point now);
    void reportSilentTester();
    Reporter reporter();

    Settings m_settings;
    const std::function<void(const QStringList &)> m_show;
    Events m_events;
    Clock::time_point m_lastEvent;
    int m_silentSeconds = 0;
    bool m_isTesterClosed = false; // in good order
    RabbitMQ m_broker;
    std::mutex m_mailing;
    Events m_unmailed;                     // which the broker has, or nobody
    QString m_published;                   // what became of their way to the broker
    std::vector<UnsentMail> m_unsentMails; // of the mail courier alone
    Clock::time_point m_lastRepetition;
    std::stop_source m_repetition; // the last one
    QThreadPool m_brokerCourier, m_mailCourier, m_brokerSearch;
};

} // namespace notify
