#pragma once

#include "platform/messages.h"

#include <functional>

// The front end's usual boxes. Each waits for the operator; the boards are polled meanwhile.
namespace frontend {

// With the title "Operator Alert" and the information icon.
void alert(const QString &text);
// The same, and returns at once.
void postAlert(const QString &text, std::function<void()> closed = {});
// With the program's name as its title.
using platform::tell;
// OK or Cancel, with the title "Confirm".
bool confirmCommand(const QString &question);
// The same for what ends all tests: Enter cancels it.
bool confirmEndOfTests(const QString &question);
// For the program's start, since nobody may be there after a power failure: the box goes away unanswered as
// soon as `isSettled`, which is called all the time.
std::optional<platform::Button> askUntil(const platform::Message &message,
                                         const std::function<bool()> &isSettled);
// Yes or No.
bool confirm(const QString &question, const QString &title = {});

} // namespace frontend
