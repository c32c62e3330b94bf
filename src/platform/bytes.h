/*
 * Views plain records and numbers as raw bytes and reads them back out of byte arrays. Nothing is
 * converted, which is why the byte order is checked at compile time.
 */
#pragma once

#include <QByteArrayView>

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>
#include <type_traits>

namespace platform {

static_assert(std::endian::native == std::endian::little,
              "Files and wires are little-endian, as the records are");

template<typename T>
concept Record = std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>;

// The view owns nothing: it is good only as long as the record lives.
template<Record T>
QByteArrayView bytesOf(const T &record)
{
    return {reinterpret_cast<const char *>(&record), qsizetype(sizeof(T))};
}

template<Record T>
std::span<char> writableBytesOf(T &record)
{
    return {reinterpret_cast<char *>(&record), sizeof(T)};
}

// The record or number at `offset`. Whatever lies outside `bytes` reads as zero.
template<Record T>
T valueAt(QByteArrayView bytes, qsizetype offset = 0)
{
    T value{};
    if (offset < 0 || offset >= bytes.size())
        return value;
    // A value cut off by the end keeps zeros in its upper bytes: a 4-byte number at offset 6 of 8
    // bytes gets its two lower bytes only.
    if (const qsizetype left = bytes.size() - offset; left >= qsizetype(sizeof(T)))
        std::memcpy(writableBytesOf(value).data(), bytes.data() + offset, sizeof(T));
    else
        std::copy_n(bytes.data() + offset, left, writableBytesOf(value).data());
    return value;
}

} // namespace platform
