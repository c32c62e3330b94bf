#include "chamber/core/links/httplink.h"

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>

namespace chamber {
namespace {

Q_LOGGING_CATEGORY(lcHttp, "trevik.chamber.http", QtInfoMsg)

// A company's proxy doesn't reach the tester's own network.
struct Client : QNetworkAccessManager {
    Client() { setProxy(QNetworkProxy::NoProxy); }
};

Result<QByteArray> await(QNetworkReply &reply, const Wire &wire)
{
    QEventLoop loop;
    QObject::connect(&reply, &QNetworkReply::finished, &loop, &QEventLoop::quit);
    {
        const std::stop_callback end(wire.stop,
                                     [&] { QMetaObject::invokeMethod(&loop, "quit", Qt::QueuedConnection); });
        if (!reply.isFinished())
            loop.exec();
    }
    if (!reply.isFinished())
        return failure("The driver ends.");
    const QByteArray content = reply.readAll();
    qCDebug(lcHttp) << reply.url() << "answered" << content;
    if (reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid())
        wire.noteReply();
    if (reply.error() != QNetworkReply::NoError) {
        return failure(QString("The chamber at %1 fails: %2.").arg(reply.url().host(), reply.errorString()));
    }
    return content;
}

} // namespace

QNetworkRequest HttpLink::requestFor(const QUrl &url, std::chrono::milliseconds limit) const
{
    QNetworkRequest request(url);
    request.setTransferTimeout(int(limit.count()));
    for (const auto &[name, value] : m_headers)
        request.setRawHeader(name, value);
    return request;
}

Result<QByteArray> HttpLink::get(const QUrl &url, std::chrono::milliseconds limit)
{
    Client client;
    const std::unique_ptr<QNetworkReply> reply(client.get(requestFor(url, limit)));
    return await(*reply, m_wire);
}

Result<QByteArray> HttpLink::post(const QUrl &url, const QByteArray &contentType, const QByteArray &content,
                                  std::chrono::milliseconds limit)
{
    Client client;
    QNetworkRequest request = requestFor(url, limit);
    request.setHeader(QNetworkRequest::ContentTypeHeader, contentType);
    const std::unique_ptr<QNetworkReply> reply(client.post(request, content));
    return await(*reply, m_wire);
}

} // namespace chamber
