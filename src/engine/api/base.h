#pragma once

#include "records/forward.h"
#include "records/sharedtable.h"

#include <QtGlobal>

namespace engine {

// The shapes of the front end's callbacks.
using Callback = void (*)();
using TextCallback = void (*)(const char16_t *zeroTerminated);
using IndexCallback = void (*)(qint32 index);
using ModeCallback = void (*)(qint32 channel, qint32 modeCode);
using StartCheck = bool (*)(const qint32 *channels, qint32 count);

} // namespace engine

extern "C" {
#define EXPORT(result, name, parameters) result name parameters;
#include "engine/api/base.def"
#undef EXPORT
}
