/*
 * Shares long runs of numbers between plots, tables and threads without copying them.
 * GrowingNumbers appends to a block with room to spare, and soFar hands out a NumbersPtr to the
 * part filled by then. Later numbers go behind that part or into a new block, so what was handed
 * out stays as it was, and its NumbersPtr keeps the old block alive. NumberList is the bare view
 * inside and owns nothing.
 */
#pragma once

#include "platform/largeblock.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <stdexcept>
#include <vector>

namespace datamgmt {

// Numbers in one piece that never change.
template<typename T>
class NumberList
{
public:
    using value_type = T;
    using const_iterator = const T *;
    using iterator = const_iterator;
    using const_reference = const T &;

    NumberList() = default;
    // The memory must outlive the list; NumbersPtr sees to that with its owner.
    NumberList(const T *first, std::size_t size) : m_first(first), m_size(size) {}

    std::size_t size() const { return m_size; }
    bool empty() const { return m_size == 0; }
    const T *data() const { return m_first; }
    const T *begin() const { return m_first; }
    const T *end() const { return m_first + m_size; }
    const T &operator[](std::size_t index) const { return m_first[index]; }
    const T &at(std::size_t index) const
    {
        return index < m_size ? m_first[index] : throw std::out_of_range("NumberList");
    }
    const T &front() const { return at(0); }
    // In an empty list the index wraps round to the largest size_t, which `at` rejects with
    // out_of_range.
    const T &back() const { return at(m_size - 1); }

    // This copies every number.
    operator std::vector<T>() const { return {begin(), end()}; }
    friend bool operator==(const NumberList &one, const NumberList &other)
    {
        // Compares values, so a list with a NaN in it doesn't even equal itself.
        return std::ranges::equal(one, other);
    }
    friend bool operator==(const NumberList &one, const std::vector<T> &other)
    {
        return std::ranges::equal(one, other);
    }

private:
    const T *m_first = nullptr;
    std::size_t m_size = 0;
};

// Points to such a list and keeps it alive. A part of a list, or one that has grown since, costs no copy.
template<typename T>
class NumbersPtr
{
public:
    NumbersPtr() = default;
    template<typename Pointer>
    requires std::convertible_to<Pointer, std::shared_ptr<const std::vector<T>>> NumbersPtr(Pointer numbers)
        : m_list(numbers->data(), numbers->size()), m_owner(std::move(numbers))
    {}
    NumbersPtr(std::shared_ptr<const void> owner, NumberList<T> list)
        : m_list(list), m_owner(std::move(owner))
    {}

    const NumberList<T> &operator*() const { return m_list; }
    const NumberList<T> *operator->() const { return &m_list; }
    // Tells whether there is an owner, not whether there are numbers: an empty vector gives true.
    explicit operator bool() const { return m_owner != nullptr; }
    // The same place, whatever stands there.
    friend bool operator==(const NumbersPtr &one, const NumbersPtr &other)
    {
        return one.m_list.data() == other.m_list.data() && one.m_list.size() == other.m_list.size();
    }

    NumbersPtr part(std::size_t first, std::size_t count) const
    {
        // Nothing checks the bounds: first + count must not exceed the size. part(2, 3) shows the
        // numbers 2 to 4 and keeps the whole block alive.
        return {m_owner, {m_list.data() + first, count}};
    }

private:
    NumberList<T> m_list;
    std::shared_ptr<const void> m_owner;
};

// A list that grows at its end. What `soFar` hands out may be read on another thread meanwhile.
template<typename T>
class GrowingNumbers
{
public:
    std::size_t size() const { return m_size; }
    const T &operator[](std::size_t index) const { return m_block[index]; }

    // Memory costs nothing until it is used.
    void reserve(std::size_t capacity)
    {
        if (capacity <= m_capacity)
            return;
        const size_t bytes = capacity * sizeof(T);
        const std::shared_ptr<T[]> block = bytes < platform::largePageSize
                                               ? std::make_shared_for_overwrite<T[]>(capacity)
                                               : std::static_pointer_cast<T[]>(platform::largeBlock(bytes));
        // The old block is only read, never changed or freed here, because lists from soFar may
        // still point into it.
        std::copy_n(m_block.get(), m_size, block.get());
        m_block = block;
        m_capacity = capacity;
    }
    void append(T number)
    {
        // Room grows from 64 to 128, 256 and so on, so copying stays rare.
        if (m_size == m_capacity)
            reserve(std::max<std::size_t>(2 * m_capacity, 64));
        // Writes behind the end of every list handed out so far.
        m_block[m_size++] = number;
    }

    // m_size is a plain number, so this belongs on the thread that appends; the result may then go
    // to another.
    NumbersPtr<T> soFar() const { return {m_block, {m_block.get(), m_size}}; }

private:
    std::shared_ptr<T[]> m_block;
    std::size_t m_size = 0, m_capacity = 0;
};

} // namespace datamgmt
