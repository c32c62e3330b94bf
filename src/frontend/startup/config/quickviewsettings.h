#pragma once

#include "platform/result.h"

// state().quickView and System.ini. Both bring the fixed scales of state().QuickTraces up to date.
namespace frontend {

// Also releases every latched band.
Result<void> LoadQuickViewData();
Result<void> StoreQuickViewData();

void releaseLatchedBands();

} // namespace frontend
