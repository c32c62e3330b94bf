#pragma once

#include "engine/start/files/storedprocedure.h"

// Reading back what was sent to a board. The first difference is logged.
namespace engine::start {

bool VerifyProcedureDownload(int channel, const StoredProcedure &procedure);
bool VerifyStatusPoint(int channel, const records::chInfoType &point);

} // namespace engine::start
