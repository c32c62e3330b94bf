#pragma once

#include "formation/core/settings.h"
#include "formats/formation/systemlayout.h"

#include <functional>
#include <optional>

namespace formation {

struct ShellStart {
    TShellSettings settings;
    formats::TSystemLayout layout;
};

// What the shell needs before it can run: folders, the files of a new system, settings and a layout that is
// sound. Each problem goes to `show`. Nothing when the program has to end.
std::optional<ShellStart> prepareShell(const formats::RootConfig &installation,
                                       const std::function<void(const QString &problem)> &show);

} // namespace formation
