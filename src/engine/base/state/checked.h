#pragma once

#include <QtGlobal>

#include <span>
#include <vector>

// The engine indexes its arrays with numbers from the front end, from files and from the wire. Whoever has a
// sensible answer to a wrong one asks `has` first; one that slips through throws, and `guarded` reports it.
namespace engine::base {

[[noreturn]] void throwBadIndex(qsizetype index, qsizetype size);

template<typename Container>
class Checked : public Container
{
public:
    using Container::Container;
    using Container::operator=;

    int count() const { return int(this->size()); }
    bool has(qsizetype index) const { return std::size_t(index) < this->size(); }

    auto &operator[](qsizetype index) { return Container::operator[](checked(index)); }
    auto &operator[](qsizetype index) const { return Container::operator[](checked(index)); }

private:
    std::size_t checked(qsizetype index) const
    {
        if (!has(index)) [[unlikely]]
            throwBadIndex(index, count());
        return std::size_t(index);
    }
};

template<typename T>
using Array = Checked<std::vector<T>>;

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
