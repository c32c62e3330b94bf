/*
 * Does arithmetic on 80-bit counters, converts between them and watt-hours, and offers exports
 * that copy, split or join bytes. A counter arrives as three words; fromWords joins them into a
 * T80Bit for the calculation, and store writes the result back as 8 low bytes and one high word.
 * Work on the caller's pointers runs inside guarded, under a place number that differs from
 * function to function.
 */
#include "engine/base/values/counters.h"

#include "engine/base/events/guard.h"
#include "formats/wideint.h"

#include <cstring>

using formats::T80Bit;

namespace engine::base {
namespace {

constexpr int copyBufPlace = 110;
constexpr int wattHoursPlace = 140;
constexpr int additionPlace = 160;
constexpr int subtractionPlace = 170;
constexpr int twoIntegersPlace = 200;
constexpr int fourBytesPlace = 210;

constexpr long double fullScaleCount = 65535;
constexpr long double secondsPerHundredHours = 360'000;

T80Bit fromWords(quint32 low, quint32 middle, quint16 high)
{
    return {quint64(middle) << 32 | low, high};
}

void store(T80Bit value, void *low, quint16 *high)
{
    const quint64 lowBytes = value.Lo;
    required(high) = value.Hi;
    // Copied as bytes, because the target need not be aligned for a quint64.
    std::memcpy(&required(static_cast<char *>(low)), &lowBytes, sizeof lowBytes);
}

} // namespace

void Add80bitVal(quint32 low1, quint32 middle1, quint16 high1, quint32 low2, quint32 middle2, quint16 high2,
                 void *lowResult, quint16 *highResult)
{
    const T80Bit sum = formats::Add80(fromWords(low1, middle1, high1), fromWords(low2, middle2, high2));
    guarded(additionPlace, [&] { store(sum, lowResult, highResult); });
}

void Add80bitValAlt(quint16 high1, quint16 high2, void *lowResult, quint16 *highResult, quint32 low1,
                    quint32 middle1, quint32 low2, quint32 middle2)
{
    Add80bitVal(low1, middle1, high1, low2, middle2, high2, lowResult, highResult);
}

extern "C" void Sub80bitVal(quint32 low1, quint32 middle1, quint16 high1, quint32 low2, quint32 middle2,
                            quint16 high2, void *lowResult, quint16 *highResult)
{
    const T80Bit rest = formats::Sub80(fromWords(low1, middle1, high1), fromWords(low2, middle2, high2));
    guarded(subtractionPlace, [&] { store(rest, lowResult, highResult); });
}

extern "C" float RetWattHr2(const void *lowTicks, const quint16 *highTicks, const float *rangeFactor,
                            const float *fullScaleCurrent, const float *voltageSpan, const float *tickSeconds,
                            const float *divisor)
{
    return guarded(wattHoursPlace, 0.0f, [&]() -> Result<float> {
        quint64 low = 0;
        std::memcpy(&low, &required(static_cast<const char *>(lowTicks)), sizeof low);
        if (required(rangeFactor) == 0 || required(divisor) == 0)
            return failure("The energy can't be computed with a range factor or a divisor of 0.");
        const long double ticks = formats::Int80PartsToDouble(low, required(highTicks));
        // With 65535 * 65535 ticks, a current of 10, a span of 10, a range factor and a divisor of
        // 1 and 3600 tick seconds, this is 100 / 360000 * 3600 = 1. Both divisors were found to be
        // other than 0 above, so they are read directly here.
        const auto energy =
            float(ticks * required(fullScaleCurrent) * required(voltageSpan) / *rangeFactor / fullScaleCount
                  / fullScaleCount / secondsPerHundredHours * required(tickSeconds) / *divisor);
        // Tested as a float: a value that a long double still holds may become infinite in the
        // cast.
        if (!std::isfinite(energy))
            return failure("The energy is out of range. Check the channel's configuration.");
        return energy;
    });
}

extern "C" qint32 CopyBuf(quint16 count, const void *source, void *destination)
{
    guarded(copyBufPlace, [&] {
        // With a count of 0 neither pointer is looked at. Otherwise memmove lets source and
        // destination overlap.
        if (count > 0) {
            std::memmove(&required(static_cast<char *>(destination)),
                         &required(static_cast<const char *>(source)), count);
        }
    });
    return 0;
}

extern "C" void RetLongToTwoIntegers(const qint32 *value, qint16 *high, qint16 *low)
{
    guarded(twoIntegersPlace, [&] {
        const qint32 whole = required(value);
        // 0x00018000 gives 1 and -32768: the low half keeps its 16 bits and reads as signed.
        required(high) = qint16(whole >> 16);
        required(low) = qint16(whole);
    });
}

extern "C" void RetFourBytesToLong(const quint8 *highest, const quint8 *second, const quint8 *third,
                                   const quint8 *lowest, qint32 *result)
{
    guarded(fourBytesPlace, [&] {
        // A highest byte from 0x80 up makes the result negative: FF FF FF FE gives -2.
        required(result) =
            required(highest) << 24 | required(second) << 16 | required(third) << 8 | required(lowest);
    });
}

WattTicks WattHoursToTicks(double tickHundredths, double fullScale, double span, double wattHours)
{
    const long double count =
        4294967295.0L * std::abs(wattHours) / fullScale / span * 36 / tickHundredths * 10000;
    // Put as a negation so that NaN, which fails the comparison, ends here too. A scale of 0 gives
    // infinity and leaves by the second test.
    if (!(count > 0) || !std::isfinite(count))
        return {};
    // Has to precede the split: from 0x1p80 on the upper part no longer fits 16 bits.
    if (count >= 0x1p80L)
        return {~quint64(0), 0xFFFF};
    // A count of 0x1p65 splits into low 0 and high 2. The sign is applied afterwards, to the whole
    // 80 bits.
    const T80Bit ticks{quint64(std::fmod(count, 0x1p64L)), quint16(count / 0x1p64L)};
    const auto [low, high] = wattHours < 0 ? Negate80(ticks) : ticks;
    return {low, high};
}

} // namespace engine::base
