#pragma once

#include "platform/time/moment.h"

#include <QDateTime>

namespace platform {

// Cheap enough to stamp every data point: no allocation, no file access.
DateTime now();

DateTime encodeDateTime(QDate date, QTime time = QTime(0, 0));
DateTime fromQDateTime(const QDateTime &moment);

// Rounded to the millisecond; invalid for a value that is no date of the years 1 to 9999.
QDate dateOf(DateTime value);
QTime timeOf(DateTime value);

// `format` is that of QDateTime::toString, in the C locale; empty for a value that is no date.
QString formatDateTime(QStringView format, DateTime value);
// For the operator: the short date of the locale, and the time to the second.
QString dateTimeText(DateTime value);

} // namespace platform
