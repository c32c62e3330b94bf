#pragma once

#include "testing/support.h"

#include <QProcess>

namespace notify {

// A real mail server on this machine. It refuses whoever's address begins with "refused".
class MailServer
{
public:
    explicit MailServer(int port, const QString &mode = "plain")
    {
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start("/usr/bin/python3", {NOTIFY_MAIL_SERVER, QString::number(port), mode});
        EXPECT_EQ(next(), "ready\n");
    }
    ~MailServer()
    {
        m_process.kill();
        m_process.waitForFinished();
    }

    // What arrived next, written out; empty when nothing came in time.
    QString next(std::chrono::milliseconds limit = std::chrono::seconds(60))
    {
        const auto end = [this] { return m_output.indexOf('\0'); };
        test::eventually(
            [&] {
                m_output += m_process.readAllStandardOutput();
                return end() >= 0;
            },
            limit);
        const QByteArray first = m_output.left(std::max<qsizetype>(end(), 0));
        m_output.remove(0, first.size() + 1);
        return QString::fromUtf8(first);
    }

private:
    QProcess m_process;
    QByteArray m_output;
};

} // namespace notify
