#pragma once

#include "platform/result.h"

#include <atomic>
#include <memory>
#include <span>

namespace platform {

// A block that all programs of the system reach under one name; letter case is ignored. It starts as
// zeros whenever no program has it open, also after a crash, and stays open until the last copy is gone.
class SharedMemory
{
public:
    // A block that others have opened with a smaller size grows.
    static Result<SharedMemory> open(const QString &name, qsizetype size);

    bool isNew() const { return m_isNew; } // nobody else had it open
    std::span<char> bytes() const { return {m_start.get(), m_size}; }

    // `offset` lies inside the block and is a multiple of the word's size.
    template<typename Word>
    requires std::atomic_ref<Word>::is_always_lock_free std::atomic_ref<Word> wordAt(size_t offset)
    const
    {
        if (offset >= m_size || m_size - offset < sizeof(Word) || offset % sizeof(Word) != 0)
            qFatal("No word of shared memory lies at offset %zu.", offset);
        return std::atomic_ref(*reinterpret_cast<Word *>(m_start.get() + offset));
    }

private:
    std::shared_ptr<char> m_start;
    size_t m_size = 0;
    bool m_isNew = false;
};

} // namespace platform
