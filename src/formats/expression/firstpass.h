#pragma once

#include "platform/result.h"

namespace formats {

enum class TextKind { StepFormula = 0, EndCondition = 1, Assignment = 2 };

// A text that begins with this word hands the computation to the channel's user library.
inline constexpr QStringView externalWord = u"EXTERNAL";

// Brings a formula from the way a user may write it to the one form that Expression reads: capitals, no
// blanks, comment or END_IF( ), no abbreviated names. Fails for an auxiliary input without a number.
Result<QString> ParseFirst(const QString &text, TextKind kind);

QString withoutComment(const QString &text);

} // namespace formats
