#pragma once

#include "platform/result.h"

// Texts that are typed for a test, and that its data file keeps in 8-bit letters.
namespace formats {

// Names the letters that it has no place for.
Result<void> checkLetters(const QString &text);

// A limit counts bytes, of which letters of other scripts take several. Then the refusal says so.
Result<void> checkLength(const QString &text, qsizetype longest, const QString &refusal);
QString withByteCount(const QString &refusal, const QString &text);

// For a place that has always cut western texts, and goes on to do so.
Result<void> checkFits(const QString &text, qsizetype longest, const QString &refusal);

Result<void> checkComment(const QString &text);

} // namespace formats
