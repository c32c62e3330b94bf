#pragma once

#include "engine/exec/supervision/pass.h"

#include <optional>

// While a board hands out what it has stored, its memory tells where a channel is.
namespace engine::exec {

// Asks the board's memory for the channel's present status. Nothing if the channel has left the step since
// the reading that the pass looks at, also if it has come back to it, if it stands, or while that can't be
// known.
std::optional<records::VBchInfoType> askForStatusInVisit(Pass &pass);

} // namespace engine::exec
