#pragma once

#include "formats/fra/frafile.h"

#include <optional>
#include <vector>

// The FRA files and analyzers of this installation.
namespace editor {

// Nothing when the analyzers are of different kinds.
std::optional<formats::FraType> systemFraType();
// Of an NG system's first analyzer, from FRASettings.cfg; `None` on any other system.
Result<formats::FraType> firstUnitType();

// A step names its file without the folder, and the tester looks in this one alone.
Result<void> checkIsInFraFolder(const QString &path);

Result<formats::FraFile> readFraFile(const QString &path);

struct FraListEntry {
    QString fileName, comment;
};
std::vector<FraListEntry> listFraFiles(); // capitals first

// A reference to the experiment in a project folder of the ModuLab's software.
Result<formats::ModuLabImport> importFrom(const QString &folder);

} // namespace editor
