/*
 * Builds a mail with its headers, text and attachments, and hands it to an SMTP server through
 * libcurl. Recipients are typed in by people, so helpers first pick bare addresses out of lists,
 * names and notes. During the transfer libcurl calls back twice over: one function feeds it the
 * finished message piece by piece, the other watches the time and the stop request, and both share
 * one struct. The server's last reply code is kept, so that the caller can tell a refusal from a
 * server that never answered.
 */
#include "utilities/notify/core/securemail.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QUuid>

#include <curl/curl.h>

namespace notify {
namespace {

// A line end in a value would begin a header of its own.
QByteArray headerText(const QString &text)
{
    const QByteArray bytes = text.simplified().toUtf8();
    // Bytes beyond ASCII fail this test whether char is signed or not. The text is then encoded as
    // a whole: "ü" becomes =?UTF-8?B?w7w=?=.
    const bool isPlain = std::ranges::all_of(bytes, [](char c) { return c >= ' ' && c <= '~'; });
    return isPlain ? bytes : "=?UTF-8?B?" + bytes.toBase64() + "?=";
}

QByteArray quotedName(const QString &name)
{
    const QByteArray text = headerText(name);
    // An encoded word inside quotes would not be decoded by the reader's program, so it stays
    // without them.
    if (text.startsWith("=?"))
        return text;
    // The backslashes must be doubled first, or those put before the quotes would be doubled as
    // well.
    return '"' + QByteArray(text).replace('\\', "\\\\").replace('"', "\\\"") + '"';
}

// MIME allows 76 characters in a line, which hold 57 bytes; 58 bytes give 80 characters and so a
// second line of 4. Each line is ended, so a boundary can follow directly.
QByteArray base64Lines(const QByteArray &content)
{
    constexpr qsizetype lineLength = 76;
    const QByteArray text = content.toBase64();
    QByteArray lines;
    for (qsizetype at = 0; at < text.size(); at += lineLength)
        lines += text.mid(at, lineLength) + "\r\n";
    return lines;
}

// Begins with headers of its own, so it can close the head of a simple mail or stand as the first
// part of one with files.
QByteArray textPart(const QStringList &lines)
{
    return "Content-Type: text/plain; charset=UTF-8\r\nContent-Transfer-Encoding: base64\r\n\r\n"
           + base64Lines((lines.join("\r\n") + "\r\n").toUtf8());
}

QByteArray filePart(const QString &path, const QByteArray &content)
{
    return "Content-Type: application/octet-stream\r\nContent-Transfer-Encoding: base64\r\n"
           "Content-Disposition: attachment; filename="
           + quotedName(platform::fileNameOf(path)) + "\r\n\r\n" + base64Lines(content);
}

// "@" is not among them, so an address ends at the next one.
bool isAddressCharacter(QChar c)
{
    return (c.unicode() < 0x80 && c.isLetterOrNumber()) || QStringView(u"!#$%&'*+-./=?^_`{|}~").contains(c);
}

// `at` is the place of the "@", or -1 if there is none. In "mail ann@lab now" it is 8, and the
// search widens to 5 and 12, which gives "ann@lab". With nothing on one side the result is empty.
QString addressAround(const QString &text, qsizetype at)
{
    if (at <= 0)
        return {};
    qsizetype begin = at, end = at + 1;
    while (begin > 0 && isAddressCharacter(text[begin - 1]))
        --begin;
    while (end < text.size() && isAddressCharacter(text[end]))
        ++end;
    return begin < at && end > at + 1 ? text.sliced(begin, end - begin) : QString();
}

QString withoutName(const QString &entry)
{
    const QString text = entry.simplified(), address = addressIn(text);
    const bool hasName = text.count(u'@') == 1 && (text.contains(u' ') || text.contains(u'<'));
    return hasName && !address.isEmpty() ? address : text; // a server may know more than addresses
}

QStringList addressesOf(const QString &list)
{
    QStringList addresses;
    for (const QString &entry : list.split(u',', Qt::SkipEmptyParts)) {
        const QString address = withoutName(entry);
        // The comma in the quoted example splits it into "Lee" and the rest. "Lee" has no "@"
        // while the list has a bracket, so it is dropped; in a list without brackets such an entry
        // counts as a recipient.
        const bool isPartOfName =
            list.contains(u'<') && !entry.contains(u'@'); // "Lee, Ann <ann@lab.example>"
        if (!address.isEmpty() && !isPartOfName)
            addresses.append(address);
    }
    return addresses;
}

// Must outlive the transfer, since libcurl holds only its address. `curl` is borrowed from the
// handle in SendEmail.
struct Transfer {
    CURL *curl;
    QByteArray message;
    qsizetype sent = 0;
    std::chrono::microseconds connectLimit;
    std::stop_token stop;
};

// Called until it returns 0, which happens when `sent` has reached the end of the message.
size_t readMessage(char *buffer, size_t size, size_t count, void *context)
{
    auto &transfer = *static_cast<Transfer *>(context);
    const qsizetype length = std::min<qsizetype>(size * count, transfer.message.size() - transfer.sent);
    std::memcpy(buffer, transfer.message.constData() + transfer.sent, length);
    transfer.sent += length;
    return length;
}

// The library's own limit for connecting includes the search for the name and the greeting, which a busy
// server may take long for.
int watch(void *context, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
    // The times are in microseconds and stay 0 until the step is done. With a limit of one second,
    // a name found at 200000 and no connection by 1300000 ends the transfer. Once connected, only
    // a stop request does so here.
    const auto &transfer = *static_cast<const Transfer *>(context);
    curl_off_t found = 0, connected = 0, now = 0;
    curl_easy_getinfo(transfer.curl, CURLINFO_NAMELOOKUP_TIME_T, &found);
    curl_easy_getinfo(transfer.curl, CURLINFO_CONNECT_TIME_T, &connected);
    curl_easy_getinfo(transfer.curl, CURLINFO_TOTAL_TIME_T, &now);
    return transfer.stop.stop_requested()
           || (found > 0 && connected == 0 && now - found > transfer.connectLimit.count());
}

using Handle = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;
using List = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

} // namespace

// Some write "@" for "at": "Capacity@0.5C done, ann@lab.example". A server's name has a point before a
// letter, but one in the laboratory may have none.
QString addressIn(const QString &text)
{
    static const QRegularExpression namedServer("@.*\\.[A-Za-z]");
    for (qsizetype at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
        if (const QString address = addressAround(text, at); address.contains(namedServer))
            return address;
    }
    return addressAround(text, text.indexOf('@'));
}

// A file that doesn't exist is left out silently. The content is read only when the mail is sent.
void TSSLEmail::AddAttachment(const QString &path)
{
    if (platform::fileExists(path))
        m_attachments.append(path);
}

// BCC recipients appear nowhere in the head; they are known only to the server, through the
// recipient list in SendEmail.
QByteArray TSSLEmail::message() const
{
    QByteArray head = "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1()
                      + "\r\nFrom: " + quotedName(edSenderName) + " <"
                      + headerText(withoutName(edSenderEmail))
                      + ">\r\nReply-To: " + headerText(withoutName(edSenderEmail))
                      + "\r\nTo: " + addressesOf(edToEmail).join(", ").toUtf8() + "\r\n";
    if (!edCCEmail.isEmpty())
        head += "Cc: " + addressesOf(edCCEmail).join(", ").toUtf8() + "\r\n";
    head += "Subject: " + headerText(edSubject) + "\r\nMIME-Version: 1.0\r\n";

    QByteArray files;
    // Base64 has no hyphen, so the boundary line can't turn up within the encoded content.
    const QByteArray boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
    for (const QString &path : m_attachments) {
        if (const auto content = platform::readFile(path))
            files += "--" + boundary + "\r\n" + filePart(path, *content);
    }
    // If no attachment could be read, a simple text mail goes out instead.
    if (files.isEmpty())
        return head + textPart(edBody);
    return head + "Content-Type: multipart/mixed; boundary=" + boundary + "\r\n\r\n--" + boundary + "\r\n"
           + textPart(edBody) + files + "--" + boundary + "--\r\n";
}

Result<void> TSSLEmail::SendEmail(const std::stop_token &stop)
{
    constexpr int startTlsPort = 587, noValidRecipients = 554;
    constexpr long longestSeconds = 600;
    // Callers take 0 for a server that gave no answer, so the code of an earlier mail must not
    // remain.
    m_lastReply = 0;
    // Runs once for the whole process, and the outcome holds for all later calls.
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    const Handle handle(ready == CURLE_OK ? curl_easy_init() : nullptr, curl_easy_cleanup);
    CURL *curl = handle.get();
    if (!curl)
        return failure("The mail library could not be started.");

    // On port 587 the connection begins unencrypted and switches to TLS afterwards; on other ports
    // encryption begins at once.
    const bool isSecureFromStart = edSSLConnection && edSMTPPort != startTlsPort;
    const QString url = QString("%1://%2:%3")
                            .arg(isSecureFromStart ? "smtps" : "smtp", edSMTPServer.trimmed())
                            .arg(edSMTPPort);
    List recipients(nullptr, curl_slist_free_all);
    // The list must be released before the new head is set: libcurl returns the same head again,
    // and `reset` would free it.
    for (const QString &address : addressesOf(edToEmail + ',' + edCCEmail + ',' + edBCCEmail))
        recipients.reset(curl_slist_append(recipients.release(), address.toUtf8().constData()));
    if (!recipients) {
        // Reported like a refusal by the server, so that nobody tries again with a mail that can't
        // have a recipient.
        m_lastReply = noValidRecipients;
        return failure("The mail has no recipient.");
    }

    Transfer transfer{.curl = curl, .message = message(), .connectLimit = connectLimit, .stop = stop};
    char reason[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, reason);
    // Keeps libcurl from using signals for its time limits, which would disturb the other threads.
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_URL, url.toUtf8().constData());
    curl_easy_setopt(curl, CURLOPT_PROXY, "");
    // ALL makes the transfer fail if the server offers no TLS, rather than go on and send the
    // password in the open.
    curl_easy_setopt(curl, CURLOPT_USE_SSL, long(edSSLConnection ? CURLUSESSL_ALL : CURLUSESSL_NONE));
    if (!edUserName.isEmpty() || !edPassword.isEmpty()) {
        curl_easy_setopt(curl, CURLOPT_USERNAME, edUserName.toUtf8().constData());
        curl_easy_setopt(curl, CURLOPT_PASSWORD, edPassword.toUtf8().constData());
    }
    curl_easy_setopt(curl, CURLOPT_MAIL_FROM, withoutName(edSenderEmail).toUtf8().constData());
    curl_easy_setopt(curl, CURLOPT_MAIL_RCPT, recipients.get());
    curl_easy_setopt(curl, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, readMessage);
    curl_easy_setopt(curl, CURLOPT_READDATA, &transfer);
    // Without this libcurl would not call `watch`, and neither the limit nor a stop request would
    // have an effect.
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, watch);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &transfer);
    // Set this high so that `watch` decides about slow connections; the same limit then holds for
    // the whole transfer.
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, longestSeconds);
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, longestSeconds);
    // The search for the name may take long too.
    curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, long(stop.stop_possible()));

    const CURLcode result = curl_easy_perform(curl);
    long reply = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &reply);
    m_lastReply = int(reply);
    // Attachments count for one transfer only; another call on this object sends without them.
    m_attachments.clear();
    if (result == CURLE_OK)
        return {};
    // Only `watch` ends a transfer this way, so a stop request gives the same text as a server
    // that took too long.
    if (result == CURLE_ABORTED_BY_CALLBACK)
        return failure(QString("The mail server %1 can't be reached.").arg(edSMTPServer));
    return failure(QString("The mail server %1 did not take the mail: %2.")
                       .arg(edSMTPServer, *reason ? reason : curl_easy_strerror(result)));
}

} // namespace notify
