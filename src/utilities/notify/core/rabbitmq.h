#pragma once

#include <QStringList>

#include <mutex>
#include <stop_token>

namespace notify {

struct Broker {
    bool Enabled = false;
    QString HostAddress, Login, Passcode, VirtualHost, Exchange;
};

enum class SendResult {
    Sent, // or there was nothing to send
    InProgress,
    NoConnection,
    NoAnswer,
    NoBroker,
    LoginRefused,
    NoVirtualHost,
    NoChannel, // also when the broker hasn't confirmed the texts
    NoExchange,
};
QString resultText(SendResult result);

// Publishes texts to a message broker, with one connection for all that wait. From any thread.
class RabbitMQ
{
public:
    void addMessage(const QString &text);
    QStringList waiting() const;
    // A text waits until the broker has confirmed it, and otherwise goes out with the next call, unless
    // thousands have come since. What comes while another thread sends is sent after that.
    SendResult SendMessages(const Broker &broker);
    SendResult SendTestMessage(const Broker &broker, const QString &text); // doesn't wait for another thread
    // Sends what waits if nobody answered the last time; a broker that did has its reasons. Until one answers
    // again, no other thread waits for this one, and `stop` ends it.
    void sendAgain(const Broker &broker, const std::stop_token &stop);

private:
    SendResult sendWaiting(const Broker &broker);

    std::mutex m_sending;
    mutable std::mutex m_mutex;
    QStringList m_messages;
    bool m_isBrokerAway = false;
};

} // namespace notify
