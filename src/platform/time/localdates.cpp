#include "platform/time/localdates.h"

#include <QRegularExpression>

namespace platform {
namespace {

// Newer locale data has a narrow blank before "PM", with which a spreadsheet takes a time for a text, and
// leaves "pm" small.
QString plain(QString format)
{
    constexpr QChar narrowBlank(0x202f);
    return format.replace(narrowBlank, u' ').replace("Ap", "AP");
}

} // namespace

QString shortDateFormat()
{
    static const QString format =
        plain(QLocale::system().dateFormat(QLocale::ShortFormat)).replace(QRegularExpression("y+"), "yyyy");
    return format;
}

QString timeFormat(const QLocale &locale)
{
    static const QRegularExpression timeZone(R"(,? *[(\[]?t+[)\]]?)");
    return plain(locale.timeFormat(QLocale::LongFormat)).remove(timeZone).trimmed();
}

QString dateText(QDate date)
{
    return QLocale::system().toString(date, shortDateFormat());
}

QString timeText(QTime time)
{
    static const QString format = timeFormat(QLocale::system());
    return QLocale::system().toString(time, format);
}

QString shortTimeText(QTime time)
{
    static const QString format = plain(QLocale::system().timeFormat(QLocale::ShortFormat)).remove(":ss");
    return QLocale::system().toString(time, format);
}

} // namespace platform
