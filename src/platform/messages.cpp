#include "platform/messages.h"

#include "platform/question.h"
#include "platform/uithread.h"

#include <QEventLoop>
#include <QPointer>
#include <QTimer>

namespace platform {
namespace {

Q_LOGGING_CATEGORY(lcMessages, "trevik.messages")

constexpr std::chrono::milliseconds whileAskingInterval(5);

struct Hooks {
    std::mutex mutex;
    MessageHook show;
    QuestionHook showBeside;
    std::function<void()> whileAsking;
};

Hooks &hooks()
{
    static auto *instance = new Hooks;
    return *instance;
}

template<typename Hook>
Hook current(const Hook &hook)
{
    const std::lock_guard lock(hooks().mutex);
    return hook;
}

void show(const Message &message, const std::function<void(Answer)> &answered)
{
    if (const MessageHook hook = current(hooks().show)) {
        hook(message, answered);
        return;
    }
    qCWarning(lcMessages).noquote() << message.text;
    answered({escapeButton(message), {}});
}

void workWhileAsking()
{
    // The work may ask a question of its own.
    static bool working = false;
    const auto work = current(hooks().whileAsking);
    if (!work || working)
        return;
    working = true;
    work();
    working = false;
}

std::optional<Answer> waitForAnswer(const Message &message)
{
    // The loop ends without an answer when the program quits, and the box may outlive it.
    QEventLoop loop;
    const auto answer = std::make_shared<std::optional<Answer>>();
    show(message, [answer, waiting = QPointer(&loop)](Answer given) {
        *answer = std::move(given);
        if (waiting)
            waiting->quit();
    });
    if (!*answer)
        waitForOperator(loop);
    return *answer;
}

void waitFor(QEventLoop &loop, QEventLoop::ProcessEventsFlags events)
{
    QTimer timer;
    timer.callOnTimeout(workWhileAsking);
    timer.start(whileAskingInterval);
    const auto held = holdInput(events.testFlag(QEventLoop::ExcludeUserInputEvents));
    loop.exec(events);
}

Answer answerTo(Message message)
{
    message.isWaitedFor = true;
    std::optional<Answer> answer;
    callOnUi([&] { answer = waitForAnswer(message); });
    return answer.value_or(Answer{escapeButton(message), {}});
}

} // namespace

Button enterButton(const Message &message)
{
    return message.enter.value_or(message.buttons.empty() ? Button::Ok : message.buttons.front());
}

Button escapeButton(const Message &message)
{
    if (message.escape)
        return *message.escape;
    for (const Button button : {Button::Cancel, Button::No, Button::NoToAll, Button::Abort, Button::Ok}) {
        if (std::ranges::count(message.buttons, button) > 0)
            return button;
    }
    return message.buttons.empty() ? Button::Ok : message.buttons.back();
}

MessageHook setMessageHook(MessageHook hook)
{
    const std::lock_guard lock(hooks().mutex);
    return std::exchange(hooks().show, std::move(hook));
}

void notify(Message message, std::function<void()> closed)
{
    auto open = [message = std::move(message), closed = std::move(closed)] {
        show(message, [closed](const Answer &) {
            if (closed)
                closed();
        });
    };
    if (isUiThread())
        open();
    else
        postToUi(std::move(open));
}

void setQuestionHook(QuestionHook hook)
{
    const std::lock_guard lock(hooks().mutex);
    hooks().showBeside = std::move(hook);
}

void Question::ask(const Message &message, std::function<void(const Answer &)> answered, Focus focus)
{
    withdraw();
    m_takeAway = std::make_shared<std::function<void()>>();
    const auto take = [asked = std::weak_ptr(m_takeAway),
                       answered = std::move(answered)](const Answer &answer) {
        if (const auto box = asked.lock()) {
            *box = {};
            answered(answer);
        }
    };
    if (const QuestionHook hook = current(hooks().showBeside))
        *m_takeAway = hook(message, take, focus);
    else
        show(message, take);
}

void Question::withdraw()
{
    if (m_takeAway && *m_takeAway)
        (*m_takeAway)();
    m_takeAway.reset();
}

Button ask(const Message &message)
{
    return answerTo(message).button;
}

void tell(const QString &text, Severity severity)
{
    ask({.text = text, .severity = severity});
}

void inform(const QString &text)
{
    tell(text, Severity::Information);
}

void warn(const QString &text)
{
    tell(text, Severity::Warning);
}

void complain(const QString &text)
{
    tell(text, Severity::Error);
}

bool confirm(const QString &question, Severity severity)
{
    return ask({.text = question, .severity = severity, .buttons = {Button::Yes, Button::No}}) == Button::Yes;
}

bool confirmCarefully(const QString &question, Severity severity, Button refusal)
{
    return ask({.text = question, .severity = severity, .buttons = {Button::Yes, refusal}, .enter = refusal})
           == Button::Yes;
}

bool acceptCarefully(const QString &question, Severity severity)
{
    return ask({.text = question,
                .severity = severity,
                .buttons = {Button::Ok, Button::Cancel},
                .enter = Button::Cancel})
           == Button::Ok;
}

std::optional<QString> askText(const QString &title, const QString &prompt, const QString &proposal)
{
    const Answer answer = answerTo(
        {.text = prompt, .title = title, .buttons = {Button::Ok, Button::Cancel}, .input = proposal});
    return answer.button == Button::Ok ? std::optional(answer.input) : std::nullopt;
}

std::optional<QString> askSecret(const QString &title, const QString &prompt, const QString &proposal)
{
    const Answer answer = answerTo({.text = prompt,
                                    .title = title,
                                    .buttons = {Button::Ok, Button::Cancel},
                                    .input = proposal,
                                    .masked = true});
    return answer.button == Button::Ok ? std::optional(answer.input) : std::nullopt;
}

void waitForOperator(QEventLoop &loop)
{
    waitFor(loop, QEventLoop::AllEvents);
}

void waitForWork(QEventLoop &loop)
{
    waitFor(loop, QEventLoop::ExcludeUserInputEvents);
}

void setWhileAsking(std::function<void()> work)
{
    const std::lock_guard lock(hooks().mutex);
    hooks().whileAsking = std::move(work);
}

} // namespace platform
