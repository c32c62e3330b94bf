#include "frontend/startup/operator/alerts.h"

#include "platform/messages.h"

namespace frontend {

using platform::Button;
using platform::Severity;

void alert(const QString &text)
{
    platform::ask({.text = text, .title = "Operator Alert", .severity = Severity::Information});
}

void postAlert(const QString &text, std::function<void()> closed)
{
    platform::notify({.text = text, .title = "Operator Alert", .severity = Severity::Information},
                     std::move(closed));
}

void tell(const QString &text)
{
    platform::ask({.text = text});
}

bool confirmCommand(const QString &question, const QString &title)
{
    return platform::ask({.text = question,
                          .title = title,
                          .severity = Severity::Question,
                          .buttons = {Button::Ok, Button::Cancel}})
           == Button::Ok;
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
