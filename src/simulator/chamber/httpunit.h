#pragma once

#include "simulator/chamber/chamberunit.h"

namespace simulator {

// Answers HTTP requests, each as `reply` says, or with an error where it says nothing.
class HttpUnit : public ChamberUnit
{
public:
    struct Request {
        QByteArray line, header, body;
    };
    using Reply = std::function<std::optional<QByteArray>(HttpUnit &unit, const Request &request)>;

    explicit HttpUnit(Reply reply) : m_reply(std::move(reply)) {}

private:
    QByteArray answer(QByteArrayView bytes) override;

    Reply m_reply;
    QByteArray m_begun;
};

} // namespace simulator
