#include "platform/processes/plugin.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/posix.h"
#include "platform/processes/programs.h"

#include <dlfcn.h>
#include <link.h>

namespace platform {
namespace {

// A crash amid a load keeps the system's loader locked for all other threads.
Result<void> tryToLoad(const QString &path)
{
    constexpr std::chrono::seconds patience(10);
    return runProgram("TvkTryLibrary", {nativePath(path)}, patience)
        .and_then([](bool isSound) -> Result<void> {
            if (!isSound)
                return failure("The library crashes or hangs while it is loaded.");
            return {};
        });
}

std::span<const std::byte> codeOf(void *handle)
{
    link_map *map = nullptr;
    dl_find_object found = {};
    if (::dlinfo(handle, RTLD_DI_LINKMAP, &map) != 0 || ::_dl_find_object(map->l_ld, &found) != 0)
        return {};
    return {static_cast<const std::byte *>(found.dlfo_map_start),
            static_cast<const std::byte *>(found.dlfo_map_end)};
}

} // namespace

Result<void> Plugin::load(const QString &path, Lifetime lifetime)
{
    // The loader answers a name that it knows with the module it has, and some modules never leave it.
    const QString unique = path + u'.' + QString::fromLatin1(posix::uniqueName());
    const Result<void> loaded = unload()
                                    .and_then([&] { return copyFile(path, unique); })
                                    .and_then([&] { return tryToLoad(unique); })
                                    .and_then([&] { return open(unique, lifetime); });
    (void)removeFile(unique);
    return loaded;
}

Result<void> Plugin::open(const QString &path, Lifetime lifetime)
{
    const QByteArray name = posix::encodedPath(path);
    const int flags = RTLD_NOW | RTLD_LOCAL | (lifetime == Lifetime::ForGood ? RTLD_NODELETE : 0);
    if (callProtected([&] { m_handle = ::dlopen(name.constData(), flags); }) != CallEnd::Returned)
        return failure("The library crashed while it was loaded.");
    if (!m_handle)
        return failure(QString::fromUtf8(::dlerror()));
    m_code = codeOf(m_handle);
    return {};
}

Result<void> Plugin::unload()
{
    void *const handle = std::exchange(m_handle, nullptr);
    // A library that was left amid its work may well abort as it is freed, where nothing can leave it. It
    // stays.
    if (!handle || std::exchange(m_worstEnd, CallEnd::Returned) == CallEnd::Left)
        return {};
    int error = 0;
    if (callProtected([&] { error = ::dlclose(handle); }) != CallEnd::Returned)
        return failure("The library crashed while it was freed.");
    if (error != 0)
        return failure(QString::fromUtf8(::dlerror()));
    return {};
}

CallEnd Plugin::call(const std::function<void()> &entry, std::chrono::seconds patience)
{
    const CallEnd end = callProtected(entry, {m_code, patience});
    if (end > m_worstEnd)
        m_worstEnd = end;
    return end;
}

void *Plugin::address(const char *name) const
{
    return m_handle ? ::dlsym(m_handle, name) : nullptr;
}

} // namespace platform
