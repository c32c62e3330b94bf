#pragma once

#include "frontend/startup/values/leadingnumber.h"
#include "platform/result.h"

// Texts, numbers and times as they stand in the dialog's fields. What the program writes has a point.
namespace frontend::start {

// With a blank in the place of a plus sign, as captions and messages have it.
QString signedText(int number);

// "01:02:03.500"
QString SecToStr(double seconds);
// Seconds, or up to days:hours:minutes:seconds. Any text reads as some time.
double StrToSec(const QString &text);

// What a field asks for, and what may stand behind the number.
enum class Unit { Count, Ampere, Volt, Ohm, AmpereHour, WattHour, Time };

// Refuses a text that would be read only in part: "45 mA" as 45 A. Nothing is 0.
Result<void> checkAmount(const QString &text, Unit unit);

// A count has no decimals, so that "1,000" and "1.000" are a thousand.
double countIn(const QString &text);

} // namespace frontend::start
