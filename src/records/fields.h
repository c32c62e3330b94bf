#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// Records come in two layouts. Files and wires carry the packed one: no gaps, 8-bit texts. The front end's
// arrays ("VB" in the name) hold 16-bit texts and align numbers to their size, but to 4 at most.
// Fields may be misaligned: copy them, never bind a reference to them.
namespace records {

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;

using DateTime = double; // days since 30 December 1899
using FilePointer = i32; // the byte at offset k has pointer k + 1; 0 means absent

using WordBool = i16;
inline constexpr WordBool wordTrue = -1;

constexpr WordBool wordBool(bool value)
{
    return value ? wordTrue : WordBool(0);
}

// Fixed texts without terminator. UTF-16 ones are bytes, since they may start at an odd offset.
template<std::size_t Characters>
using Text8 = std::array<char, Characters>;
template<std::size_t Characters>
using Text16 = std::array<std::byte, 2 * Characters>;

using TFileNameString = Text16<266>;
using TInfoString = Text16<258>;

} // namespace records
