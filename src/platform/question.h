#pragma once

#include "platform/messages.h"

namespace platform {

// A question beside work that goes on, and that the operator may end instead of answering. UI thread only.
class Question
{
public:
    ~Question() { withdraw(); }

    // In place of what it has asked before. `answered` runs once, unless the question is withdrawn.
    void ask(const Message &message, std::function<void(const Answer &)> answered);
    void withdraw();

private:
    std::shared_ptr<std::function<void()>> m_takeAway; // what is on the screen
};

// Shows a box that leaves the other windows usable, and returns what takes it away unanswered. Without a hook
// the question goes the way of all messages.
using QuestionHook = std::function<std::function<void()>(const Message &, std::function<void(Answer)>)>;
void setQuestionHook(QuestionHook hook);

} // namespace platform
