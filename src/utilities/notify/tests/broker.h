#pragma once

#include "platform/network/socket.h"
#include "testing/support.h"
#include "utilities/notify/core/amqp.h"

#include <atomic>
#include <map>
#include <thread>

namespace notify {

// A message broker on this machine that answers each request with what the test has set; by default it
// agrees.
class SimulatedBroker
{
public:
    using Request = std::pair<int, int>; // class and method

    SimulatedBroker() : m_thread([this](const std::stop_token &stop) { serve(stop); }) {}

    std::map<Request, QByteArray> answers{
        {{0, 0}, amqp::methodFrame(0, {10, 10})},
        {{10, 11}, amqp::methodFrame(0, {10, 30}, QByteArray::fromHex("07ff00020000003c"))},
        {{10, 40}, amqp::methodFrame(0, {10, 41}, QByteArray(1, '\0'))},
        {{20, 10}, amqp::methodFrame(2, {20, 11}, QByteArray(4, '\0'))},
        {{40, 10}, amqp::methodFrame(2, {40, 11})},
        {{20, 40}, amqp::methodFrame(2, {20, 41})},
        {{10, 50}, amqp::methodFrame(0, {10, 51})},
    };

    QByteArray exchange;              // that was asked for last
    std::atomic<bool> hangsUp{false}; // on whoever connects

    // Once the connection has ended.
    QByteArrayList texts()
    {
        EXPECT_TRUE(test::eventually([this] { return m_ended > 0; }));
        m_ended = 0;
        return std::exchange(m_texts, {});
    }

private:
    void serve(const std::stop_token &stop)
    {
        using namespace std::chrono_literals;
        while (!stop.stop_requested()) {
            if (!m_listener.canRead(50ms))
                continue;
            auto client = m_listener.accept();
            QByteArray received;
            bool isGreeted = false;
            while (client && !hangsUp && !stop.stop_requested()) {
                std::array<char, 4096> buffer;
                const auto part = client->receive(buffer, 50ms);
                if (!part || (*part && (*part)->size == 0))
                    break;
                if (*part)
                    received.append(buffer.data(), (*part)->size);
                if (!isGreeted && received.startsWith(QByteArray("AMQP\1\1\0\x09", 8))) {
                    isGreeted = true;
                    received.remove(0, 8);
                    std::ignore = client->send(answers.at({0, 0}), 1s);
                }
                while (const auto frame = isGreeted ? amqp::takeFrame(received) : std::nullopt) {
                    if (frame->type == amqp::FrameType::Body)
                        m_texts.append(frame->payload);
                    if (frame->type != amqp::FrameType::Method)
                        continue;
                    if (frame->is({40, 10}))
                        exchange = frame->payload.mid(7, frame->payload[6]);
                    const auto answer = answers.find({frame->payload[1], frame->payload[3]});
                    if (answer != answers.end())
                        std::ignore = client->send(answer->second, 1s);
                }
            }
            ++m_ended;
        }
    }

    platform::Socket m_listener = [] {
        auto socket = platform::Socket::open(platform::Socket::Kind::Tcp);
        EXPECT_TRUE(socket && socket->listen({0x7F000001, 5672}, 5));
        return std::move(*socket);
    }();
    QByteArrayList m_texts;
    std::atomic<int> m_ended = 0;
    std::jthread m_thread;
};

} // namespace notify
