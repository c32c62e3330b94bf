#pragma once

#include "platform/processes/plugin.h"

#include <mutex>

namespace engine::instruments {

template<typename Function>
struct LibraryEntry {
    const char *name;
};
#define LIBRARY_ENTRY(function)                                                                              \
    ::engine::instruments::LibraryEntry<decltype(function)>                                                  \
    {                                                                                                        \
#function                                                                                            \
    }

// The library through which another maker's instruments are reached. It is loaded by the first call that
// finds its file, and then for good: its threads and callbacks may outlive the last use. A new version counts
// from the next start. Calls come from the sweeps' threads and take turns; an error or a crash in one is its
// failure.
class InstrumentLibrary
{
public:
    explicit InstrumentLibrary(QString path) : m_path(std::move(path)) {}

    template<typename Function, typename... Arguments>
    Result<void> call(LibraryEntry<Function> entry, Arguments... arguments)
    {
        return callByName(entry.name,
                          [&](void *address) { return reinterpret_cast<Function *>(address)(arguments...); });
    }

    // For a function that answers through its last parameter.
    template<typename Answer, typename Function, typename... Arguments>
    Result<Answer> ask(LibraryEntry<Function> entry, Arguments... arguments)
    {
        Answer answer{};
        return call(entry, arguments..., &answer).map([&] { return answer; });
    }

private:
    Result<void> callByName(const char *name, const std::function<const char *(void *address)> &invoke);

    const QString m_path;
    std::mutex m_mutex;
    platform::Plugin m_library;
    bool m_isLoaded = false;
};

inline const char16_t *wideText(const QString &text)
{
    return reinterpret_cast<const char16_t *>(text.utf16());
}

} // namespace engine::instruments
