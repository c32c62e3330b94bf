#pragma once

#include "engine/base/state/checked.h"
#include "engine/base/unit.h"
#include "platform/result.h"

#include <QStringList>

namespace engine::link {

Unit &userFunctionsUnit();

// For each channel the file name of its user library in the system's folder TvkUserFunctions; empty for none.
base::Array<QString> &userFunctionNames();

// Reads UserFunctions.cfg, which has a line for each channel. A library that isn't there is not taken.
Result<void> LoadUserFunctions();
// The libraries take effect once they are in the file.
Result<void> StoreUserFunctions(const base::Array<QString> &libraries);

QStringList installedUserLibraries();

} // namespace engine::link
