#pragma once

#include "platform/time/moment.h"
#include "records/sysevent.h"
#include "utilities/notify/core/securemail.h"
#include "utilities/notify/core/settings.h"

#include <functional>

namespace sysevents {
class EventLog;
}

namespace notify {

// The channel's state when the engine wrote the record, as it stands in the record's own file.
struct TAddDetails {
    QString RF1, RF2, Stat, Cycle, Step, Current, Voltage, ProcName, DataFileName;
};
// Removes the file too. Without one everything is empty.
TAddDetails ReadDetailFile(const QString &systemPath, int slot);

QString brokerText(const records::TSysEventStruct &record, const TAddDetails &details,
                   const QString &systemId);

struct Events {
    std::vector<int> slotsOfLog;
    std::vector<records::TSysEventStruct> unlogged; // which came while the log could not be written

    bool empty() const { return slotsOfLog.empty() && unlogged.empty(); }
    size_t size() const { return slotsOfLog.size() + unlogged.size(); }
    void append(const Events &others);
};

// Ready but for subject, text and recipient.
TSSLEmail mailFrom(const Settings &settings);

// One that may still arrive later.
struct UnsentMail {
    QString subject, recipient;
    QStringList text;
    std::chrono::steady_clock::time_point since;
};

// Writes reports and sends them to everybody who is to know: first to the broker, then by mail. Either may
// take long.
class Reporter
{
public:
    // `show` gets the whole report each time it has grown. `unsent` belongs to the thread that mails.
    Reporter(Settings settings, RabbitMQ &broker, std::vector<UnsentMail> &unsent,
             std::function<void(const QStringList &)> show);

    // What became of it, for the report; empty without a broker.
    QString publish(const Events &events) const;
    QString publishSilence(platform::DateTime since) const;

    void reportEvents(const Events &events, const QString &published);
    void reportSilentTester(platform::DateTime since, bool isClosed, const QString &published);
    void sendUnsentMails(const std::stop_token &stop);

private:
    void begin(size_t events);
    void add(const QString &line);
    void addLogged(const std::vector<int> &slotsOfLog, const sysevents::EventLog &log);
    void queueForBroker(const records::TSysEventStruct &record, const TAddDetails &details) const;
    QString updateBroker() const;
    void SendAlarmMail(const QString &published);
    void SendStepNoteMail(const QString &text);
    void sendMails(const QString &subject, const QStringList &recipients);

    const Settings m_settings;
    RabbitMQ &m_broker;
    std::vector<UnsentMail> &m_unsent;
    const std::function<void(const QStringList &)> m_show;
    QStringList m_lines;
};

} // namespace notify
