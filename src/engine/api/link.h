#pragma once

#include "engine/api/base.h"

extern "C" {
#define EXPORT(result, name, parameters) result name parameters;
#include "engine/api/link.def"
#undef EXPORT
}
