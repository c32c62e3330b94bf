/*
 * Turns a name into the path of a shared library, loads it and looks up its entries; copies share
 * one handle.
 */
#include "platform/processes/library.h"

#include "platform/files/paths.h"
#include "platform/posix.h"

#include <dlfcn.h>

namespace platform {

QString libraryPath(const QString &name)
{
    if (fileNameOf(name) != name)
        return name;
    // Both "TvkTest32" and "TvkTest32.dll" lead to "libTvkTest32.so".
    const bool hasExtension = name.endsWith(u".dll", Qt::CaseInsensitive);
    return programFolder() + "/lib" + (hasExtension ? baseNameOf(name) : name) + ".so";
}

Result<Library> Library::open(const QString &name)
{
    // RTLD_NOW makes a missing symbol fail here, not at the first call that needs it.
    void *handle =
        ::dlopen(posix::encodedPath(libraryPath(name)).constData(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (!handle)
        return failure(
            QString("Cannot load the library \"%1\": %2.").arg(name, QString::fromUtf8(::dlerror())));
    Library library;
    library.m_handle = std::shared_ptr<void>(handle, ::dlclose);
    return library;
}

void *Library::address(const char *name) const
{
    return m_handle ? ::dlsym(m_handle.get(), name) : nullptr;
}

} // namespace platform
