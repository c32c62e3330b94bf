#pragma once

#include "autotest/autotest.h"
#include "platform/processes/library.h"

namespace frontend {

// An entry of the auto-test library, which is opened at the first call. Null without the library or the
// entry.
template<typename Function>
Function *autoTestEntry(const char *name)
{
    static const auto library = platform::Library::open(autotest::libraryName);
    return library ? library->template find<Function>(name) : nullptr;
}

} // namespace frontend
