#pragma once

#include "platform/time/moment.h"

#include <QDateTime>

#include <vector>

namespace viewer {

// The DPT column. The locale is slow, so it is asked only once for each day in a row and each second of a
// day.
class DateTexts
{
public:
    void append(QString &text, platform::DateTime moment, bool withMilliseconds);

private:
    QDate m_day;
    QString m_dayText;
    std::vector<QString> m_secondTexts;
};

} // namespace viewer
