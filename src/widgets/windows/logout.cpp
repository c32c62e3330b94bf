#include "widgets/windows/logout.h"

#include "platform/processes/logout.h"

#include <QGuiApplication>
#include <QSessionManager>
#include <QTimer>

namespace widgets {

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
                         QTimer::singleShot(0, &owner, answer); // or the refusal would wait for the operator
                     });
}

} // namespace widgets
