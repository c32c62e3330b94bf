#include "engine/base/state/arrays.h"
#include "engine/link/commands/commands.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/wire/boardtable.h"
#include "platform/time/clock.h"
#include "records/channel.h"

#include <ranges>

using namespace engine;
using namespace test;
using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

struct Wiring {
    int systemType;
    Bench::Transport wire;
};

// Boards that take their time to answer, as real ones do.
class SlowBoards : public testing::TestWithParam<Wiring>
{
protected:
    SlowBoards()
    {
        bench.settings.MaxPingRate = 0; // all are due in each pass
        while (bench.simulatedBoards.size() < bench.boards.size())
            bench.addBoard(GetParam().wire, perBoard > 8 ? 30 : 1).setFaults(taking(3ms));
    }

    static simulator::Faults taking(std::chrono::milliseconds delay, int bursts = 0)
    {
        return {.lateReplies = std::numeric_limits<int>::max(), .delay = delay, .bursts = bursts};
    }

    const int perBoard = simulator::positionsPerBoard(GetParam().systemType);
    LinkBench bench{{.systemType = GetParam().systemType, .channels = 2 * perBoard + 8}};
};

// The last one gets commands when the first has answered: at first in each pass, then now and then.
TEST_P(SlowBoards, TellOfEachChannelAndOfEachDataPointOnceWhateverElseTheyAreSent)
{
    const bool isWide = perBoard > 8; // and has slow ticks
    bench.open();
    const auto channelsOf = [&](int board) {
        return std::views::iota(board * perBoard) | std::views::take(8);
    };
    static int commanded;
    static steady_clock::duration interval;
    static steady_clock::time_point nextCommand;
    commanded = 2 * perBoard + 5;
    interval = {};
    nextCommand = {};
    SetInsertQuickViewDataCallBack([](qint32 channel) {
        if (link::boardNumberOf(channel) != 0 || steady_clock::now() < nextCommand)
            return;
        nextCommand = steady_clock::now() + interval;
        link::SendRelayDefault(commanded);
    });
    for (const double volts : {1, 2, 3}) {
        for (auto &board : bench.simulatedBoards) {
            board->with([=](simulator::Board &inside) {
                for (int position = 0; position < 8; ++position)
                    inside.channel(position).appliedVolts = volts;
            });
            board->setFaults(taking(3ms, 10));
        }
        for (int board = 0; board < 3 && !isWide; ++board) { // which tell of no channel without a test
            for (const int channel : channelsOf(board)) {
                EXPECT_TRUE(pollsUntil([&] { return bench.status[channel].voltage > (volts - 0.5) * 13107; }))
                    << "channel " << channel << " at " << volts << " V";
            }
        }
    }

    constexpr int running = 2;
    const Charge charge{.ticksPerReport = quint16(isWide ? 2 : 5)};
    for (int board = 0; board < 3; ++board) {
        for (int position = 0; position < running; ++position) {
            bench.giveDataFile(board * perBoard + position);
            charge.startOn(*bench.simulatedBoards[board], position,
                           isWide ? Charge::singleStepAddress : Charge::stepsAddress);
        }
    }
    // After a while without any, the next command may meet a data point that has just come.
    interval = 1200ms;
    const auto end = steady_clock::now() + 5 * interval;
    EXPECT_TRUE(pollsUntil([&] { return steady_clock::now() > end; }));

    for (int board = 0; board < 3; ++board) {
        for (int position = 0; position < running; ++position) {
            bench.simulatedBoards[board]->with([=](simulator::Board &inside) {
                inside.channel(position).stop(simulator::Suspended, simulator::Stopped);
            });
            const int last = bench.simulatedBoards[board]->status(position).Rec_Number;
            const int channel = board * perBoard + position;
            EXPECT_TRUE(pollsUntil([&] { return bench.status[channel].Rec_Number == last; }));
            EXPECT_EQ(bench.recordNumbers(channel), upTo(last)) << "channel " << channel;
        }
    }
}

TEST_P(SlowBoards, AreKnownByTheTimeThatEachTakesToAnswer)
{
    bench.simulatedBoards.front()->setFaults(taking(200ms));
    bench.open();
    constexpr qint64 millisecond = platform::counterFrequency / 1000;
    const qint64 &ofLast = base::arrays().boardComms[2].ReplyCount;
    EXPECT_TRUE(pollsUntil([&] { return ofLast > 0 && ofLast < 100 * millisecond; })) << ofLast;
    EXPECT_GE(ofLast, 3 * millisecond);
}

INSTANTIATE_TEST_SUITE_P(
    , SlowBoards,
    testing::Values(Wiring{0, Bench::Transport::Udp}, Wiring{0, Bench::Transport::Ethernet},
                    Wiring{1, Bench::Transport::Udp}, Wiring{1, Bench::Transport::Ethernet},
                    Wiring{4, Bench::Transport::Udp}, Wiring{5, Bench::Transport::Ethernet},
                    Wiring{6, Bench::Transport::Ethernet}, Wiring{7, Bench::Transport::Udp}),
    [](const auto &each) {
        return QString("Type%1Over%2")
            .arg(each.param.systemType)
            .arg(each.param.wire == Bench::Transport::Udp ? "Udp" : "Ethernet")
            .toStdString();
    });

} // namespace
