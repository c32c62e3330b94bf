#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/state/arrays.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/polling/polling.h"
#include "engine/link/supervision/handover/type1steps.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "platform/time/clock.h"
#include "records/channel.h"

using namespace engine;
using namespace engine::link;
using test::asked;
using testing::ElementsAre;
using enum records::ChannelState;

namespace {

constexpr int channel = 2;

TEST(Goto, FramesFollowTheSystemTypeAndTheBoard)
{
    const auto next = [] { ChForceStepDLL(channel); };
    const auto jump = [] { ChForceStepFromToDLL(channel, 3, 7, 199, -1); };
    const auto report = [] { SendGotoStep(channel, 9); };
    const struct {
        int type, activeChan;
        void (*send)();
        const char *fromByte16;
    } cases[] = {
        {0, 7, next, "12 00 00 00 00 00 ed ff ff ff ff ff 00 00 00 00 00"},
        {0, 7, jump, "12 01 00 03 07 c7 ed fe ff fc f8 38 00 00 00 00 00"},
        {0, 7, report, "12 02 00 00 00 09 ed fd ff ff ff f6 00 00 00 00 00"},
        {0, 0, jump, "12 03 07 c7 00 00 00 00 00 00 00 00 00 00 00 00 00"},
        {3, 7, jump, "10 03 07 c7 00 00 00 00 00 00 00 00 00 00 00 00 02"},
        {5, 7, report, "12 00 00 00 00 00 00 00 00 00 00 09 01 00 00 00 00"},
        {7, 7, next, "12 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00"},
        {2, 7, jump, ""},
        {1, 7, report, ""},
        {0, 7, [] { ChForceStepDLL(10000); }, ""},
        {6, 7, [] { SendGotoStep(1000, 1); }, ""},
    };
    test::SupervisedBench bench;
    test::Cable cable;
    bench.open();
    for (const auto &c : cases) {
        bench.settings.SystemType = qint16(c.type);
        bench.boards[0].activeChan = quint8(c.activeChan);
        ASSERT_TRUE(test::eventually([] { return isReady(0); })); // or the wait would begin with a poll
        {
            const auto board =
                *c.fromByte16 ? test::Cable::answerNextRequest({test::replyFrame(0, 4, QByteArray(50, 0))})
                              : std::jthread();
            c.send();
        }
        EXPECT_EQ(cable.requests().value(0).mid(16, 17).toHex(' '), c.fromByte16) << &c - cases;
    }
    EXPECT_EQ(bench.countEvents(0, 102), 0);
}

// A status follows each data point. The late answer to a poll must not pass for that to a jump.
TEST(Goto, IsRepeatedWhenItIsLostBehindADataPoint)
{
    test::SupervisedBench bench;
    bench.boards[0].activeChan = 7;
    bench.open();
    bench.status[channel].Chan = channel;
    int jumps = 0;
    {
        const std::jthread board([&](const std::stop_token &stop) {
            constexpr int commandAt = 14, kindAt = 15;
            auto port = test::must(platform::EthernetPort::open("boards0"));
            while (!stop.stop_requested()) {
                const QByteArrayView request = test::must(port.receive(std::chrono::milliseconds(5)));
                if (request.isEmpty() || !request.startsWith("B00000"))
                    continue;
                if (platform::valueAt<quint16>(request, commandAt) != 0xFFFF) {
                    jumps += request[kindAt] == char(GotoKind::FromTo); // lost
                    continue;
                }
                for (const int RF1 : {1, 0xC1}) {
                    platform::sleepMs(2);
                    const test::Block block{.key = channel, .RF1 = RF1};
                    test::must(port.send(test::replyFrame(0, 1, block.bytes())));
                }
            }
        });
        ChForceStepDLL(channel);
    }
    EXPECT_GT(jumps, 1);
}

TEST(Goto, ABalancerEndsItsOwnStep)
{
    test::SupervisedBench bench;
    test::Cable cable;
    bench.open();
    neighbours::exec().activeStepType = [](int) { return 40; };
    neighbours::devices().leadsBalancing = [](int) { return true; };
    neighbours::devices().ForceStopBalancing = [](int) { asked << "stop balancing"; };
    ChForceStepDLL(channel);
    EXPECT_THAT(asked, ElementsAre("stop balancing"));
    EXPECT_THAT(cable.requests(), ElementsAre());
}

// No wire is open, so that every command fails at once.
struct Type1 : testing::Test {
    Type1()
    {
        bench.initialize();
        bench.reports(channel, Active, 1);
        bench.status[channel].Step = 4;
        test::putFile(file, {});
        neighbours::start().ForceChannelToStep = [](int, int step, neighbours::ForceMode) {
            asked << QString::number(step);
            return true;
        };
    }

    // 2 A; the settled samples lie on a line that begins 50 mV above the one under load.
    static records::VBchInfoType endOfPulse()
    {
        records::VBchInfoType record{.RF1 = 27, .RF2 = 17, .GOTO_byte1 = 9};
        for (int sample = 0; sample < 20; ++sample)
            record.aux_data.AsWords[20 - sample] = quint16(sample == 0 ? 40000 : 40655 + 3 * sample);
        record.aux_data.AsWords[21] = 26214;
        return record;
    }

    QList<int> recordedReasons() const
    {
        const QByteArray bytes = test::contentOf(file);
        QList<int> reasons;
        for (qsizetype at = 10; at < bytes.size(); at += 264)
            reasons << quint8(bytes[at]);
        return reasons;
    }

    test::SupervisedBench bench{{.systemType = 1}};
    const QString file = bench.sysPath + "\\Active\\B000\\Cell.0003";
};

TEST_F(Type1, AJumpIsOneRecordAStopAndThenTheNewStep)
{
    ChForceStepFromToDLL(channel, 5, 8, 199, 0);
    ChForceStepFromToDLL(channel, 5, 3, 164, 0);
    StoreType1Status(channel, {.RF1 = 1, .voltage = 5}, Outcome::DataPoint);
    EXPECT_EQ(+bench.status[channel].voltage, 0);
    StoreType1Status(channel, {.RF1 = 30, .RF2 = 192, .Rec_Number = 1}, Outcome::Status);
    EXPECT_THAT(asked, ElementsAre("7"));

    StoreType1Status(channel, {.RF1 = 30, .RF2 = 192}, Outcome::DataPoint);
    StoreType1Status(channel, {.RF1 = 1, .RF2 = 1, .voltage = 6}, Outcome::DataPoint);
    StoreType1Status(channel, {.RF1 = 31, .RF2 = 193}, Outcome::DataPoint);
    EXPECT_THAT(recordedReasons(), ElementsAre(199, 1, 193));
    EXPECT_EQ(std::pair(+bench.status[channel].Step, +bench.status[channel].voltage), std::pair(4, 6));
}

TEST_F(Type1, AChannelWithAProblemKeepsItsReasonInAJump)
{
    bench.reports(channel, Problem, 29);
    bench.status[channel].RF2 = records::StopReason::BoardReset;
    ChForceStepFromToDLL(channel, 5, 8, 199, 0);
    EXPECT_EQ(+bench.status[channel].RF2, records::StopReason::BoardReset);
    EXPECT_THAT(recordedReasons(), ElementsAre());
}

TEST_F(Type1, ATestThatEndsWithAJumpShowsItsLastVoltage)
{
    bench.status[channel].voltage = 6;
    ChForceStepFromToDLL(channel, 5, 8, 133, 0);
    StoreType1Status(channel, {.RF1 = 30, .RF2 = 192}, Outcome::DataPoint);
    StoreType1Status(channel, {.RF1 = 31, .RF2 = 193}, Outcome::DataPoint);
    EXPECT_EQ(+bench.status[channel].voltage, 6);
}

TEST_F(Type1, AJumpThatNeverHappensIsGivenUp)
{
    base::arrays().singleSteps[channel] = {.ToStep = 7, .SetTime = platform::tick32() - 300'001};
    StoreType1Status(channel, {.RF1 = 1}, Outcome::Status);
    EXPECT_EQ(base::arrays().singleSteps[channel].ToStep, -1);
}

TEST_F(Type1, AWaitThatIsOverDoesNotBeginAnewWhenItsBoardIsBack)
{
    bench.reports(channel, Waiting, 22);
    ChForceStepFromToDLL(channel, 5, 8, 199, 0);
    bench.reports(channel, Available, 22);
    bench.follow(channel);
    EXPECT_EQ(bench.positions[channel].Stat, Available);
}

TEST_F(Type1, ThePulseResistanceChoosesTheNextStep)
{
    EXPECT_NEAR(PulseResistance(endOfPulse(), channel), 0.025, 1e-4);
    StoreType1Status(channel, endOfPulse(), Outcome::Status);
    EXPECT_THAT(asked, ElementsAre("8")) << "no pulse step";

    neighbours::start().ReadStoredStep = [](int, int) { return 28; };
    const struct {
        quint8 oper;
        quint16 tenthsOfMilliohms;
        const char *step;
    } cases[] = {{2, 150, "8"}, {2, 300, "5"}, {3, 300, "8"}, {3, 150, "5"}, {1, 150, "5"}};
    for (const auto &c : cases) {
        base::PutCompiledEndCond(channel, 4, 0,
                                 {.SType = 41, .Oper = c.oper, .WorkArea = {0, 0, 0, c.tenthsOfMilliohms}});
        bench.status[channel].RF1 = 28;
        StoreType1Status(channel, endOfPulse(), Outcome::Status);
        EXPECT_EQ(asked.last(), c.step) << &c - cases;
    }
    EXPECT_EQ(recordedReasons().value(0), 0x81);
}

// Such a reply answers a poll from before the step. The board that didn't get its step asks on.
TEST_F(Type1, ALateReplyDoesNotSendTheNextStepAgain)
{
    const records::VBchInfoType asks{
        .RF1 = 27, .RF2 = 17, .test_time = 100, .Rec_Number = 7, .GOTO_byte1 = 6};
    const records::VBchInfoType runs{.RF1 = 1, .test_time = 100, .Rec_Number = 8};
    StoreType1Status(channel, asks, Outcome::Status);
    StoreType1Status(channel, asks, Outcome::Status);
    StoreType1Status(channel, runs, Outcome::Status);
    StoreType1Status(channel, asks, Outcome::Status);
    StoreType1Status(channel, runs, Outcome::Status);
    StoreType1Status(channel, asks, Outcome::Status);
    EXPECT_THAT(asked, ElementsAre("5"));
    EXPECT_EQ(+bench.status[channel].Rec_Number, 8);

    StoreType1Status(channel, asks, Outcome::Status);
    EXPECT_THAT(asked, ElementsAre("5", "5"));
}

TEST_F(Type1, AChannelInMaintenanceShowsLowerReadingsAtOnceAndGetsNoStep)
{
    const auto shows = [&](quint16 word) {
        StoreType1Status(channel, {.RF1 = 1, .voltage = word, .test_time = word}, Outcome::Status);
        return bench.status[channel].voltage == word;
    };
    base::arrays().underMaintenance.insert(channel);
    EXPECT_TRUE(shows(5) && shows(4) && shows(3));
    StoreType1Status(channel, endOfPulse(), Outcome::Status); // of a test before
    EXPECT_THAT(asked, testing::IsEmpty());
    base::arrays().underMaintenance.clear();
    bench.positions[channel].Stat = RemoteMaintenance;
    EXPECT_TRUE(shows(2));
}

TEST_F(Type1, AnImpedanceMeasurementHoldsRecordsBackForASecondAndNoLonger)
{
    bench.boards[0].ACimpInProgress = platform::tick32();
    StoreType1Status(channel, {.RF1 = 1}, Outcome::DataPoint);
    EXPECT_THAT(recordedReasons(), ElementsAre());

    bench.boards[0].ACimpInProgress = platform::tick32() - 5000;
    PollTester(0, 0, 1);
    EXPECT_EQ(bench.boards[0].ACimpInProgress, 0u);
}

TEST_F(Type1, APendingPowerFailureStopsAtTheNextStatus)
{
    bench.positions[channel].Flags = 8;
    StoreType1Status(channel, {.RF1 = 1}, Outcome::Status);
    EXPECT_EQ(bench.positions[channel].Stat, PowerFail);
    EXPECT_EQ(bench.positions[channel].Flags, 0);
}

TEST_F(Type1, AnIdleBoardEndsNoTestThatStillHasItsFile)
{
    bench.reports(channel, Active, 0);
    bench.reports(channel + 1, Active, 0);
    bench.follow(channel);
    bench.follow(channel + 1);
    EXPECT_EQ(bench.positions[channel].Stat, Active);
    EXPECT_EQ(bench.positions[channel + 1].Stat, Available);
}

} // namespace
