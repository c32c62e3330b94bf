#include "widgets/windows/logout.h"

#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/logout.h"

#include <QApplication>
#include <QEventLoop>
#include <QSessionManager>
#include <QTimer>
#include <QWidget>

namespace widgets {
namespace {

// Held by a program that refuses each log-out of this desktop. Others keep silent then: whoever saw only
// their questions would answer them and hold the power button, with the cells still driven.
QString refusalLock()
{
    return "Logout " + qEnvironmentVariable("SESSION_MANAGER");
}

// Somebody who logs out again may not see it behind another program's window.
void showOpenQuestion()
{
    if (QWidget *question = QApplication::activeModalWidget()) {
        question->raise();
        question->activateWindow();
    }
}

// Another program's question comes first, which may stay open for hours.
bool waitForTurnToAsk(QSessionManager &session)
{
    bool mayAsk = false;
    QEventLoop loop; // Qt waits in one of its own, and inside that one alone the boards would be polled less
    QTimer::singleShot(0, &loop, [&] {
        mayAsk = session.allowsErrorInteraction();
        loop.quit();
    });
    platform::waitForOperator(loop);
    return mayAsk;
}

void refuseLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer)
{
    platform::delayLogout();
    QObject::connect(qGuiApp, &QGuiApplication::commitDataRequest, &owner,
                     [&owner, refuses = std::move(refuses), answer = std::move(answer)](auto &session) {
                         // Nobody may be asked where a desktop only saves its session, or another program
                         // has refused meanwhile.
                         if (!refuses() || !waitForTurnToAsk(session))
                             return;
                         session.cancel();
                         // Later, or the refusal would wait for the operator.
                         QTimer::singleShot(0, &owner, [answer] {
                             showOpenQuestion();
                             answer();
                         });
                     });
}

} // namespace

void answerLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer)
{
    refuseLogouts(
        owner,
        [refuses = std::move(refuses), lock = platform::InstanceLock::tryAcquire(refusalLock())] {
            return refuses();
        },
        std::move(answer));
}

void closeBeforeLogout(QWidget &window, std::function<bool()> isUnsaved)
{
    refuseLogouts(
        window,
        [isUnsaved = std::move(isUnsaved)] {
            return isUnsaved() && !platform::InstanceLock::isHeld(refusalLock());
        },
        [&window] {
            if (!QApplication::activeModalWidget()) // or that has to be answered first
                window.close();
        });
}

} // namespace widgets
