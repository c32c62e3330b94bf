/*
 * Brings texts from whatever thread to the UI thread and shows them there one box at a time. Since
 * show moves each call over, the queue needs no lock. add appends and schedule starts a short
 * timer; showNext then opens a box, whose closing calls schedule again, so box and timer are never
 * under way together. Texts that come while the unit is not loaded are dropped.
 */
#include "engine/base/events/safemessage.h"

#include "engine/base/events/sysevents.h"
#include "platform/messages.h"
#include "platform/time/datetime.h"
#include "platform/uithread.h"

#include <QPointer>
#include <QTimer>

namespace engine::base {
namespace {

constexpr qsizetype queueCapacity = 99;
constexpr std::chrono::milliseconds displayInterval(20);
constexpr std::chrono::minutes newFor(1);

struct SafeMessage {
    QString text;
    std::shared_ptr<const void> token;
    platform::DateTime came = platform::now();
    std::chrono::steady_clock::time_point since = std::chrono::steady_clock::now(); // which nobody sets
};

bool isNew(const SafeMessage &message)
{
    // Measured on the steady clock, so that setting the system time cannot make a text look older
    // or newer.
    return std::chrono::steady_clock::now() - message.since <= newFor;
}

// One that has waited behind an open box would pass for news.
QString shownText(const SafeMessage &message)
{
    return isNew(message) ? message.text : platform::dateTimeText(message.came) + ": " + message.text;
}

class SafeMessages : public QObject
{
public:
    SafeMessages()
    {
        m_timer.setSingleShot(true);
        m_timer.setInterval(displayInterval);
        m_timer.callOnTimeout(this, &SafeMessages::showNext);
    }

    void add(const QString &text, const std::shared_ptr<const void> &token)
    {
        // A refused text leaves m_last alone, so one that keeps repeating gets in again after a
        // minute.
        if (m_queue.size() < queueCapacity && !hasJustBeenAdded(text)) {
            m_queue.append(SafeMessage{text, token});
            m_last = {text};
        }
        schedule();
    }

private:
    // As each cell of a tray may tell the same.
    bool hasJustBeenAdded(const QString &text) const
    {
        // Only the text added last is compared: of A, B, A the second A is queued too.
        const bool isUnread = m_displayBusy || !m_queue.isEmpty();
        return isUnread && text == m_last.text && isNew(m_last);
    }

    void schedule()
    {
        if (!m_displayBusy && !m_queue.isEmpty() && !m_timer.isActive())
            m_timer.start();
    }

    void showNext()
    {
        m_displayBusy = true;
        // Never empty here: only schedule starts the timer, with a text waiting, and nothing else
        // removes one.
        const SafeMessage message = m_queue.takeFirst();
        // The box may still be open when the engine is detached.
        platform::notify({.text = shownText(message)}, [self = QPointer(this), token = message.token] {
            if (!self)
                return;
            self->m_displayBusy = false;
            self->schedule();
        });
    }

    QList<SafeMessage> m_queue;
    SafeMessage m_last;
    bool m_displayBusy = false;
    QTimer m_timer;
};

constinit UnitOf<SafeMessages> safeMessages;

void show(const QString &text, const std::shared_ptr<const void> &token)
{
    if (!platform::isUiThread())
        platform::postToUi([=] { show(text, token); });
    else if (safeMessages.isLoaded())
        safeMessages->add(text, token);
}

} // namespace

Unit &safeMessagesUnit()
{
    return safeMessages;
}

void ShowSafeMessage(const QString &text)
{
    show(text, {});
}

void showNextEvent(const std::shared_ptr<const void> &token)
{
    // This takes the event from the waiting ones, so NextRecentSysEventText won't return it again.
    if (const QString text = newestSysEventText(); !text.isEmpty())
        show(text, token);
}

} // namespace engine::base
