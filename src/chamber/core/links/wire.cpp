#include "chamber/core/links/wire.h"

namespace chamber {
namespace {

std::optional<QByteArray> takeFirst(QByteArray &arrived, qsizetype bytes)
{
    const QByteArray reply = arrived.first(bytes);
    arrived.remove(0, bytes);
    return reply;
}

} // namespace

TakeReply upTo(QByteArray end)
{
    return [end = std::move(end)](QByteArray &arrived) -> std::optional<QByteArray> {
        const qsizetype at = arrived.indexOf(end);
        return at < 0 ? std::nullopt : takeFirst(arrived, at + end.size());
    };
}

TakeReply ofLength(qsizetype bytes)
{
    return [bytes](QByteArray &arrived) {
        return arrived.size() < bytes ? std::nullopt : takeFirst(arrived, bytes);
    };
}

} // namespace chamber
