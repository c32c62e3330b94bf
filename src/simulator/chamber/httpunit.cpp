/*
 * Collects bytes until a whole HTTP request is there, then hands it to the reply function and
 * wraps what that gives as a response; until then the answer is empty.
 */
#include "simulator/chamber/httpunit.h"

namespace simulator {

QByteArray HttpUnit::answer(QByteArrayView bytes)
{
    const QByteArray headerEnd = "\r\n\r\n", lengthName = "content-length:";
    m_begun.append(bytes);
    const qsizetype bodyAt = m_begun.indexOf(headerEnd) + headerEnd.size();
    // A missing end gives -1 + 4 = 3, which is below 4: the header is still incomplete.
    if (bodyAt < headerEnd.size())
        return {};
    const QByteArray header = m_begun.first(bodyAt).toLower();
    const qsizetype nameAt = header.indexOf(lengthName);
    const QByteArray length = nameAt < 0 ? "0" : header.sliced(nameAt + lengthName.size());
    // The default "0" has no line end, so at least one character is taken.
    const qsizetype bodySize = length.first(std::max<qsizetype>(1, length.indexOf('\r'))).trimmed().toInt();
    if (m_begun.size() < bodyAt + bodySize)
        return {};

    const Request request{.line = m_begun.first(m_begun.indexOf('\r')),
                          .header = header,
                          .body = m_begun.sliced(bodyAt, bodySize)};
    m_begun.clear();
    heard << request.line + ' ' + request.body;
    const auto content = m_reply(*this, request);
    return QByteArray(content ? "HTTP/1.1 200 OK" : "HTTP/1.1 503 Busy")
           + "\r\nConnection: close\r\nContent-Length: " + QByteArray::number(content.value_or("").size())
           + headerEnd + content.value_or("");
}

} // namespace simulator
