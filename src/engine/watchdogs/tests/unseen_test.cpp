#include "engine/library/tests/journey.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/frame.h"
#include "records/channel.h"
#include "testing/bench/remotetester.h"

#include <set>

// Cells that a board drives on although nobody means it to.
using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;
using engine::link::ChannelCommand;
using simulator::Board;

namespace {

constexpr int channel = 1;

class Unseen : public testing::Test, protected RemoteTester
{
protected:
    void SetUp() override
    {
        current = this;
        settings.Power_Fail_Restart_Time = 60;
        board = &addBoard();
        switchOn();
        boards.front().PowerFailFlag |= 1; // senses outages
        engine->SetUpdateMsGrdCallBack([](qint32 which) {
            if (which == channel && current->onRedrawn)
                current->onRedrawn(current->stateOf(channel));
        });
        engine->SetInsertQuickViewDataCallBack([](qint32 which) {
            constexpr quint8 supplyFailsBit = 0x20;
            if (current->losesStops && which == 0 && (current->status[0].RF1 & supplyFailsBit))
                current->board->setFaults({.silent = true});
        });
    }

    void TearDown() override { current = nullptr; }

    void startLongCharge()
    {
        start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
        ASSERT_TRUE(reaches(channel, Active) && flows(channel, 1));
    }

    void setSupplyFails(bool fails)
    {
        board->with([&](Board &each) { each.supplyFails = fails; });
    }

    void expectStopInTheNextRun(const char *told)
    {
        ASSERT_NE(amperes(channel), 0);
        onRedrawn = nullptr;
        losesStops = false;
        restart();
        setSupplyFails(false);
        board->setFaults({});
        EXPECT_TRUE(eventually([this] { return amperes(channel) == 0; }, 20s)) << int(stateOf(channel));
        EXPECT_TRUE(eventually([&] { return !user.seen().filter(told).isEmpty(); }, 20s));
    }

    std::function<void(records::ChannelState)> onRedrawn;
    bool losesStops = false; // the board's last answer tells that its supply fails
    simulator::SimulatedBoard *board = nullptr;

private:
    static inline Unseen *current = nullptr;
};

TEST_F(Unseen, AnOutageWhoseStopWasLostIsMadeUpForInTheNextRun)
{
    startLongCharge();
    losesStops = true;
    setSupplyFails(true);
    ASSERT_TRUE(reaches(channel, PowerFail));
    expectStopInTheNextRun("Channel 2 went on through a power failure");
    EXPECT_EQ(stateOf(channel), PowerFail) << "it waits for the operator";
}

TEST_F(Unseen, AResetOutOfReachIsMadeUpForInTheNextRun)
{
    startLongCharge();
    board->setFaults({.silent = true});
    ASSERT_TRUE(reaches(channel, NoController));
    engine->ResetChan(channel);
    expectStopInTheNextRun("Channel 2 was being driven without a test");
    EXPECT_TRUE(reaches(channel, Available));
}

TEST_F(Unseen, ADirectModeEndsWithTheRunThatWatchedIt)
{
    RemoteClient client;
    ASSERT_EQ(client.ask(startDirect(channel, 1)).result(), 0);
    ASSERT_TRUE(flows(channel, 1));
    expectStopInTheNextRun("Channel 2 was in direct mode");
    EXPECT_TRUE(reaches(channel, Suspended));
}

TEST_F(Unseen, LimitsWatchEachOutputOfAPartnerProgramAnew)
{
    chParms[channel].chg.Ilim = 2;
    engine->PublishState(channel, quint16(RemoteMaintenance));
    const auto drive = [&] { // as the front end does it
        records::MsgType message = engine::link::channelRequest(channel, ChannelCommand::Maintenance);
        engine::link::put<quint8>(message, 17, 1);
        engine::link::put<quint16>(message, 18, 13107);
        const quint16 timeOut = 300;
        engine->CheckMsg(&message, &timeOut, 0);
        return flows(channel, 1);
    };
    ASSERT_TRUE(drive());
    engine->ChStopDLL(channel, records::wordTrue, 0);
    ASSERT_TRUE(eventually([&] { return amperes(channel) == 0; }));
    ASSERT_TRUE(drive());
    board->with([](Board &each) { each.channel(channel).excessAmperes = 3; });
    EXPECT_TRUE(eventually([&] { return amperes(channel) == 0; }));
}

TEST_F(Unseen, APartnerProgramCanDriveItsChannelAgainInTheNextRun)
{
    engine->PublishState(channel, quint16(RemoteMaintenance));
    engine->ChMaint_GO(channel, 4, -1, 0, 13107);
    ASSERT_TRUE(flows(channel, 1));
    engine->ChStopDLL(channel, records::wordTrue, 0); // as each shutdown does
    const auto stands = [&] {
        return engine::link::modeOf(status[channel]) == engine::link::Mode::Suspended;
    };
    ASSERT_TRUE(eventually(stands));
    restart();
    ASSERT_TRUE(eventually(stands));
    processEventsFor(100ms);
    EXPECT_EQ(stateOf(channel), Available);
}

// A remote start would archive it and take its place.
TEST_F(Unseen, ATestThatGoesOnAfterAnOutageIsAtNoTimeAvailable)
{
    startLongCharge();
    std::set<records::ChannelState> states;
    onRedrawn = [&](records::ChannelState state) { states.insert(state); };
    setSupplyFails(true);
    ASSERT_TRUE(reaches(channel, PowerFail));
    setSupplyFails(false);
    EXPECT_TRUE(reaches(channel, Active));
    EXPECT_FALSE(states.contains(Available));
    onRedrawn = nullptr;
}

// Its processor board gives it its image.
TEST(UnseenHighPower, ATestOutlastsTheResetOfABoardThatNeedsNoImage)
{
    Tester tester(engine::linkedApi(), {.systemType = 7});
    tester.settings.AutoRestartAfterBrdReset = records::wordTrue;
    simulator::SimulatedBoard &board = tester.addBoard();
    board.waitForTester();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    board.with([](Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([&] { return tester.countEvents(1, 1) == 1; }, 20s));
    EXPECT_TRUE(tester.reaches(channel, Problem)) << "it waits for the operator";
    EXPECT_EQ(tester.countEvents(1, 1), 1);
}

} // namespace
