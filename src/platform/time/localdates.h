#pragma once

#include <QDateTime>
#include <QLocale>

// As the operator's locale writes them, but with all four digits of the year and without a time zone.
namespace platform {

QString shortDateFormat();
QString timeFormat(const QLocale &locale);      // of timeText()
QString shortTimeFormat(const QLocale &locale); // of shortTimeText()
QString dateText(QDate date);
QString startDateText(const QString &stored); // of a position, which has the month first: "12/31/2026"
QString timeText(QTime time);                 // to the second
QString shortTimeText(QTime time);            // to the minute

} // namespace platform
