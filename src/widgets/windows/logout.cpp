#include "widgets/windows/logout.h"

#include "platform/messages.h"
#include "platform/processes/logout.h"

#include <QApplication>
#include <QEventLoop>
#include <QSessionManager>
#include <QTimer>
#include <QWidget>

namespace widgets {
namespace {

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

} // namespace

void answerLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer)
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

} // namespace widgets
