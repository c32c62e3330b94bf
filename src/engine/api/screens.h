#pragma once

#include "engine/api/link.h"
#include "records/screens.h"

extern "C" {
#define EXPORT(result, name, parameters) result name parameters;
#include "engine/api/screens.def"
#undef EXPORT
}
