#pragma once

#include "engine/api/link.h"

extern "C" {
#define EXPORT(result, name, parameters) result name parameters;
#include "engine/api/start.def"
#undef EXPORT
}
