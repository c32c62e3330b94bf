#pragma once

#include "engine/start/request/objection.h"

// The names in a request become paths: none may lead out of its folder.
namespace engine::start {

Checked checkProcedureName(const QString &name);
// Also the name of a waveform that is called like a procedure.
Checked checkCalledName(const QString &name);
Checked checkRegimeName(const QString &name);

Checked checkTestName(const QString &name);
Checked checkNameIsUnique(const QString &name);

bool asksForRandomName(const QString &name);

} // namespace engine::start
