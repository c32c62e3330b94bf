/*
 * Holds the one loaded engine library and looks up exports in it by name; nothing resolves before
 * attach() has set the flag or after detach() has cleared it.
 */
#include "frontend/startup/engine/dll.h"

#include "platform/processes/library.h"

#include <stdexcept>

namespace frontend::dll {
namespace {

platform::Library library;

} // namespace

bool attached = false;

Result<void> attach()
{
    return platform::Library::open("TvkTest32").map([](platform::Library opened) {
        library = std::move(opened);
        // Set before LibraryAttach, which is looked up through addressOf too and would throw.
        attached = true;
        LibraryAttach();
    });
}

void detach()
{
    if (!attached)
        return;
    // For the same reason the flag falls only after this call.
    LibraryDetach();
    attached = false;
}

void *addressOf(const char *name)
{
    if (!attached)
        throw std::logic_error(std::string(name) + " was called while the engine was not attached.");
    return reinterpret_cast<void *>(library.find<void()>(name));
}

void throwMissing(const char *name)
{
    throw std::runtime_error(std::string("The library TvkTest32 has no ") + name
                             + ". Install the library that came with this program.");
}

} // namespace frontend::dll
