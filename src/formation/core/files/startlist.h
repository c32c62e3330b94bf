#pragma once

#include "formation/core/files/commandfiles.h"
#include "formation/core/settings.h"

namespace formation {

// The cells of a tray that has its formation file but no command files yet: what a shell that ends in between
// leaves for the next one. `fileName` is that of the formation file.
Result<void> storeStartList(const QString &systemFolder, const QString &fileName,
                            const std::vector<CellStart> &cells);
void removeStartList(const QString &systemFolder, const QString &fileName);
// Without those that have started nevertheless.
std::vector<CellStart> readStartList(const TShellSettings &settings, const QString &fileName);

} // namespace formation
