#pragma once

#include "platform/messages.h"
#include "platform/result.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <deque>
#include <stdexcept>

QT_BEGIN_NAMESPACE
void PrintTo(const QString &text, std::ostream *out);
void PrintTo(const QByteArray &bytes, std::ostream *out);
QT_END_NAMESPACE

namespace test {

// The value; a failure ends the test with its sentence.
template<typename T>
T must(Result<T> result)
{
    if (!result)
        throw std::runtime_error(result.error().toStdString());
    if constexpr (!std::is_void_v<T>)
        return std::move(*result);
}

// Writes a file and the folders above it; returns the path.
QString putFile(const QString &path, QByteArrayView content);
QByteArray contentOf(const QString &path);

// Processes events until the condition holds; false when the time ran out.
bool eventually(const std::function<bool()> &condition,
                std::chrono::milliseconds limit = std::chrono::seconds(20));
void processEventsFor(std::chrono::milliseconds time);

// Sits before the screen while it lives: notes every message and gives the prepared answers in turn,
// after them each message's first button.
class Operator
{
public:
    Operator();
    ~Operator();
    Q_DISABLE_COPY_MOVE(Operator)

    void willAnswer(platform::Button button, const QString &input = {})
    {
        m_answers.push_back({button, input});
    }
    const QStringList &seen() const { return m_seen; }

private:
    platform::MessageHook m_previous;
    std::deque<platform::Answer> m_answers;
    QStringList m_seen;
};

} // namespace test
