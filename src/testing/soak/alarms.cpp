/*
 * Plays the mail server and the message broker for the notifier, and keeps a list of the alarms
 * that the tester logged during each of the notifier's lives. The constructor saves the settings
 * that lead the notifier to both. watch() is a poll: it begins a new life when the process
 * changes, adds the log's new records to it and collects mails. findLost() then looks for each
 * alarm in both places, except for those that its life may have been too short to report.
 */
#include "testing/soak/alarms.h"

#include "events/eventtext.h"
#include "platform/files/file.h"
#include "platform/time/datetime.h"
#include "sample/laboratory.h"
#include "testing/soak/diary.h"
#include "utilities/notify/core/settings.h"

#include <ranges>

namespace soak {
namespace {

constexpr int mailPort = 25;
constexpr double startUp = 3;    // until it surely listens
constexpr double quietTime = 20; // behind which it surely reports
constexpr double deliveryTime = 30;

// Asks the same list that the constructor saves for the notifier, so that both agree on what an
// alarm is.
bool isAlarm(const records::TSysEventStruct &record)
{
    const auto events = notify::defaultEvents();
    return std::ranges::count(events, notify::EventKind{record.SysEventType, record.SysEventID}) > 0;
}

} // namespace

Alarms::Alarms() : m_mailServer(mailPort)
{
    const auto events = notify::defaultEvents();
    test::must(notify::SaveSettings({.SystemID = "Lab1",
                                     .SystemPath = sample::sysPath,
                                     .SMTPHost = "127.0.0.1",
                                     .SMTPPort = mailPort,
                                     .EmailAdresses = {"night@lab.example"},
                                     .FromAddress = "tester@lab.example",
                                     .RabbitMQ = {true, "127.0.0.1", "guest", "secret", "/", "alarms"},
                                     .Events = {events.begin(), events.end()}}));
}

void Alarms::watch(qint64 notifier)
{
    // With 0 no life begins, and the last one keeps the time at which it was last seen. Any other
    // id has a watch from here on, which the calls of back() rely on.
    if (std::exchange(m_notifier, notifier) != notifier && notifier != 0)
        m_watches.push_back({now(), now(), {}});
    readLog();
    if (notifier != 0)
        m_watches.back().to = now();
    takeMails(std::chrono::milliseconds(2));
}

void Alarms::takeMails(std::chrono::milliseconds patience)
{
    for (QString mail = m_mailServer.next(patience); !mail.isEmpty(); mail = m_mailServer.next(patience))
        m_mails += mail;
}

void Alarms::readLog()
{
    using platform::File;
    const Result<File> log = File::open(sample::sysPath + "\\SysEvent.log", File::Mode::Read);
    if (!log || log->size().value_or(0) <= records::sysEventOffset(0))
        return;
    const int count = int((log->size().value() - records::sysEventOffset(0)) / records::sysEventSize);
    const qint32 newest = log->recordAt<qint32>(0).value_or(m_slot);
    // The log is a ring: with 5 slots, slot 3 read last and 1 the newest, this reads 4, 0 and 1. A
    // newest slot beyond the count would never be reached, hence the second condition.
    while (m_slot != newest && newest < count) {
        m_slot = m_slot + 1 < count ? m_slot + 1 : 0;
        const auto record = log->recordAt<records::TSysEventStruct>(records::sysEventOffset(m_slot));
        // Records that come without a notifier or during its start are passed over for good, since
        // the slot has moved on.
        if (record && isAlarm(*record) && m_notifier != 0 && now() > m_watches.back().from + startUp)
            m_watches.back().alarms.push_back({now(), *record});
    }
}

// It reports once it has been quiet, so those before its death may have died with it.
QStringList Alarms::findLost()
{
    takeMails(std::chrono::seconds(1));
    const QByteArrayList published = m_broker.texts();
    const auto isPublished = [&](const records::TSysEventStruct &record) {
        const QString time = platform::formatDateTime(u"<yyyy-MM-dd'T'HH:mm:ss>", record.TimeStamp);
        return std::ranges::any_of(published, [&](const QByteArray &text) {
            return text.contains(time.toUtf8())
                   && text.contains('<' + events::SysEventText(record, events::forPrograms).toUtf8() + '>');
        });
    };
    QStringList lost;
    for (const Watch &watch : m_watches) {
        bool isReported = false;
        // From the newest back, looking for a quiet gap behind an alarm. If a life ended at 100 s
        // with alarms at 40, 45 and 90, the one at 90 has only 10 s behind it and is left out. The
        // one at 45 has 45 s of quiet and 55 s until the end, so it must have been reported, and
        // with it the earlier one at 40.
        for (double next = watch.to; const Event &event : watch.alarms | std::views::reverse) {
            isReported |= std::exchange(next, event.at) - event.at > quietTime
                          && watch.to - event.at > quietTime + deliveryTime;
            if (!isReported)
                continue;
            ++m_arrived;
            const QString text = events::SysEventText(event.record, events::forPrograms);
            const QString time = platform::dateTimeText(event.record.TimeStamp);
            if (!m_mails.contains(time + ": " + text))
                lost << QString("mail of %1 at %2 s: %3").arg(time).arg(event.at).arg(text);
            if (!isPublished(event.record))
                lost << QString("broker's text of %1 at %2 s: %3").arg(time).arg(event.at).arg(text);
        }
    }
    return lost;
}

} // namespace soak
