#pragma once

#include <cstdint>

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

using Color = u32; // 0x00BBGGRR

using WordBool = i16;
inline constexpr WordBool wordTrue = -1;

constexpr WordBool wordBool(bool value)
{
    return value ? wordTrue : WordBool(0);
}

} // namespace records
