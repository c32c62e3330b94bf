#pragma once

#include "platform/result.h"

#include <memory>

namespace platform {

// By the system's own name ("TvkTest32", "TvkTest32.dll") beside the running program, or by a path.
QString libraryPath(const QString &name);

// A shared library, opened at run time. Its code stays in memory for good: a call that it has posted to the
// UI thread, or a box that it has opened, may outlive the last copy.
class Library
{
public:
    static Result<Library> open(const QString &name);

    // Null when the library has no such entry.
    template<typename Function>
    Function *find(const char *name) const
    {
        return reinterpret_cast<Function *>(address(name));
    }

private:
    void *address(const char *name) const;

    std::shared_ptr<void> m_handle;
};

} // namespace platform
