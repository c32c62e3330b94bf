#pragma once

#include "platform/messages.h"

namespace platform {

// A box that refuses the focus leaves all keys to the other windows, also when the active one closes.
enum class Focus { Takes, Refuses };

// A question beside work that goes on, and that the operator may end instead of answering. UI thread only.
class Question
{
public:
    ~Question() { withdraw(); }

    // In place of what it has asked before. `answered` runs once, unless the question is withdrawn.
    void ask(const Message &message, std::function<void(const Answer &)> answered,
             Focus focus = Focus::Takes);
    void withdraw();

private:
    std::shared_ptr<std::function<void()>> m_takeAway; // what is on the screen
};

// Shows a box that leaves the other windows usable, and returns what takes it away unanswered. Without a hook
// the question goes the way of all messages.
using QuestionHook =
    std::function<std::function<void()>(const Message &, std::function<void(Answer)>, Focus focus)>;
void setQuestionHook(QuestionHook hook);

} // namespace platform
