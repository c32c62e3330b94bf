#pragma once

#include <QByteArray>

#include <numeric>
#include <optional>

// Hexadecimal texts and check bytes, as the text protocols of the main link have them.
namespace chamber::frames {

inline QByteArray hex(quint32 value, int digits)
{
    return QByteArray::number(value, 16).toUpper().rightJustified(digits, '0').right(digits);
}

// Four digits from `at` on; nothing where the reply is shorter or has others.
inline std::optional<quint16> wordAt(const QByteArray &reply, qsizetype at)
{
    const QByteArray digits = reply.mid(at, 4);
    const auto isDigit = [](char sign) {
        return (sign >= '0' && sign <= '9') || (sign >= 'A' && sign <= 'F');
    };
    if (digits.size() != 4 || !std::ranges::all_of(digits, isDigit))
        return std::nullopt;
    return digits.toUShort(nullptr, 16);
}

inline QByteArray decimal(int number, int digits)
{
    return QByteArray::number(number).rightJustified(digits, '0');
}

inline quint32 sumOf(const QByteArray &bytes)
{
    return std::accumulate(bytes.begin(), bytes.end(), 0u,
                           [](quint32 sum, char byte) { return sum + quint8(byte); });
}

// The exclusive or of all bytes, as two digits.
inline QByteArray blockCheck(const QByteArray &bytes)
{
    return hex(std::accumulate(bytes.begin(), bytes.end(), quint8(0),
                               [](quint8 check, char byte) { return quint8(check ^ quint8(byte)); }),
               2);
}

// Whether the check over the first `length` bytes follows them.
inline bool hasBlockCheck(const QByteArray &reply, qsizetype length)
{
    return reply.size() >= length + 2 && reply.mid(length, 2) == blockCheck(reply.first(length));
}

} // namespace chamber::frames
