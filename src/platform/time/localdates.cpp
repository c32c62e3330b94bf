#include "platform/time/localdates.h"

#include <QLocale>
#include <QRegularExpression>

namespace platform {

QString shortDateFormat()
{
    static const QString format =
        QLocale::system().dateFormat(QLocale::ShortFormat).replace(QRegularExpression("y+"), "yyyy");
    return format;
}

QString dateText(QDate date)
{
    return QLocale::system().toString(date, shortDateFormat());
}

QString timeText(QTime time)
{
    static const QString format =
        QLocale::system().timeFormat(QLocale::LongFormat).remove(QRegularExpression(R"( *[(\[]?t+[)\]]?)"));
    return QLocale::system().toString(time, format).trimmed();
}

QString shortTimeText(QTime time)
{
    static const QString format = QLocale::system().timeFormat(QLocale::ShortFormat).remove(":ss");
    return QLocale::system().toString(time, format);
}

} // namespace platform
