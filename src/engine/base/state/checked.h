#pragma once

#include "platform/checked.h"

#include <span>

// The engine indexes its arrays with numbers from the front end, from files and from the wire. Whoever has a
// sensible answer to a wrong one asks `has` first; one that slips through throws, and `guarded` reports it.
namespace engine::base {

using platform::Array;
using platform::Checked;
using platform::throwBadIndex;

// An array of the front end; empty until it is bound.
template<typename T>
using BoundArray = Checked<std::span<T>>;

// A single variable of the front end.
template<typename T>
class Bound
{
public:
    Bound(T *variable = nullptr) : m_variable(variable) {}

    explicit operator bool() const { return m_variable; }
    T *operator->() const { return &**this; }

    T &operator*() const
    {
        if (!m_variable) [[unlikely]]
            throwBadIndex(0, 0);
        return *m_variable;
    }

private:
    T *m_variable;
};

} // namespace engine::base
