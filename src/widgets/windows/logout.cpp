#include "widgets/windows/logout.h"

#include "platform/processes/logout.h"

#include <QApplication>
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

} // namespace

void answerLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer)
{
    platform::delayLogout();
    QObject::connect(qGuiApp, &QGuiApplication::commitDataRequest, &owner,
                     [&owner, refuses = std::move(refuses), answer = std::move(answer)](auto &session) {
                         // Nobody may be asked where a desktop only saves its session, or another program
                         // has refused meanwhile.
                         if (!refuses() || !session.allowsErrorInteraction())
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
