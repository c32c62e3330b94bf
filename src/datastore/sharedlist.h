#pragma once

#include "platform/largeblock.h"

#include <QtGlobal>

#include <functional>
#include <memory>
#include <vector>

namespace datastore {

// A list that only grows, in blocks that its copies share. A copy costs a pointer a block and may be read on
// another thread while the original grows: nothing that a copy can see is written again.
// Only the original may be appended to.
template<typename T, size_t blockSize = 4096>
class SharedList
{
public:
    qsizetype size() const { return m_size; }
    bool isEmpty() const { return m_size == 0; }
    const T &operator[](qsizetype index) const
    {
        return m_blocks[size_t(index) / blockSize][size_t(index) % blockSize];
    }
    const T &last() const { return (*this)[m_size - 1]; }

    void append(const T &item)
    {
        const size_t place = size_t(m_size++) % blockSize;
        if (place == 0)
            m_blocks.push_back(newBlock());
        m_blocks.back()[place] = item;
    }

    // How many items have a key of at most `limit`. The keys ascend.
    template<typename Key>
    qsizetype countUpTo(qint64 limit, Key key) const
    {
        qsizetype low = 0, high = m_size;
        while (low < high) {
            const qsizetype middle = (low + high) / 2;
            if (qint64(std::invoke(key, (*this)[middle])) <= limit)
                low = middle + 1;
            else
                high = middle;
        }
        return low;
    }

private:
    std::shared_ptr<T[]> newBlock() const
    {
        constexpr size_t bytes = blockSize * sizeof(T);
        if constexpr (std::is_trivial_v<T> && bytes >= platform::largePageSize) {
            const std::shared_ptr<void> block = platform::largeBlock(bytes);
            if (m_blocks.size() > 1) // a long list will most likely fill it
                platform::fetchPagesAhead(block, bytes);
            return std::static_pointer_cast<T[]>(block);
        } else {
            return std::make_unique_for_overwrite<T[]>(blockSize);
        }
    }

    std::vector<std::shared_ptr<T[]>> m_blocks;
    qsizetype m_size = 0;
};

// For what there is one of for every record. Whatever T's size, a block is whole large pages.
template<typename T>
using LongList = SharedList<T, platform::largePageSize / (sizeof(T) & -sizeof(T))>;

} // namespace datastore
