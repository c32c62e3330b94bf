/*
 * Builds the front end's message boxes as platform messages. Those that need an answer at once go
 * through platform::ask and come back as a button. A posted alert goes through platform::notify
 * with its callback, and askUntil keeps its own Question and watches for the answer itself.
 */
#include "frontend/startup/operator/alerts.h"

#include "frontend/startup/engine/mainloop.h"
#include "platform/question.h"

namespace frontend {

using platform::Button;
using platform::Severity;

namespace {

platform::Message commandQuestion(const QString &question)
{
    return {.text = question,
            .title = "Confirm",
            .severity = Severity::Question,
            .buttons = {Button::Ok, Button::Cancel}};
}

} // namespace

void alert(const QString &text)
{
    platform::ask({.text = text, .title = "Operator Alert", .severity = Severity::Information});
}

void postAlert(const QString &text, std::function<void()> closed)
{
    platform::notify({.text = text, .title = "Operator Alert", .severity = Severity::Information},
                     std::move(closed));
}

bool confirmCommand(const QString &question)
{
    return platform::ask(commandQuestion(question)) == Button::Ok;
}

bool confirmEndOfTests(const QString &question)
{
    // Starts from the same box as confirmCommand and changes only the button that Enter presses,
    // so both keep the same text, title and buttons.
    platform::Message message = commandQuestion(question);
    message.enter = Button::Cancel;
    return platform::ask(message) == Button::Ok;
}

std::optional<Button> askUntil(const platform::Message &message, const std::function<bool()> &isSettled)
{
    // Declared before the box, because the callback writes to it by reference for as long as the
    // box lives.
    std::optional<Button> given;
    platform::Question box;
    box.ask(message, [&](const platform::Answer &answer) { given = answer.button; });
    // An answer counts before `isSettled`, which isn't asked once there is one. When the loop ends
    // without an answer, the result is empty and the box goes with its scope.
    while (!given && !isSettled())
        DelaySeconds(0.01);
    return given;
}

bool confirm(const QString &question, const QString &title)
{
    return platform::ask({.text = question,
                          .title = title,
                          .severity = Severity::Question,
                          .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

} // namespace frontend
