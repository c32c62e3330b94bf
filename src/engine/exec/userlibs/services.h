#pragma once

#include "engine/base/unit.h"
#include "engine/exec/userlibs/trevik_userlib.h"

// What libraries may call in the engine.
namespace engine::exec {

Unit &libraryServicesUnit();

const TUserDllCallbacks &userDllCallbacks();
const TQsciCallbacks &qsciCallbacks();

TMessageProc ReportUserMessage;
TSmbWriteProc DllQueueSmbWrite;

} // namespace engine::exec
