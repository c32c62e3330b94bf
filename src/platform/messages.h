#pragma once

#include "platform/result.h"

#include <QString>

#include <functional>
#include <optional>
#include <vector>

class QEventLoop;

// Everything that the system tells or asks the operator in a box goes through here.
namespace platform {

enum class Button { Ok, Cancel, Yes, No, Abort, Retry, Ignore, YesToAll, NoToAll };
enum class Severity { None, Information, Question, Warning, Error };

struct Message {
    QString text;
    QString title; // empty: the program's name
    Severity severity = Severity::None;
    std::vector<Button> buttons = {Button::Ok};
    std::optional<Button> enter;  // what Enter gives, where the first button harms
    std::optional<Button> escape; // what Escape gives, where that isn't the refusal
    std::optional<QString> input; // makes it an input box, with this text proposed
    bool masked = false;          // the input is a secret
    bool isWaitedFor = false;     // set by ask() and its kin: their caller stands in the middle of a command
};

struct Answer {
    Button button = Button::Ok;
    QString input;
};

// The first one, unless the message names another.
Button enterButton(const Message &message);
// Also the answer when the box is closed without one. A "Cancel" comes before a "No".
Button escapeButton(const Message &message);

// Shows a message and calls `answered` once, at once or later, on the UI thread.
using MessageHook = std::function<void(const Message &, std::function<void(Answer)> answered)>;

// Programs with windows install their boxes, tests their answers. Without a hook a message is logged and
// gets the answer of Escape. Returns the hook that was in place.
MessageHook setMessageHook(MessageHook hook);

// Returns at once, from any thread. `closed` runs on the UI thread.
void notify(Message message, std::function<void()> closed = {});

// These wait for the operator while the UI thread goes on processing events.
Button ask(const Message &message);
// A box with an OK button.
void tell(const QString &text, Severity severity = Severity::None);
void inform(const QString &text);
void warn(const QString &text);
void complain(const QString &text);
// Yes or No. Where "No" does something too, the question needs a "Cancel".
bool confirm(const QString &question, Severity severity = Severity::Question);
// Where a Yes, or an OK, loses or reaches something: Enter refuses.
bool confirmCarefully(const QString &question, Severity severity = Severity::Warning,
                      Button refusal = Button::No);
bool acceptCarefully(const QString &question, Severity severity = Severity::Question);
std::optional<QString> askText(const QString &title, const QString &prompt, const QString &proposal = {});
std::optional<QString> askSecret(const QString &title, const QString &prompt, const QString &proposal = {});

// Runs every few milliseconds while a question is open. The tester polls its boards here: a question that is
// asked inside a tick of the main timer would otherwise stop the polling until somebody answers.
void setWhileAsking(std::function<void()> work);
// Runs the loop, and that work with it. For whoever else waits for the operator.
void waitForOperator(QEventLoop &loop);
// The same for work on another thread. Mouse and keys wait for its end: they could close the window that is
// in the middle of a command.
void waitForWork(QEventLoop &loop);

// Returns whether it went well, or else tells why not: if (!orComplain(save(path))) return;
template<typename T>
bool orComplain(const Result<T> &outcome)
{
    if (!outcome)
        complain(outcome.error());
    return outcome.has_value();
}

} // namespace platform
