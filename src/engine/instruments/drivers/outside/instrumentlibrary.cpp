#include "engine/instruments/drivers/outside/instrumentlibrary.h"

#include "platform/processes/plugin.h"

namespace engine::instruments {

Result<void> InstrumentLibrary::callByName(const char *name,
                                           const std::function<const char *(void *address)> &invoke)
{
    const std::scoped_lock lock(m_mutex);
    if (!m_library) {
        Result<platform::Library> opened = platform::Library::open(m_path);
        if (!opened)
            return failure(opened.error());
        m_library = std::move(*opened);
    }
    void *address = m_library->find<void>(name);
    if (!address)
        return failure(QString("The library \"%1\" has no function %2.").arg(m_path, name));

    const char *error = nullptr;
    if (!platform::callProtected([&] { error = invoke(address); }))
        return failure(QString("The library \"%1\" has crashed in %2.").arg(m_path, name));
    if (error)
        return failure(QString::fromUtf8(error));
    return {};
}

} // namespace engine::instruments
