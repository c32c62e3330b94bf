/*
 * Loads another maker's library at the first call and runs its functions by name, one at a time,
 * turning a missing file or function, a crash or an error text into a failed Result.
 */
#include "engine/instruments/drivers/outside/instrumentlibrary.h"

namespace engine::instruments {

Result<void> InstrumentLibrary::callByName(const char *name,
                                           const std::function<const char *(void *address)> &invoke)
{
    using platform::Plugin;
    constexpr std::chrono::seconds anyTime(0); // a sweep has its own patience
    const std::scoped_lock lock(m_mutex);
    if (!m_isLoaded) {
        if (const Result<void> loaded = m_library.load(m_path, Plugin::Lifetime::ForGood); !loaded)
            return failure(QString("Cannot load the library \"%1\": %2").arg(m_path, loaded.error()));
        // Set only after success, so a failed load is tried again at the next call.
        m_isLoaded = true;
    }
    void *address = m_library.find<void>(name);
    if (!address)
        return failure(QString("The library \"%1\" has no function %2.").arg(m_path, name));

    // Null after the call means success; otherwise it is the library's own error text.
    const char *error = nullptr;
    if (m_library.call([&] { error = invoke(address); }, anyTime) != platform::CallEnd::Returned)
        return failure(QString("The library \"%1\" has crashed in %2.").arg(m_path, name));
    if (error)
        return failure(QString::fromUtf8(error));
    return {};
}

} // namespace engine::instruments
