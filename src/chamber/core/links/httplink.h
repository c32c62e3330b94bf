#pragma once

#include "chamber/core/links/wire.h"

#include <QUrl>

namespace chamber {

// HTTP requests to one chamber, each on a connection of its own. Only for the thread of the chamber's line.
class HttpLink
{
public:
    explicit HttpLink(Wire wire) : m_wire(std::move(wire)) {}

    // The reply's content. A reply that reports an error is a failure.
    Result<QByteArray> get(const QUrl &url, std::chrono::milliseconds limit = replyLimit);
    Result<QByteArray> post(const QUrl &url, const QByteArray &contentType, const QByteArray &content,
                            std::chrono::milliseconds limit = replyLimit);

private:
    Wire m_wire;
};

} // namespace chamber
