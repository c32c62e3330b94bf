#pragma once

#include "platform/result.h"

#include <coroutine>
#include <utility>

namespace engine::link {

// For `co_await`: the board needs a moment, and others may be served.
struct Rest {
};

// Work on one channel's board, written from top to bottom, that can take turns with work on other boards.
// `co_await` runs a part of it and gives the part's result.
class BoardWork
{
public:
    struct promise_type;

private:
    using Handle = std::coroutine_handle<promise_type>;

    struct Part {
        BoardWork &work;

        bool await_ready() const noexcept { return false; }
        void await_suspend(Handle whole) const noexcept { whole.promise().part = &work; }
        Result<void> await_resume() const { return work.result(); }
    };

public:
    struct promise_type {
        Result<void> result = failure("It was not finished.");
        BoardWork *part = nullptr;

        BoardWork get_return_object() { return BoardWork(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() const noexcept { return {}; }
        std::suspend_always final_suspend() const noexcept { return {}; }
        std::suspend_always await_transform(Rest) const noexcept { return {}; }
        Part await_transform(BoardWork &&work) const noexcept { return {work}; }
        void return_value(Result<void> value) { result = std::move(value); }
        void unhandled_exception() const { throw; }
    };

    BoardWork(BoardWork &&other) noexcept : m_handle(std::exchange(other.m_handle, {})) {}
    ~BoardWork()
    {
        if (m_handle)
            m_handle.destroy();
    }
    BoardWork(const BoardWork &) = delete;
    BoardWork &operator=(const BoardWork &) = delete;

    // Goes on up to the next rest. Returns false when the work is over.
    bool advance()
    {
        if (BoardWork *part = m_handle.promise().part; part && part->advance())
            return true;
        m_handle.promise().part = nullptr;
        m_handle.resume();
        return !m_handle.done();
    }

    const Result<void> &result() const { return m_handle.promise().result; }

    // Does the rest without a turn for other boards: the next request waits for the end of each rest.
    Result<void> finish()
    {
        while (advance()) {
        }
        return result();
    }

private:
    explicit BoardWork(Handle handle) : m_handle(handle) {}

    Handle m_handle;
};

} // namespace engine::link
