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

struct ChargeAndEnergy {
    qint64 amp_ticks = 0;
    T80Bit watt_ticks{};
};

// For boards that may keep no high word: where the charge doesn't bear it out, the low part alone counts.
std::pair<quint64, quint16> energyByCharge(ChargeAndEnergy counters);

// A status record's energy, which is below 0 in a step that counts down.
inline std::pair<quint64, quint16> energyIn(ChargeAndEnergy counters, int systemType)
{
    const bool countsIn80Bits = systemType == 0 || (systemType >= 4 && systemType <= 6);
    return countsIn80Bits ? std::pair(quint64(counters.watt_ticks.Lo), quint16(counters.watt_ticks.Hi))
                          : energyByCharge(counters);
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
