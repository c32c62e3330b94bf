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

// Some regions have words or signs between the numbers, with which a spreadsheet takes a time for a text,
// too.
QString plainTime(const QString &format, const char *otherwise)
{
    static const QRegularExpression numbers("^[Hh]+([:.][ms]+)+( AP)?$");
    const QString time = plain(format);
    return numbers.match(time).hasMatch() ? time : otherwise;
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
    return plainTime(locale.timeFormat(QLocale::LongFormat).remove(timeZone).trimmed(), "HH:mm:ss");
}

QString shortTimeFormat(const QLocale &locale)
{
    return plainTime(locale.timeFormat(QLocale::ShortFormat).remove(":ss"), "HH:mm");
}

QString dateText(QDate date)
{
    return QLocale::system().toString(date, shortDateFormat());
}

QString startDateText(const QString &stored)
{
    const QDate date = QDate::fromString(stored, "M/d/yyyy");
    return date.isValid() ? dateText(date) : stored;
}

QString timeText(QTime time)
{
    static const QString format = timeFormat(QLocale::system());
    return QLocale::system().toString(time, format);
}

QString shortTimeText(QTime time)
{
    static const QString format = shortTimeFormat(QLocale::system());
    return QLocale::system().toString(time, format);
}

} // namespace platform
