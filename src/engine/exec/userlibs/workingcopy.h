#pragma once

#include "platform/result.h"

// A channel never runs a library's own file, but a copy in a numbered folder.
namespace engine::exec {

// `store` is a folder of the system.
QString workingFolder(QStringView store, int channel);
QString withLibraryExtension(const QString &path);

// The copy takes the place of the libraries in the folder. Returns its path.
Result<QString> makeWorkingCopy(const QString &source, const QString &folder);

} // namespace engine::exec
