#include "engine/base/events/safemessage.h"

#include "engine/base/events/sysevents.h"
#include "platform/messages.h"
#include "platform/uithread.h"

#include <QPointer>
#include <QTimer>

namespace engine::base {
namespace {

constexpr qsizetype queueCapacity = 99;
constexpr std::chrono::milliseconds displayInterval(20);

class SafeMessages : public QObject
{
public:
    SafeMessages()
    {
        m_timer.setSingleShot(true);
        m_timer.setInterval(displayInterval);
        m_timer.callOnTimeout(this, &SafeMessages::showNext);
    }

    void add(const QString &text)
    {
        if (m_queue.size() < queueCapacity)
            m_queue << text;
        schedule();
    }

private:
    void schedule()
    {
        if (!m_displayBusy && !m_queue.isEmpty() && !m_timer.isActive())
            m_timer.start();
    }

    void showNext()
    {
        m_displayBusy = true;
        // The box may still be open when the engine is detached.
        platform::notify({.text = m_queue.takeFirst()}, [self = QPointer(this)] {
            if (!self)
                return;
            self->m_displayBusy = false;
            self->schedule();
        });
    }

    QStringList m_queue;
    bool m_displayBusy = false;
    QTimer m_timer;
};

constinit UnitOf<SafeMessages> safeMessages;

} // namespace

Unit &safeMessagesUnit()
{
    return safeMessages;
}

void ShowSafeMessage(const QString &text)
{
    if (!platform::isUiThread())
        platform::postToUi([text] { ShowSafeMessage(text); });
    else if (safeMessages.isLoaded())
        safeMessages->add(text);
}

void showNextEvent()
{
    if (const QString text = NextRecentSysEventText(); !text.isEmpty())
        ShowSafeMessage(text);
}

} // namespace engine::base
