#pragma once

#include "engine/start/compiler/target.h"
#include "platform/result.h"

namespace engine::start {

class DataFile;

// The channel as it was when it recorded the last section, without the settings. Another one may go on with
// the test.
Result<CompileTarget> recorderOf(const DataFile &file);

} // namespace engine::start
