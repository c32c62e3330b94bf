#pragma once

#include "platform/files/inifile.h"
#include "platform/network/socket.h"

#include <optional>
#include <vector>

// IPBrd.cfg: which boards of a tester are reached by UDP. The others are on raw Ethernet.
namespace boards {

// By board number, of all kinds. Leaves every key in the file, so that it can be edited.
std::vector<std::optional<platform::Endpoint>> takeUdpAddresses(platform::IniFile &ini, int boards);

} // namespace boards
