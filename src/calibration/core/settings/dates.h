#pragma once

#include "platform/result.h"

#include <QDate>

#include <optional>

// Dates that people typed, perhaps under another date format than today's.
namespace calibration {

struct RegDate {
    QDate date;   // invalid when the text can't be repaired
    QString note; // for the operator
};
// With `show` the note tells the outcome too.
RegDate FormatRegDate(const QString &DateStr, bool Show);

// The operator has to write the others anew: the failure says so.
Result<QDate> FixShuntCalDate(const QString &DateStr);

// "Sep" for "September"; nothing for what is no month's name.
std::optional<QString> AbbreviateMonthName(QStringView name);

} // namespace calibration
