#pragma once

#include "records/numbers.h"

#include <array>
#include <cstddef>

// Records come in two layouts. Files and wires carry the packed one: no gaps, 8-bit texts. The front end's
// arrays ("VB" in the name) hold 16-bit texts and align numbers to their size, but to 4 at most.
// Fields may be misaligned: copy them, never bind a reference to them.
namespace records {

// Fixed texts without terminator. UTF-16 ones are bytes, since they may start at an odd offset.
template<std::size_t Characters>
using Text8 = std::array<char, Characters>;
template<std::size_t Characters>
using Text16 = std::array<std::byte, 2 * Characters>;

using TFileNameString = Text16<266>;
using TInfoString = Text16<258>;

} // namespace records
