#pragma once

#include <QString>

#include <tl/expected.hpp>

#include <vector>

namespace engine::start {

// Why a procedure is not compiled or a channel not started.
struct Refusal {
    std::vector<int> events; // system events of type 1, in the order in which they are to be logged
    int step = 0;            // their first number
    int detail = 0;          // their second
    QString name;            // their short text
    QString sentence;        // what the operator must know beyond the texts of the events

    // The same refusal, with the event of the routine that passes it on.
    [[nodiscard]] Refusal followedBy(int event) const
    {
        Refusal result = *this;
        result.events.push_back(event);
        return result;
    }
};

template<typename T>
using Refusable = tl::expected<T, Refusal>;

inline tl::unexpected<Refusal> refusal(int event, QString sentence = {})
{
    return tl::unexpected(Refusal{.events = {event}, .sentence = std::move(sentence)});
}

// For what has no event of its own.
inline tl::unexpected<Refusal> refusal(QString sentence)
{
    return tl::unexpected(Refusal{.sentence = std::move(sentence)});
}

inline tl::unexpected<Refusal> refusal(const Refusal &cause, int event)
{
    return tl::unexpected(cause.followedBy(event));
}

} // namespace engine::start
