#pragma once

#include <QDateTime>

// As the operator's locale writes them, but with all four digits of the year and without a time zone.
namespace platform {

QString shortDateFormat();
QString dateText(QDate date);
QString timeText(QTime time);      // to the second
QString shortTimeText(QTime time); // to the minute

} // namespace platform
