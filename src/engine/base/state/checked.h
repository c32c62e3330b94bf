#pragma once

#include "platform/checked.h"

// The engine indexes its arrays with numbers from the front end, from files and from the wire. Whoever has a
// sensible answer to a wrong one asks `has` first; one that slips through throws, and `guarded` reports it.
namespace engine::base {

using platform::Array;
using platform::Checked;
using platform::throwBadIndex;

// As std::span, but also of records that are only declared.
template<typename T>
class Stretch
{
public:
    using value_type = T;

    Stretch() = default;
    Stretch(T *first, std::size_t size) : m_first(first), m_size(size) {}

    T *data() const { return m_first; }
    std::size_t size() const { return m_size; }
    bool empty() const { return m_size == 0; }
    T *begin() const { return m_first; }
    T *end() const { return m_first + m_size; }
    T &operator[](std::size_t index) const { return m_first[index]; }

private:
    T *m_first = nullptr;
    std::size_t m_size = 0;
};

// An array of the front end; empty until it is bound.
template<typename T>
using BoundArray = Checked<Stretch<T>>;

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
