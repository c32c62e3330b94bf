#include "utilities/notify/core/rabbitmq.h"

#include "net/tcpclient.h"
#include "platform/texts/text.h"
#include "utilities/notify/core/amqp.h"

#include <condition_variable>

namespace notify {
namespace {

using namespace amqp;
using namespace std::chrono_literals;
using platform::toAnsi;

constexpr char port[] = "5672";
constexpr quint16 connectionChannel = 0, ourChannel = 2;
constexpr qsizetype longestText = 1012;
constexpr qsizetype mostWaiting = 10'000; // for a broker that is away for months
constexpr auto patience = 500ms;

constexpr Method connectionStart{10, 10}, startOk{10, 11}, tune{10, 30}, tuneOk{10, 31},
    connectionOpen{10, 40}, connectionOpenOk{10, 41}, connectionClose{10, 50}, connectionCloseOk{10, 51};
constexpr Method channelOpen{20, 10}, channelOpenOk{20, 11}, channelClose{20, 40}, channelCloseOk{20, 41};
constexpr Method exchangeDeclare{40, 10}, exchangeDeclareOk{40, 11}, publish{60, 40};

const QByteArray noBits(1, '\0');

class Connection
{
public:
    Connection()
    {
        m_client.Synchronized = false;
        m_client.OnDataAvailable = [this](const QByteArray &bytes) {
            const std::lock_guard lock(m_mutex);
            m_received += bytes;
            m_arrival.notify_one();
        };
    }

    bool open(const QString &host, const std::stop_token &stop = {})
    {
        return !host.trimmed().isEmpty() && m_client.SetPort(port) && m_client.SetAddress(host)
               && m_client.Connect(stop).value_or(false);
    }

    // The next frame that isn't a heartbeat; nothing when none came.
    std::optional<Frame> ask(const QByteArray &request, std::chrono::milliseconds limit = patience)
    {
        if (!m_client.SendData(request))
            return {};
        std::optional<Frame> answer;
        std::unique_lock lock(m_mutex);
        m_arrival.wait_for(lock, limit, [&] {
            do {
                answer = takeFrame(m_received);
            } while (answer && answer->type == FrameType::Heartbeat);
            return answer.has_value();
        });
        if (!answer && !m_received.isEmpty())
            answer.emplace(); // whoever answers there speaks something else
        return answer;
    }

    bool ask(const QByteArray &request, Method expected, std::chrono::milliseconds limit = patience)
    {
        const std::optional<Frame> answer = ask(request, limit);
        return answer && answer->is(expected);
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_arrival;
    QByteArray m_received;
    net::THxTcpClient m_client; // its thread uses the others
};

QByteArray loginRequest(const Broker &broker)
{
    const QByteArray properties = shortString("Product") + 'S' + longString("Trevik");
    const QByteArray response = shortString("LOGIN") + 'S' + longString(toAnsi(broker.Login))
                                + shortString("PASSWORD") + 'S' + longString(toAnsi(broker.Passcode));
    return methodFrame(connectionChannel, startOk,
                       longString(properties) + shortString("AMQPLAIN") + longString(response)
                           + shortString("en_US"));
}

QByteArray tuning(const Frame &proposal)
{
    const QByteArray channels = proposal.payload.mid(4, 2);
    constexpr quint32 largestFrame = 8192;
    constexpr quint16 heartbeatSeconds = 580;
    return methodFrame(connectionChannel, tuneOk,
                       number(quint16(channels == number(quint16(0)) ? 0 : 1)) + number(largestFrame)
                           + number(heartbeatSeconds));
}

QByteArray exchangeRequest(const QByteArray &exchange)
{
    constexpr char durable = 0x02;
    const QByteArray noArguments = number(quint32(0));
    return methodFrame(ourChannel, exchangeDeclare,
                       number(quint16(0)) + shortString(exchange) + shortString("direct") + durable
                           + noArguments);
}

QByteArray publication(const QByteArray &exchange, const QString &text)
{
    const QByteArray body = toAnsi(text, longestText);
    const quint16 weight = 0, noProperties = 0;
    return methodFrame(ourChannel, publish,
                       number(quint16(0)) + shortString(exchange) + shortString({}) + noBits)
           + frame(FrameType::Header, ourChannel,
                   number(publish.classId) + number(weight) + number(quint64(body.size()))
                       + number(noProperties))
           + frame(FrameType::Body, ourChannel, body);
}

QByteArray closing(quint16 channel, Method method, quint16 code, const QByteArray &reason)
{
    return methodFrame(channel, method, number(code) + shortString(reason) + number(quint32(0)));
}

SendResult publishOnChannel(Connection &connection, const Broker &broker, const QStringList &texts)
{
    // The broker takes all texts before it confirms, and they would go out twice if we left too early.
    constexpr auto patienceWithTexts = 10s;
    const QByteArray exchange = broker.Exchange.toUtf8(); // brokers close the connection over any other name
    const QByteArray close = closing(ourChannel, channelClose, 0, {});
    if (!connection.ask(methodFrame(ourChannel, channelOpen, shortString({})), channelOpenOk))
        return SendResult::NoChannel;
    if (!connection.ask(exchangeRequest(exchange), exchangeDeclareOk)) {
        connection.ask(close);
        return SendResult::NoExchange;
    }
    QByteArray publications;
    for (const QString &text : texts)
        publications += publication(exchange, text);
    return connection.ask(publications + close, channelCloseOk, patienceWithTexts) ? SendResult::Sent
                                                                                   : SendResult::NoChannel;
}

SendResult publishAll(const Broker &broker, const QStringList &texts)
{
    Connection connection;
    if (!connection.open(broker.HostAddress))
        return SendResult::NoConnection;
    const std::optional<Frame> start = connection.ask(QByteArray("AMQP\x01\x01\x00\x09", 8), 200ms);
    if (!start)
        return SendResult::NoAnswer;
    if (!start->is(connectionStart))
        return SendResult::NoBroker;
    const std::optional<Frame> proposal = connection.ask(loginRequest(broker));
    if (!proposal || !proposal->is(tune))
        return SendResult::LoginRefused;
    const QByteArray open = methodFrame(connectionChannel, connectionOpen,
                                        shortString(broker.VirtualHost.toUtf8()) + shortString({}) + noBits);
    if (!connection.ask(tuning(*proposal) + open, connectionOpenOk))
        return SendResult::NoVirtualHost;
    const SendResult result = publishOnChannel(connection, broker, texts);
    connection.ask(closing(connectionChannel, connectionClose, 200, "Client close request"),
                   connectionCloseOk);
    return result;
}

} // namespace

QString resultText(SendResult result)
{
    switch (result) {
    case SendResult::Sent:
        return "Test message successfully sent.";
    case SendResult::InProgress:
        return "Sending already in progress";
    case SendResult::NoConnection:
        return "TCP/IP connection error";
    case SendResult::NoAnswer:
        return "RabbitMQ connection timeout";
    case SendResult::NoBroker:
        return "RabbitMQ connection fail";
    case SendResult::LoginRefused:
        return "Incorrect user or password";
    case SendResult::NoVirtualHost:
        return "Virtual host error";
    case SendResult::NoChannel:
        return "Channel error";
    case SendResult::NoExchange:
        return "Exchange create error";
    }
    return "Unknown error";
}

void RabbitMQ::addMessage(const QString &text)
{
    const std::lock_guard lock(m_mutex);
    m_messages.append(text);
}

QStringList RabbitMQ::waiting() const
{
    const std::lock_guard lock(m_mutex);
    return m_messages;
}

SendResult RabbitMQ::sendWaiting(const Broker &broker)
{
    const QStringList texts = waiting();
    if (texts.isEmpty())
        return SendResult::Sent;
    const SendResult result = publishAll(broker, texts);
    const std::lock_guard lock(m_mutex); // others may have come meanwhile
    m_isBrokerAway = result == SendResult::NoConnection || result == SendResult::NoAnswer;
    if (result == SendResult::Sent)
        m_messages.remove(0, texts.size());
    else if (const qsizetype surplus = m_messages.size() - mostWaiting; surplus > 0)
        m_messages.remove(0, surplus); // the tester's event log still has them
    return result;
}

SendResult RabbitMQ::SendMessages(const Broker &broker)
{
    const std::lock_guard sending(m_sending);
    return sendWaiting(broker);
}

SendResult RabbitMQ::SendTestMessage(const Broker &broker, const QString &text)
{
    addMessage(text);
    const std::unique_lock sending(m_sending, std::try_to_lock);
    return sending ? sendWaiting(broker) : SendResult::InProgress;
}

void RabbitMQ::sendAgain(const Broker &broker, const std::stop_token &stop)
{
    {
        const std::lock_guard lock(m_mutex);
        if (!m_isBrokerAway || m_messages.isEmpty())
            return;
    }
    if (Connection().open(broker.HostAddress, stop))
        SendMessages(broker);
}

} // namespace notify
