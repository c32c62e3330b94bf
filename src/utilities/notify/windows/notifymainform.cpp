/*
 * Connects the notifier to the tester, the clock and the user. Broadcasts caught by the listeners
 * go to m_notifier, which hands back lines for the memo through the callback given in the
 * constructor. A timer calls tick() once a second to move the notifier on and refresh the progress
 * bar. Setup edits a copy of the settings and passes the accepted ones to the notifier and to the
 * disk.
 */
#include "utilities/notify/windows/notifymainform.h"

#include "platform/messages.h"
#include "records/sysevent.h"
#include "utilities/notify/windows/notifysetupform.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/firstsize.h"

#include <QMenuBar>
#include <QPlainTextEdit>
#include <QProgressBar>

namespace notify {

TNotifyMainForm::TNotifyMainForm(Settings settings, const QStringList &remarks)
    : m_memo(new QPlainTextEdit(remarks.join('\n'))),
      m_progress(new QProgressBar),
      m_notifier(std::move(settings),
                 [this](const QStringList &lines) { m_memo->setPlainText(lines.join('\n')); })
{
    setObjectName("TNotifyMainForm");
    setWindowTitle("TvkNotify");
    m_memo->setObjectName("Memo");
    m_memo->setReadOnly(true);
    m_memo->setPlaceholderText(
        "The tester's next alarm will stand here. Setup says which alarms are reported, and to "
        "whom.");
    m_memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_progress->setObjectName("ProgressBar");
    m_progress->setTextVisible(false);
    setCentralWidget(widgets::column({m_memo, m_progress}));
    menuBar()->addMenu("&File")->addAction(widgets::action(this, {"Exit", "E&xit"}, [this] { close(); }));
    menuBar()->addAction(widgets::action(this, {"Setup", "&Setup"}, [this] { setUp(); }));
    widgets::giveFirstSize(*this, {700, 400});

    m_timer.callOnTimeout(this, &TNotifyMainForm::tick);
    m_timer.start(std::chrono::seconds(1));
}

// Registers the three broadcasts one after the other; the first failure skips the rest and is
// returned. Recent events are fetched last, when the listeners already stand, so that an event
// raised in between is not missed.
Result<void> TNotifyMainForm::listen(std::optional<platform::InstanceLock> lock)
{
    m_lock = std::move(lock);
    // A listener works as long as it is kept, so each success is stored in m_listeners.
    const auto add = [this](const char *name, platform::BroadcastListener::Handler handler) {
        return platform::BroadcastListener::listen(name, std::move(handler))
            .map([this](const platform::BroadcastListener &listener) { m_listeners.push_back(listener); });
    };
    return add(records::sysEventsMessage,
               [this](qint64 event, qint64 id) { m_notifier.takeEvent(event, id); })
        .and_then([&] {
            return add(records::unloggedEventsMessage,
                       [this](qint64 event, qint64 id) { m_notifier.takeUnloggedEvent(event, id); });
        })
        .and_then([&] { return add("TvkTest32WD", [this](qint64, qint64) { m_notifier.takeWatchdog(); }); })
        .map([this] { m_notifier.takeRecentEvents(); });
}

void TNotifyMainForm::tick()
{
    m_notifier.tick();
    // The bar has its default range of 0 to 100, so a share of 0.25 shows as 25.
    m_progress->setValue(int(std::lround(m_notifier.quietShare() * 100)));
}

void TNotifyMainForm::setUp()
{
    // The memo's present text goes along as the log for a test mail over TLS. The dialog also
    // shares the notifier's broker client, with whatever waits in it.
    TNotifySetupForm form(m_notifier.settings(), m_notifier.broker(), m_memo->toPlainText().split('\n'),
                          this);
    if (!widgets::runModal(form))
        return;
    const Settings settings = form.settings();
    // The notifier takes the settings before they are saved, so they hold for this run even if
    // saving fails.
    m_notifier.setSettings(settings);
    // A value of true leads to the advice for a first setup; false, for settings that were there
    // before, needs no message.
    const Result<bool> isNew = SaveSettings(settings);
    if (!isNew)
        platform::notify({.text = isNew.error(), .severity = platform::Severity::Error});
    else if (*isNew)
        platform::notify(
            {.text = "Leave this window open, minimised if you like. From its next start on, the tester "
                     "opens it by itself."});
}

} // namespace notify
