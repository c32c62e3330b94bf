#pragma once

#include <QDateTime>

#include <ctime>

namespace test {

// The local time of the process until the end of the test, by a rule as in the variable TZ.
class TimeZone
{
public:
    explicit TimeZone(const QByteArray &rule)
        : m_before(qgetenv("TZ")), m_wasSet(qEnvironmentVariableIsSet("TZ"))
    {
        change(rule);
    }
    ~TimeZone()
    {
        m_wasSet ? qputenv("TZ", m_before) : qunsetenv("TZ");
        ::tzset();
    }
    Q_DISABLE_COPY_MOVE(TimeZone)

    static void change(const QByteArray &rule)
    {
        qputenv("TZ", rule);
        ::tzset();
    }

    // UTC, but for half a year an hour later, from `begin` on or up to `end`.
    static QByteArray summerFrom(const QDateTime &begin) { return rule(begin, begin.addDays(180)); }
    static QByteArray summerUntil(const QDateTime &end) { return rule(end.addDays(-180), end); }

private:
    static QByteArray rule(const QDateTime &begin, const QDateTime &end)
    {
        const auto text = [](const QDateTime &local) {
            return ',' + QByteArray::number(local.date().dayOfYear() - 1) + '/'
                   + local.time().toString("hh:mm:ss").toLatin1();
        };
        return "AAA0BBB-1" + text(begin.toUTC()) + text(end.toUTC().addSecs(3600));
    }

    const QByteArray m_before;
    const bool m_wasSet;
};

} // namespace test
