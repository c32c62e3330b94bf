#pragma once

#include "platform/result.h"

#include <QStringList>

#include <chrono>
#include <stop_token>

namespace notify {

// The first mail address in the text; empty without one.
QString addressIn(const QString &text);

// One mail through an SMTP server. With TLS it goes only to a server whose certificate is vouched for: on
// port 587 after STARTTLS, on any other with TLS from the first byte.
class TSSLEmail
{
public:
    QString edSMTPServer;
    int edSMTPPort = 25;
    QString edUserName, edPassword; // both empty: no login
    bool edSSLConnection = true;
    std::chrono::milliseconds connectLimit{30'000};

    // Addresses may come with a name, as in "Ann Lee <ann@lab.example>".
    QString edSenderName, edSenderEmail;
    QString edToEmail, edCCEmail, edBCCEmail; // with commas between them
    QString edSubject;
    QStringList edBody;

    void AddAttachment(const QString &path); // a missing file is left out
    Result<void> SendEmail(const std::stop_token &stop = {});
    // The server's last reply code, as 550 for an unknown recipient; 0 where no server was reached.
    int lastReply() const { return m_lastReply; }

    QByteArray message() const; // as it goes to the server

private:
    int m_lastReply = 0;
    QStringList m_attachments;
};

} // namespace notify
