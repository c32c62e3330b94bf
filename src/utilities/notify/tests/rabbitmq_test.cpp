/*
 * Checks the RabbitMQ client against a SimulatedBroker that records what it receives and whose
 * answers can be replaced request by request. Texts queue up in the client through addMessage and
 * leave on a send. The tests pin down the order of delivery, the encoding of the exchange name,
 * the limit of the queue and what becomes of waiting texts after a refusal. A call of
 * broker.texts() also empties the broker's record, so each check sees only what came since the one
 * before.
 */
#include "utilities/notify/core/rabbitmq.h"
#include "utilities/notify/tests/broker.h"

namespace notify {
namespace {

const Broker local{true, "127.0.0.1", "guest", "secret", "/", "alarms"};

TEST(RabbitMQ, PublishesWhatWaitsInOrder)
{
    SimulatedBroker broker;
    RabbitMQ client;
    // With an empty queue the client reports Sent without connecting, which the unresolvable host
    // name proves.
    EXPECT_EQ(client.SendMessages({true, "no.such.host.invalid"}), SendResult::Sent) << "nothing waits";
    client.addMessage("first");
    client.addMessage(QString(1500, 'x'));
    EXPECT_EQ(client.SendMessages({true, "no.such.host.invalid"}), SendResult::NoConnection);
    EXPECT_EQ(client.SendTestMessage(local, "last"), SendResult::Sent);
    // The 1500 characters arrive as 1012 bytes, and the failed attempt before has neither lost nor
    // reordered the two waiting texts.
    EXPECT_EQ(broker.texts(), (QByteArrayList{"first", QByteArray(1012, 'x'), "last"}));
    EXPECT_EQ(client.SendMessages(local), SendResult::Sent);
    EXPECT_EQ(client.SendTestMessage(local, "new"), SendResult::Sent);
    EXPECT_EQ(broker.texts(), QByteArrayList{"new"}) << "the others are gone";
}

TEST(RabbitMQ, NamesTheExchangeInTheProtocolsUtf8)
{
    SimulatedBroker broker;
    Broker settings = local;
    settings.Exchange = "Prüfalarme";
    EXPECT_EQ(RabbitMQ().SendTestMessage(settings, "text"), SendResult::Sent);
    EXPECT_EQ(broker.texts(), QByteArrayList{"text"});
    // The literal is split because a hex escape takes all hex digits that follow, and "fa" would
    // be read as part of \xBC.
    EXPECT_EQ(broker.exchange, "Pr\xC3\xBC"
                               "falarme");
}

TEST(RabbitMQ, KeepsTheLatestTextsWhileTheBrokerIsAwayForLong)
{
    RabbitMQ client;
    // Texts "0" to "10000" are one more than the queue holds, so "0", the oldest, is dropped.
    for (int text = 0; text < 10'001; ++text)
        client.addMessage(QString::number(text));
    EXPECT_EQ(client.SendMessages({}), SendResult::NoConnection);
    EXPECT_EQ(client.waiting().size(), 10'000);
    EXPECT_EQ(client.waiting().first(), "1");
}

TEST(RabbitMQ, KeepsTheTextsWhenTheBrokerRefuses)
{
    const QByteArray refusal = amqp::methodFrame(0, {10, 50}),
                     channelRefusal = amqp::methodFrame(2, {20, 40});
    struct Case {
        SimulatedBroker::Request request;
        QByteArray answer;
        SendResult result;
    };
    for (const Case &c : {
             Case{{0, 0}, {}, SendResult::NoAnswer},
             Case{{0, 0}, QByteArray("AMQP\0\0\x09\x01", 8), SendResult::NoBroker}, // a header of its own
             Case{{0, 0}, refusal, SendResult::NoBroker},
             Case{{10, 11}, refusal, SendResult::LoginRefused},
             Case{{10, 40}, refusal, SendResult::NoVirtualHost},
             Case{{20, 10}, refusal, SendResult::NoChannel},
             Case{{40, 10}, channelRefusal, SendResult::NoExchange},
             Case{{20, 40}, channelRefusal, SendResult::NoChannel},
         }) {
        SimulatedBroker broker;
        // Puts the refusal in place and keeps the usual answer, which is restored below for the
        // second attempt.
        const QByteArray agreement = std::exchange(broker.answers[c.request], c.answer);
        RabbitMQ client;
        EXPECT_EQ(client.SendTestMessage(local, "text"), c.result)
            << c.request.first << ' ' << c.request.second;
        broker.texts();
        broker.answers[c.request] = agreement;
        client.sendAgain(local, {});
        // Only after NoAnswer does sendAgain deliver the text. After a refusal it goes on waiting
        // until SendMessages is called, and either way it arrives once.
        EXPECT_EQ(client.waiting().isEmpty(), c.result == SendResult::NoAnswer);
        EXPECT_EQ(client.SendMessages(local), SendResult::Sent);
        EXPECT_EQ(broker.texts(), QByteArrayList{"text"});
    }
}

} // namespace
} // namespace notify
