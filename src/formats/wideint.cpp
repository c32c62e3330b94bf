#include "formats/wideint.h"

#include <type_traits>

namespace formats {
namespace {

template<typename Wide>
Wide negated(Wide value)
{
    return {~value.Lo + 1, decltype(value.Hi)(~value.Hi + (value.Lo == 0 ? 1 : 0))};
}

template<typename Wide>
double toDouble(Wide value)
{
    const auto magnitude = [](Wide positive) { return double(positive.Hi) * 0x1p64 + double(positive.Lo); };
    const bool negative = std::make_signed_t<decltype(value.Hi)>(value.Hi) < 0;
    return negative ? -magnitude(negated(value)) : magnitude(value);
}

} // namespace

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
