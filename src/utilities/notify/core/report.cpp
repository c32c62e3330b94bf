/*
 * Turns test events, or the silence of the tester, into broker messages and a text report that
 * goes out by mail. Publishing comes first: it queues the messages, sends what waits and returns a
 * line on the outcome, which the reporting methods take as an argument and put into the report.
 * The report grows in one list that also collects the outcome of its mails, so a later mail of the
 * same report tells about the earlier ones. Mails that failed but may still get through go into a
 * list that the reporter only refers to, and are tried again from there.
 */
#include "utilities/notify/core/report.h"

#include "events/eventtext.h"
#include "platform/files/files.h"
#include "platform/time/datetime.h"
#include "utilities/sysevents/core/eventlog.h"

namespace notify {
namespace {

Q_LOGGING_CATEGORY(lcNotify, "trevik.notify")

using records::TSysEventStruct;

Result<sysevents::EventLog> readLog(const Settings &settings)
{
    return sysevents::EventLog::read(settings.SystemPath + "\\SysEvent.log");
}

QString lineOf(const TSysEventStruct &record, qint64 channelNumberOffset)
{
    return platform::dateTimeText(record.TimeStamp) + ": " + events::SysEventText(record, channelNumberOffset)
           + events::channelLeftOut(record, channelNumberOffset);
}

// The first alone says that the cell was stopped, and the second for what.
constexpr int safetyTriggered = 448, safetyStop = 138;

// It stands just before the record in `row`.
std::optional<int> rowOfReason(const sysevents::EventLog &log, int row)
{
    // Time stamps count in days, so a minute is 1/1440 of one.
    constexpr double minute = 1.0 / 1440;
    const TSysEventStruct &event = log.records()[row];
    if (event.SysEventID != safetyTriggered)
        return {};
    // Goes back row by row and stops at the first one that is a minute or more older, so the
    // nearest stop on the same channel wins. A stop 20 seconds earlier is found, one 60 seconds
    // earlier is not.
    while (--row >= 0 && event.TimeStamp - log.records()[row].TimeStamp < minute) {
        const TSysEventStruct &earlier = log.records()[row];
        if (earlier.SysEventID == safetyStop && earlier.Info.Chan == event.Info.Chan)
            return row;
    }
    return {};
}

// A reply of 550 gives 5 and counts as final. 451 gives 4, and 0, which stands for no reply, stays
// 0, so both are worth another try.
bool isRefusedForGood(const TSSLEmail &mail)
{
    return mail.lastReply() / 100 == 5;
}

} // namespace

// Duplicates are not sorted out: a slot that is in both lists is published and reported twice.
void Events::append(const Events &others)
{
    slotsOfLog.insert(slotsOfLog.end(), others.slotsOfLog.begin(), others.slotsOfLog.end());
    unlogged.insert(unlogged.end(), others.unlogged.begin(), others.unlogged.end());
}

// Slot 42 is read from 000042.dat. As the file goes away with the reading, a second call for the
// same slot can't bring the details back.
TAddDetails ReadDetailFile(const QString &systemPath, int slot)
{
    const QString path = systemPath + QString("\\TempSysEventFiles\\%1.dat").arg(slot, 6, 10, QChar('0'));
    TAddDetails details;
    // The pairs hold references, so an assignment to `value` below lands in `details` itself.
    const std::pair<QStringView, QString &> fields[] = {{u"RF1", details.RF1},
                                                        {u"RF2", details.RF2},
                                                        {u"Stat", details.Stat},
                                                        {u"Cycle", details.Cycle},
                                                        {u"Step", details.Step},
                                                        {u"Current", details.Current},
                                                        {u"Voltage", details.Voltage},
                                                        {u"ProcName", details.ProcName},
                                                        {u"DataFileName", details.DataFileName}};
    for (const QString &line : platform::readLines(path).value_or(QStringList())) {
        const qsizetype tab = line.indexOf('\t');
        for (const auto &[name, value] : fields) {
            // A line without a tab, or with nothing before it, is passed over, and so is an
            // unknown name. If a name comes twice, the later line wins.
            if (tab > 0 && line.left(tab) == name)
                value = line.mid(tab + 1);
        }
    }
    if (const auto removed = platform::removeFile(path); !removed)
        qCWarning(lcNotify).noquote() << removed.error();
    return details;
}

// The values stand between angle brackets and the lines have no commas, so this only resembles
// JSON. Whoever changes the layout must change the receiving programs with it.
QString brokerText(const TSysEventStruct &record, const TAddDetails &details, const QString &systemId)
{
    QStringList lines{"{", "   \"Event\" : {\"cmdID\" :  \"TREVIK_NOTIFICATION\"}"};
    const auto add = [&](const char *name, const QString &value) {
        lines.append(QString("   \"") + name + "\" : <" + value + ">");
    };
    add("Event Type", QString::number(record.SysEventType));
    add("Event ID", QString::number(record.SysEventID));
    add("SystemID", systemId);
    add("Details", events::SysEventText(record, events::forPrograms));
    // Channels count from 0 in the record and from 1 in the message: 0 goes out as 1.
    add("Channel", QString::number(record.Info.Chan + 1));
    add("RF1", details.RF1);
    add("RF2", details.RF2);
    add("Stat", details.Stat);
    add("Cycle", details.Cycle);
    add("Step", details.Step);
    add("Current", details.Current);
    add("Voltage", details.Voltage);
    add("Procedure", details.ProcName);
    add("DataFile", details.DataFileName);
    add("TimeStamp", platform::formatDateTime(u"yyyy-MM-dd'T'HH:mm:ss", record.TimeStamp));
    lines.append("}");
    return lines.join("\r\n");
}

// The login is filled in only for an encrypted connection. Without one the name and password stay
// unset, and SendEmail then doesn't log in.
TSSLEmail mailFrom(const Settings &settings)
{
    TSSLEmail mail;
    mail.edSMTPServer = settings.SMTPHost;
    mail.edSMTPPort = settings.SMTPPort;
    mail.edSSLConnection = settings.UseSSL;
    mail.edSenderEmail = settings.FromAddress;
    if (settings.UseSSL) {
        mail.edUserName = settings.SMTPUserName;
        mail.edPassword = settings.SMTPPassword;
        mail.edSenderName = settings.SystemID;
    } else {
        // Without encryption, a server that doesn't accept the connection within a second of its
        // name being found is given up, so that it holds up the other mails only briefly.
        mail.connectLimit = std::chrono::seconds(1);
    }
    return mail;
}

Reporter::Reporter(Settings settings, RabbitMQ &broker, std::vector<UnsentMail> &unsent,
                   std::function<void(const QStringList &)> show)
    : m_settings(std::move(settings)), m_broker(broker), m_unsent(unsent), m_show(std::move(show))
{}

// Drops the previous report. Nothing is shown yet; that happens with the next `add` or
// `sendMails`.
void Reporter::begin(size_t events)
{
    m_lines = {
        "Report from Trevik test system " + m_settings.SystemID,
        "At " + platform::dateTimeText(platform::now())
            + (events == 1 ? " the following event was reported:" : " the following events were reported:"),
        ""};
}

// Lines appended to `m_lines` directly stay unseen until the next call of this or of `sendMails`.
void Reporter::add(const QString &line)
{
    m_lines.append(line);
    m_show(m_lines);
}

QString Reporter::publish(const Events &events) const
{
    if (!m_settings.RabbitMQ.Enabled)
        return {};
    // If the log can't be read, the events in it are skipped here without a word, and the unlogged
    // ones still go out. The error gets into the report through `reportEvents`, which reads the
    // log again.
    const auto log = readLog(m_settings);
    for (const int slot : events.slotsOfLog) {
        // A slot may have no row in the log; its detail file then stays where it is.
        if (const std::optional<int> row = log ? log->rowOfSlot(slot) : std::nullopt)
            queueForBroker(log->records()[*row], ReadDetailFile(m_settings.SystemPath, slot));
    }
    for (const TSysEventStruct &record : events.unlogged)
        queueForBroker(record, {});
    return updateBroker();
}

QString Reporter::publishSilence(platform::DateTime since) const
{
    if (!m_settings.RabbitMQ.Enabled)
        return {};
    TSysEventStruct record{.TimeStamp = since};
    record.Info.Brd = record.Info.Chan = records::noBoardOrChannel;
    queueForBroker(record, {});
    return updateBroker();
}

// `published` is what `publish` returned for the same events; when empty it leaves no line in the
// report.
void Reporter::reportEvents(const Events &events, const QString &published)
{
    begin(events.size());
    const auto log = readLog(m_settings);
    if (log)
        addLogged(events.slotsOfLog, *log);
    else
        add(log.error());
    // The log also supplies the offset for channel numbers, so without it they are written with an
    // offset of 0.
    for (const TSysEventStruct &record : events.unlogged)
        m_lines.append(lineOf(record, log ? log->channelNumberOffset() : 0));
    if (!events.unlogged.empty())
        m_lines.append("The tester can't write its event log SysEvent.log. See to its disk.");
    SendAlarmMail(published);
}

// Expects `begin` to have been called. Slots without a row are left out, though the heading has
// counted them.
void Reporter::addLogged(const std::vector<int> &slotsOfLog, const sysevents::EventLog &log)
{
    for (const int slot : slotsOfLog) {
        const std::optional<int> row = log.rowOfSlot(slot);
        if (!row)
            continue;
        const TSysEventStruct &record = log.records()[*row];
        const std::optional<int> reason = rowOfReason(log, *row);
        // The reason gets its own line just before the event, unless its slot is among those
        // reported anyway; otherwise it would stand there twice.
        if (reason && !std::ranges::count(slotsOfLog, log.slotOfRow(*reason)))
            m_lines.append(lineOf(log.records()[*reason], log.channelNumberOffset()));
        const QString line = lineOf(record, log.channelNumberOffset());
        if (record.SysEventType == records::procedureEvents) {
            const QString note = line + ": " + log.additionalText(*row);
            add(note);
            // This mail carries the report as it stands now, not the events still to come in the
            // loop. Its outcome is added to the report and so reaches the alarm mail.
            SendStepNoteMail(note);
        } else {
            m_lines.append(line);
        }
    }
}

void Reporter::reportSilentTester(platform::DateTime since, bool isClosed, const QString &published)
{
    begin(1);
    add(platform::dateTimeText(since)
        + (isClosed ? ": TvkTest32 was shut down." : ": TvkTest32 has stopped responding."));
    SendAlarmMail(published);
}

void Reporter::queueForBroker(const TSysEventStruct &record, const TAddDetails &details) const
{
    m_broker.addMessage(brokerText(record, details, m_settings.SystemID));
}

// Sends everything that waits, so texts left over from earlier calls go out too. An empty result
// means that there was nothing to send.
QString Reporter::updateBroker() const
{
    if (m_broker.waiting().isEmpty())
        return {};
    const SendResult result = m_broker.SendMessages(m_settings.RabbitMQ);
    return result == SendResult::Sent ? "RabbitMQ updated" : resultText(result);
}

// Comes last in a report, since the mail takes the lines as they are at this moment.
void Reporter::SendAlarmMail(const QString &published)
{
    if (!published.isEmpty())
        add(published);
    sendMails("Alarm from TREVIK tester " + m_settings.SystemID, m_settings.EmailAdresses);
}

void Reporter::SendStepNoteMail(const QString &text)
{
    // The address comes from the note itself; a note without one causes no mail.
    if (const QString address = addressIn(text); !address.isEmpty())
        sendMails("Test step note from TREVIK tester " + m_settings.SystemID, {address});
}

// Each recipient by himself: one whom the server refuses keeps nobody else from being told.
void Reporter::sendMails(const QString &subject, const QStringList &recipients)
{
    // Shows the lines that were appended without `add`, even when no mail server is set.
    m_show(m_lines);
    if (m_settings.SMTPHost.isEmpty())
        return;
    TSSLEmail mail = mailFrom(m_settings);
    mail.edSubject = subject;
    // A copy: the outcomes added in the loop don't change the text, so all recipients of this mail
    // get the same one.
    mail.edBody = m_lines;
    for (const QString &recipient : recipients) {
        mail.edToEmail = recipient;
        if (const auto sent = mail.SendEmail()) {
            add("Email sent to " + recipient);
        } else {
            add("No email sent to " + recipient + ": " + sent.error());
            qCWarning(lcNotify).noquote() << m_lines.last();
            // Kept with subject and text, because `m_lines` will be overwritten by the next
            // report. A final refusal is only reported.
            if (!isRefusedForGood(mail))
                m_unsent.push_back({subject, recipient, mail.edBody, std::chrono::steady_clock::now()});
        }
    }
}

// Returning true removes a mail from the list. It goes when it was sent or refused for good, and
// otherwise stays for the next call.
void Reporter::sendUnsentMails(const std::stop_token &stop)
{
    TSSLEmail mail = mailFrom(m_settings);
    bool isServerAway = false; // for all others too, and the next alarm waits behind them
    std::erase_if(m_unsent, [&](const UnsentMail &unsent) {
        if (isServerAway || stop.stop_requested())
            return false;
        mail.edSubject = unsent.subject;
        mail.edBody = unsent.text;
        mail.edToEmail = unsent.recipient;
        const bool isSent = mail.SendEmail(stop).has_value();
        // No reply at all means that the server wasn't reached, so the rest stay without a try. A
        // reply such as 451 concerns this one mail, and the next is still tried.
        isServerAway = !isSent && mail.lastReply() == 0;
        if (isSent) {
            // The old report takes the place of the current one, so that the added line is shown
            // below the text it belongs to.
            m_lines = unsent.text;
            add("Email sent to " + unsent.recipient);
        }
        return isSent || isRefusedForGood(mail);
    });
}

} // namespace notify
