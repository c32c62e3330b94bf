#pragma once

#include "engine/base/unit.h"

// The exports by which the front end asks about its PC: disks, archive, operating system, screen saver.
namespace engine::base {

Unit &computerUnit();

} // namespace engine::base
