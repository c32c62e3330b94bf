#include "utilities/notify/core/notifier.h"

#include "platform/processes/programversion.h"
#include "platform/time/datetime.h"
#include "platform/uithread.h"
#include "utilities/sysevents/core/eventlog.h"

#include <QCoreApplication>

namespace notify {
namespace {

using namespace std::chrono_literals;

constexpr auto quietTime = 10s;
constexpr size_t mostEvents = 98;
constexpr int silenceLimit = 20;
constexpr EventKind programStopped{1, 29};
constexpr std::chrono::minutes repetitionTime = 1min, longestRepetition = 24h;

// Older ones send no sign of life.
bool hasWatchdog()
{
    const auto version = platform::programVersion("TvkTest32");
    return version
           && std::tuple(version->major, version->minor, version->release, version->build)
                  >= std::tuple(3, 0, 0, 52);
}

} // namespace

Notifier::Notifier(Settings settings, std::function<void(const QStringList &)> show)
    : m_settings(std::move(settings)), m_show(std::move(show))
{
    m_brokerCourier.setMaxThreadCount(1);
    m_mailCourier.setMaxThreadCount(1);
    m_brokerSearch.setMaxThreadCount(1);
}

Notifier::~Notifier()
{
    m_repetition.request_stop();
    if (!m_events.empty())
        report();
    // A connection that the broker ends calls this thread.
    for (QThreadPool *courier : {&m_brokerCourier, &m_mailCourier, &m_brokerSearch})
        platform::waitServingCalls([courier] { return courier->waitForDone(0); });
    QCoreApplication::sendPostedEvents(this); // what became of the last report is shown too
}

bool Notifier::noteEvent(const EventKind &event)
{
    if (event == programStopped)
        m_isTesterClosed = true;
    if (!isAlwaysReported(event) && !std::ranges::count(m_settings.Events, event))
        return false;
    m_lastEvent = Clock::now();
    return true;
}

void Notifier::takeEvent(qint64 typeAndSlot, qint64 id)
{
    const int slot = int(typeAndSlot % records::sysEventSlots);
    if (noteEvent({int(typeAndSlot / records::sysEventSlots), int(id)})
        && !std::ranges::count(m_events.slotsOfLog, slot))
        m_events.slotsOfLog.push_back(slot);
}

void Notifier::takeUnloggedEvent(qint64 typeAndPlace, qint64 id)
{
    const records::TSysEventStruct record = records::unloggedEvent(typeAndPlace, id, platform::now());
    if (noteEvent({record.SysEventType, record.SysEventID}))
        m_events.unlogged.push_back(record);
}

void Notifier::takeRecentEvents()
{
    constexpr double twoMinutes = 2.0 / 1440;
    const auto log = sysevents::EventLog::read(m_settings.SystemPath + "\\SysEvent.log");
    if (!log)
        return; // there is none yet, or the first report says so
    const platform::DateTime now = platform::now();
    for (int row = 0; row < int(log->records().size()); ++row) {
        const records::TSysEventStruct &record = log->records()[row];
        if (std::abs(now - record.TimeStamp) < twoMinutes)
            takeEvent(record.SysEventType * records::sysEventSlots + log->slotOfRow(row), record.SysEventID);
    }
}

void Notifier::tick(Clock::time_point now)
{
    if (m_silentSeconds <= silenceLimit && m_silentSeconds++ == silenceLimit && hasWatchdog())
        reportSilentTester();
    const bool isCourierFree = m_brokerCourier.activeThreadCount() == 0;
    if (!m_events.empty() && isCourierFree
        && (now - m_lastEvent >= quietTime || m_events.size() >= mostEvents))
        report();
    else if (now - m_lastRepetition >= repetitionTime && isCourierFree
             && m_mailCourier.activeThreadCount() == 0 && m_brokerSearch.activeThreadCount() == 0)
        tellAgain(now);
}

double Notifier::quietShare(Clock::time_point now) const
{
    return m_events.empty() ? 0 : std::min(1.0, std::chrono::duration<double>(now - m_lastEvent) / quietTime);
}

void Notifier::report()
{
    m_repetition.request_stop(); // which may hang, and the latest alarm with it
    m_brokerCourier.start([this, reporter = reporter(), events = std::exchange(m_events, {})] {
        const QString published = reporter.publish(events);
        {
            const std::lock_guard lock(m_mailing);
            m_unmailed.append(events);
            m_published = published;
        }
        m_mailCourier.start([this, reporter] { mail(reporter); });
    });
}

// What comes while a mail server doesn't answer goes into one report, or the latest alarm would wait behind
// all others.
void Notifier::mail(Reporter reporter)
{
    std::unique_lock lock(m_mailing);
    const Events events = std::exchange(m_unmailed, {});
    const QString published = m_published;
    lock.unlock();
    if (!events.empty())
        reporter.reportEvents(events, published);
}

// After a power failure the tester may be up before the network.
void Notifier::tellAgain(Clock::time_point now)
{
    m_lastRepetition = now;
    m_repetition = {};
    if (m_settings.RabbitMQ.Enabled) {
        m_brokerSearch.start([this, broker = m_settings.RabbitMQ, stop = m_repetition.get_token()] {
            m_broker.sendAgain(broker, stop);
        });
    }
    m_mailCourier.start([this, now, reporter = reporter(), stop = m_repetition.get_token()]() mutable {
        std::erase_if(m_unsentMails,
                      [&](const UnsentMail &mail) { return now - mail.since > longestRepetition; });
        reporter.sendUnsentMails(stop);
    });
}

void Notifier::reportSilentTester()
{
    m_repetition.request_stop();
    constexpr double secondsPerDay = 86'400;
    const platform::DateTime since = platform::now() - silenceLimit / secondsPerDay;
    m_brokerCourier.start([this, since, isClosed = m_isTesterClosed, reporter = reporter()] {
        const QString published = reporter.publishSilence(since);
        m_mailCourier.start([since, isClosed, published, reporter] {
            Reporter(reporter).reportSilentTester(since, isClosed, published);
        });
    });
}

Reporter Notifier::reporter()
{
    return {m_settings, m_broker, m_unsentMails, [this](const QStringList &lines) {
                QMetaObject::invokeMethod(
                    this, [this, lines] { m_show(lines); }, Qt::QueuedConnection);
            }};
}

} // namespace notify
