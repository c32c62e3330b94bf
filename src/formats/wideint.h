#pragma once

#include <QtGlobal>

#include <utility>

// The boards' charge and energy integrators are wider than 64 bits: little-endian two's complement.
namespace formats {

#pragma pack(push, 1)

struct T80Bit {
    quint64 Lo;
    quint16 Hi;
    bool operator==(const T80Bit &) const = default;
};

struct T96Bit {
    quint64 Lo;
    quint32 Hi;
    bool operator==(const T96Bit &) const = default;
};

#pragma pack(pop)

static_assert(sizeof(T80Bit) == 10 && sizeof(T96Bit) == 12);

constexpr bool countsEnergyIn80Bits(int systemType)
{
    return systemType == 0 || (systemType >= 4 && systemType <= 6);
}

// A status record's energy, which is below 0 in a step that counts down. The other boards have its low part
// alone.
constexpr std::pair<quint64, quint16> energyIn(T80Bit counter, int systemType)
{
    const quint16 sign = qint64(counter.Lo) < 0 ? 0xFFFF : 0;
    return {counter.Lo, countsEnergyIn80Bits(systemType) ? counter.Hi : sign};
}

double Int80ToDouble(T80Bit value);
double Int80PartsToDouble(quint64 lo, quint16 hi);
double Int96ToDouble(T96Bit value);

// All of these wrap.
T80Bit Negate80(T80Bit value);
T96Bit Negate96(T96Bit value);
T80Bit Add80(T80Bit a, T80Bit b);
T80Bit Sub80(T80Bit a, T80Bit b);
T80Bit Sub80Parts(quint64 aLo, quint16 aHi, quint64 bLo, quint16 bHi);

} // namespace formats
