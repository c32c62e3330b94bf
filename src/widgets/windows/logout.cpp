#include "widgets/windows/logout.h"

#include "platform/processes/instancelock.h"
#include "platform/processes/logout.h"
#include "platform/processes/session.h"

#include <QApplication>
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

void refuseLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer)
{
    platform::delayLogout();
    platform::refuseLogouts(owner, std::move(refuses), [answer = std::move(answer)] {
        showOpenQuestion();
        answer();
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

void closeBeforeLogout(QWidget &window, std::function<bool()> isUnsaved, std::function<void()> comeToRest)
{
    refuseLogouts(
        window,
        [isUnsaved = std::move(isUnsaved)] {
            return isUnsaved() && !platform::InstanceLock::isHeld(refusalLock());
        },
        [&window, comeToRest = std::move(comeToRest)] {
            if (comeToRest)
                comeToRest();
            if (!QApplication::activeModalWidget()) // or that has to be answered first
                window.close();
        });
}

} // namespace widgets
