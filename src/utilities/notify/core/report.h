#pragma once

#include "platform/time/datetime.h"
#include "records/sysevent.h"
#include "utilities/notify/core/securemail.h"
#include "utilities/notify/core/settings.h"

#include <functional>

namespace notify {

// The channel's state when the engine wrote the record, as it stands in the record's own file.
struct TAddDetails {
    QString RF1, RF2, Stat, Cycle, Step, Current, Voltage, ProcName, DataFileName;
};
// Removes the file too. Without one everything is empty.
TAddDetails ReadDetailFile(const QString &systemPath, int slot);

QString brokerText(const records::TSysEventStruct &record, const TAddDetails &details,
                   const QString &systemId);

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
    QString publish(const std::vector<int> &slotsOfLog) const;
    QString publishSilence(platform::DateTime since) const;

    void reportEvents(const std::vector<int> &slotsOfLog, const QString &published);
    void reportSilentTester(platform::DateTime since, const QString &published);
    void sendUnsentMails(const std::stop_token &stop);

private:
    void begin(qsizetype events);
    void add(const QString &line);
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
