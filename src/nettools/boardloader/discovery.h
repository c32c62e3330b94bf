#pragma once

#include "nettools/boardloader/system.h"
#include "nettools/boardloader/uploader.h"

#include <functional>

namespace boardloader {

// Pings the addresses at which the configuration expects boards, asks who is there, and tells the log.
// Returns the boards that wait in their boot loaders. `between` runs after each address.
std::vector<UploadOrder> DiscoverBoards(const TTrevikSystem &system, const HardwareConfig &config,
                                        const Pace &pace, Log &log, const std::function<void()> &between);

} // namespace boardloader
