#pragma once

#include "platform/texts/numbers.h"

#include <QString>

// Numbers, times and bit patterns as the user types and reads them.
namespace editor {

using platform::asTyped;

// Cells and dialogs show the user's decimal separator; files always get ".".
enum class TextFor { Cell, File };

// With "," or "."; nothing for a text that is no number, or too large for a step.
std::optional<double> StrToFloatAny(QStringView text);
// The number at the head of a text: 12.5 for "12,5 V", 0 without one.
double vbVal(QStringView text);

QString FloatFormatFor(double value); // a mask for platform::formatMask
QString numberText(QStringView mask, double value, TextFor use = TextFor::Cell);
QString numberText(float value, TextFor use = TextFor::Cell); // by FloatFormatFor

int timeDecimals(); // of the seconds, on this system
// "01:02:05.5"
QString SecondsToTimeText(float seconds, TextFor use = TextFor::Cell, int decimals = timeDecimals());
QString StripTimeZeros(QStringView text); // "1:2:5.5"
// Of "hours:minutes:seconds", each a number that is not negative, or empty.
std::optional<double> TimeTextToSeconds(QStringView text);
// A formation system also wants whole minutes.
bool IsValidTimeText(QStringView text);

struct BitPattern {
    quint16 Value = 0;
    quint16 Mask = 0; // the bits written "X"
    bool operator==(const BitPattern &) const = default;
};

// The first character is bit 0.
QString BitsToText(quint16 Value, quint16 Mask, int Count);
std::optional<BitPattern> TextToBits(QStringView text, int Count);

} // namespace editor
