#pragma once

#include "engine/dialogs/starts/startsheet.h"

namespace engine::dialogs {

// On the current printer, under one line of heading.
Result<void> printSheet(const StartSheet &sheet, const QString &heading);

} // namespace engine::dialogs
