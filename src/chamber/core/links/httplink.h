#pragma once

#include "chamber/core/links/wire.h"

#include <QUrl>

class QNetworkRequest;

namespace chamber {

// HTTP requests to one chamber, each on a connection of its own. Only for the thread of the chamber's line.
class HttpLink
{
public:
    using Headers = std::map<QByteArray, QByteArray>;

    explicit HttpLink(Wire wire, Headers headers = {})
        : m_wire(std::move(wire)), m_headers(std::move(headers))
    {}

    // The reply's content. A reply that reports an error is a failure.
    Result<QByteArray> get(const QUrl &url, std::chrono::milliseconds limit = replyLimit);
    Result<QByteArray> post(const QUrl &url, const QByteArray &contentType, const QByteArray &content,
                            std::chrono::milliseconds limit = replyLimit);

private:
    QNetworkRequest requestFor(const QUrl &url, std::chrono::milliseconds limit) const;

    Wire m_wire;
    Headers m_headers; // of every request
};

} // namespace chamber
