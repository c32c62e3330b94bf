#pragma once

#include "engine/api/start.h"

extern "C" {
#define EXPORT(result, name, parameters) result name parameters;
#include "engine/api/exec.def"
#undef EXPORT
}
