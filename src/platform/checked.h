/*
 * Wraps a standard container so that operator[] checks its index before the container sees it.
 * Iterators, data() and access through a reference to the base stay unchecked, since nothing here
 * is virtual.
 */
#pragma once

#include <QtGlobal>

#include <vector>

// Arrays whose index comes from outside: a wrong one throws std::out_of_range.
namespace platform {

[[noreturn]] void throwBadIndex(qsizetype index, qsizetype size);

template<typename Container>
class Checked : public Container
{
public:
    using Container::Container;
    using Container::operator=;

    int count() const { return int(this->size()); }
    // A negative index turns into a huge unsigned number, so one comparison covers both ends: -1
    // fails just as size() does.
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

} // namespace platform
