#pragma once

#include <QByteArray>
#include <QtEndian>

#include <bit>
#include <cmath>
#include <optional>

// Values in 16-bit registers, each of which travels with its high byte first.
namespace chamber::modbus {

enum class FloatOrder { HighRegisterFirst, LowRegisterFirst };

inline QByteArray registerBytes(quint16 value)
{
    const quint16 wire = qToBigEndian(value);
    return {reinterpret_cast<const char *>(&wire), sizeof(wire)};
}

inline QByteArray floatBytes(float value, FloatOrder order)
{
    const auto bits = std::bit_cast<quint32>(value);
    const QByteArray high = registerBytes(quint16(bits >> 16)), low = registerBytes(quint16(bits));
    return order == FloatOrder::HighRegisterFirst ? high + low : low + high;
}

// Nothing when the reply has no such register, counted from 0, or none that is a number.
inline std::optional<quint16> registerAt(QByteArrayView data, int index)
{
    const qsizetype at = index * qsizetype(sizeof(quint16));
    if (index < 0 || data.size() < at + qsizetype(sizeof(quint16)))
        return std::nullopt;
    return qFromBigEndian<quint16>(data.data() + at);
}

inline std::optional<float> floatAt(QByteArrayView data, int index, FloatOrder order)
{
    const auto first = registerAt(data, index), second = registerAt(data, index + 1);
    if (!first || !second)
        return std::nullopt;
    const bool isHighFirst = order == FloatOrder::HighRegisterFirst;
    const quint32 high = isHighFirst ? *first : *second, low = isHighFirst ? *second : *first;
    const auto value = std::bit_cast<float>(high << 16 | low);
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

} // namespace chamber::modbus
