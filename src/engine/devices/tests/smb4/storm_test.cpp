#include "engine/base/neighbours/devices.h"
#include "records/vocabulary.h"
#include "testing/bench/smb4tester.h"

#include <QElapsedTimer>

#include <random>

// Charges eight smart batteries while batteries, their server, the board and the program fail at random. It
// runs only when it is asked for, and several seeds can run side by side:
//     TREVIK_STORM_SEED=7 tools/private-network build/bin/engine_devices_smb4_test
//     --gtest_filter='BatteryStorm.*'
using namespace test;
using enum records::ChannelState;

namespace {

constexpr int channelCount = 8;
constexpr qint64 longestUnreadMs = 12'000; // the five seconds of the watch, and time for it on a busy machine

class BatteryStorm : public testing::Test, protected Smb4Tester
{
protected:
    static void SetUpTestSuite() // before the tester has its board
    {
        if (qEnvironmentVariableIsSet("TREVIK_STORM_SEED"))
            qputenv(simulator::lifelikeBoards, "1");
    }

    void SetUp() override
    {
        if (!qEnvironmentVariableIsSet("TREVIK_STORM_SEED"))
            GTEST_SKIP() << "No TREVIK_STORM_SEED is set.";
        settings.LostSMBOption = records::LostSmbStopsTest;
        m_clock.start();
        switchOn();
        onPolled = [this] { watch(); };
        for (int channel = 0; channel < channelCount; ++channel)
            scan(channel);
        start({charge("1").end("StepTime", " = ", "01:00:00"), endStep()}, {0, 1, 2, 3, 4, 5, 6, 7});
        for (int channel = 0; channel < channelCount; ++channel)
            ASSERT_TRUE(reaches(channel, Active));
    }

    int pick(int count) { return int(m_random() % unsigned(count)); }

    void note(const QString &what) { m_acts << QString("%1 ms: %2").arg(m_clock.elapsed()).arg(what); }
    void fail(int channel, const QString &what)
    {
        ADD_FAILURE() << "channel " << channel << ", state " << int(stateOf(channel)) << ": "
                      << what.toStdString() << '\n'
                      << m_acts.join(u'\n').toStdString();
    }

    void act()
    {
        const int channel = pick(channelCount), choice = pick(9);
        const char *names[] = {"pull",   "plug in",      "no register", "stop",   "resume",
                               "server", "server reset", "board",       "restart"};
        note(QString("%1 %2").arg(names[choice]).arg(channel));
        if (choice < 3) {
            withBattery(channel, [&](simulator::Smb4Server::Position &pack) {
                pack.isConnected = choice != 0;
                if (choice == 2)
                    pack.registers.erase(voltage);
                else
                    pack.setWord(voltage, 14800);
            });
        } else if (choice == 3) {
            engine->ChStopDLL(channel, records::wordTrue, 0);
        } else if (choice == 4) {
            engine->ResumePosDLL(channel, 0);
        } else if (choice == 5) {
            const simulator::Faults faults[] = {
                {.silent = true}, {.lostReplies = 50}, {.garbledReplies = 50}, {}};
            servers[0]->setFaults(faults[pick(4)]);
        } else if (choice == 6) {
            servers[0]->with(&simulator::Smb4Server::powerCycle);
        } else if (choice == 7) {
            simulatedBoards[0]->setFaults({.silent = pick(2) == 0});
        } else if (pick(3) == 0) {
            restart();
            VBInitComplete();
            onPolled = [this] { watch(); };
            m_unreadSince.fill(m_clock.elapsed()); // the watch begins anew
        }
    }

    void expectCalm()
    {
        note("calm");
        servers[0]->setFaults({});
        simulatedBoards[0]->setFaults({});
        for (int channel = 0; channel < channelCount; ++channel) {
            withBattery(channel, [](simulator::Smb4Server::Position &pack) {
                pack.isConnected = true;
                pack.setWord(voltage, 14800);
            });
        }
        for (int channel = 0; channel < channelCount; ++channel) {
            if (!eventually([&] { return word(channel, voltage).has_value(); }, std::chrono::seconds(60)))
                fail(channel, "its battery isn't read again");
        }
        for (int channel = 0; channel < channelCount; ++channel) {
            const auto runs = [&] {
                if (stateOf(channel) == Suspended || stateOf(channel) == Problem)
                    engine->ResumePosDLL(channel, 0);
                return stateOf(channel) == Active && isDriven(channel);
            };
            if (!eventually(runs, std::chrono::seconds(60)))
                fail(channel, "its test doesn't go on");
        }
        processEventsFor(std::chrono::seconds(8));
        for (int channel = 0; channel < channelCount; ++channel) {
            if (stateOf(channel) != Active)
                fail(channel, "it was stopped though its battery is read");
        }
    }

private:
    bool isDriven(int channel)
    {
        return simulatedBoards[0]->with([&](simulator::Board &board) {
            return board.channel(channel).isRunning() && board.channel(channel).mode() == simulator::Charge;
        });
    }

    void watch()
    {
        const qint64 now = m_clock.elapsed();
        if (now - m_lastLook < 500)
            return;
        m_lastLook = now;
        engine::neighbours::devices()
            .CheckSmbCommunication(); // the audit itself looks only every ten seconds
        for (int channel = 0; channel < channelCount; ++channel) {
            const bool isBoardHeard =
                simulatedBoards[0]->with([](simulator::Board &board) { return !board.faults.silent; });
            if (word(channel, voltage) || !isDriven(channel) || !isBoardHeard)
                m_unreadSince[channel] = now;
            else if (now - m_unreadSince[channel] > longestUnreadMs)
                fail(channel, "it is charged although its battery isn't read");
        }
    }

    std::mt19937 m_random{unsigned(qEnvironmentVariableIntValue("TREVIK_STORM_SEED"))};
    QElapsedTimer m_clock;
    QStringList m_acts;
    qint64 m_lastLook = 0;
    std::array<qint64, channelCount> m_unreadSince{};
};

TEST_F(BatteryStorm, ChargesNoBatteryThatIsNotRead)
{
    for (int round = 0; round < 2; ++round) {
        for (int acts = 0; acts < 30; ++acts) {
            act();
            processEventsFor(std::chrono::milliseconds(pick(pick(3) ? 500 : 5000)));
        }
        expectCalm();
    }
}

} // namespace
