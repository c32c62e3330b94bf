#pragma once

#include "engine/base/state/arrays.h"
#include "engine/library/linkedengine.h"
#include "engine/start/request/request.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "testing/bench/bench.h"
#include "testing/bench/procedure.h"

namespace engine::start {

using namespace test;
using enum records::ChannelState;
using platform::findFiles;
using platform::valueAt;
using testing::ElementsAre;

inline constexpr int startCommand = 24;
inline const QString procedureFile = Bench::rootPath + "\\Procedur\\Plain.000";
inline const QString activeFolder = Bench::sysPath + "\\Active";
inline const QString archive = Bench::sysPath + "\\Archive";

inline void putProcedure(const std::vector<Step> &steps)
{
    test::putProcedure(procedureFile, "One charge", steps);
}

class StartTest : public testing::Test
{
protected:
    explicit StartTest(const TesterSetup &setup = {}) : bench(linkedApi(), setup)
    {
        bench.userId = 77;
        bench.settings.LogNormalEvents = records::wordTrue;
        putProcedure({charge("1").end("StepTime", " = ", "1:0:0"), endStep()});
    }

    void switchOn()
    {
        for (std::size_t count = 0; count < bench.boards.size(); ++count)
            bench.addBoard();
        bench.initialize();
    }

    StartResult request(std::initializer_list<int> channels)
    {
        for (const int channel : channels)
            bench.setState(channel, Selected);
        return StartTestOnChannels(ordinary);
    }

    void start(std::initializer_list<int> channels)
    {
        ASSERT_EQ(request(channels), StartResult::Accepted);
        bench.sendStartMessages();
    }

    // As if its board had come to such a step, and the state machine had stopped it there.
    StartResult callSubroutine(int channel)
    {
        bench.positions[channel].SubLvl = 1;
        bench.positions[channel].Stat = Suspended;
        return StartTestOnChannels(
            {.channel = channel, .kind = records::StartKind::EnterSubroutine, .subName = "Plain.000"});
    }

    simulator::SimulatedBoard &board() { return *bench.simulatedBoards.front(); }

    int startsHeard(int position)
    {
        return board().with([&](simulator::Board &b) { return b.heard(quint8(startCommand + position)); });
    }

    bool isTold(const QString &text)
    {
        return eventually([&] { return !bench.user.seen().filter(text).isEmpty(); });
    }

    void expectAbandoned(int channel)
    {
        EXPECT_EQ(startsHeard(channel), 0);
        EXPECT_EQ(bench.stateOf(channel), Available);
        EXPECT_EQ(bench.startPending, 0);
        EXPECT_THAT(findFiles(activeFolder, QString("*.00%1").arg(channel + 1)), ElementsAre());
        EXPECT_THAT(findFiles(activeFolder + "\\TestPro", QString("*.50%1").arg(channel + 1)), ElementsAre());
    }

    Bench bench;
    StartRequest ordinary{.PName = "Plain.000", .TName = "Cell7"};
};

} // namespace engine::start
