/*
 * Adds, negates and converts integers of 80 and 96 bits, kept as a low word of 64 bits and a high
 * word with the sign. One template serves both widths, and subtraction adds the negated value.
 * energyByCharge looks for a high word with which the energy fits the charge.
 */
#include "formats/wideint.h"

#include <algorithm>
#include <type_traits>

namespace formats {
namespace {

template<typename Wide>
Wide negated(Wide value)
{
    // The 1 added to the low word carries only if that word is 0, since ~0 + 1 wraps to 0.
    return {~value.Lo + 1, decltype(value.Hi)(~value.Hi + (value.Lo == 0 ? 1 : 0))};
}

template<typename Wide>
double toDouble(Wide value)
{
    const auto magnitude = [](Wide positive) { return double(positive.Hi) * 0x1p64 + double(positive.Lo); };
    const bool negative = std::make_signed_t<decltype(value.Hi)>(value.Hi) < 0;
    // The magnitude is taken first, so that -1, with all bits set, becomes exactly -1.0 and not a
    // difference of huge rounded numbers.
    return negative ? -magnitude(negated(value)) : magnitude(value);
}

// In one direction each count of charge brings at most 65535 of energy.
bool bearsOut(qint64 charge, T80Bit energy)
{
    constexpr double beyondAnyVoltage = 0x1p16;
    const double ticks = toDouble(energy), limit = beyondAnyVoltage * double(charge);
    return std::min(limit, 0.0) <= ticks && ticks <= std::max(limit, 0.0);
}

} // namespace

std::pair<quint64, quint16> energyByCharge(ChargeAndEnergy counters)
{
    const auto &[charge, energy] = counters;
    const quint64 low = energy.Lo;
    constexpr quint16 belowZero = 0xFFFF;
    // First the high word as counted, then the one that the charge's sign implies. A charge of 10
    // bears out 0 to 655360, one of -10 the same below 0.
    for (const quint16 high : {quint16(energy.Hi), charge > 0 ? quint16(0) : belowZero}) {
        if (bearsOut(charge, {low, high}))
            return {low, high};
    }
    // What was charged and discharged in turn leaves little.
    return {low, qint64(low) < 0 ? belowZero : 0};
}

double Int80ToDouble(T80Bit value)
{
    return toDouble(value);
}

double Int80PartsToDouble(quint64 lo, quint16 hi)
{
    return toDouble(T80Bit{lo, hi});
}

double Int96ToDouble(T96Bit value)
{
    return toDouble(value);
}

T80Bit Negate80(T80Bit value)
{
    return negated(value);
}

T96Bit Negate96(T96Bit value)
{
    return negated(value);
}

T80Bit Add80(T80Bit a, T80Bit b)
{
    const quint64 lo = a.Lo + b.Lo;
    // The low sum has wrapped exactly if it is less than a summand.
    return {lo, quint16(a.Hi + b.Hi + (lo < a.Lo ? 1 : 0))};
}

T80Bit Sub80(T80Bit a, T80Bit b)
{
    return Add80(a, Negate80(b));
}

T80Bit Sub80Parts(quint64 aLo, quint16 aHi, quint64 bLo, quint16 bHi)
{
    return Sub80({aLo, aHi}, {bLo, bHi});
}

} // namespace formats
