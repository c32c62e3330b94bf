#pragma once

#include "simulator/chamber/chamberunit.h"

namespace simulator {

// Answers requests that end with a sign, each as `reply` says. Without a sign all that arrives is one.
class TextUnit : public ChamberUnit
{
public:
    using Reply = std::function<QByteArray(TextUnit &unit, const QByteArray &request)>;

    TextUnit(QByteArray end, Reply reply) : m_end(std::move(end)), m_reply(std::move(reply)) {}

private:
    QByteArray answer(QByteArrayView bytes) override
    {
        if (m_end.isEmpty()) {
            heard << bytes.toByteArray();
            return m_reply(*this, QByteArray(heard.last()));
        }
        m_begun.append(bytes);
        QByteArray replies;
        for (qsizetype at; (at = m_begun.indexOf(m_end)) >= 0;) {
            heard << m_begun.first(at);
            m_begun.remove(0, at + m_end.size());
            replies += m_reply(*this, QByteArray(heard.last()));
        }
        return replies;
    }

    QByteArray m_end;
    Reply m_reply;
    QByteArray m_begun;
};

} // namespace simulator
