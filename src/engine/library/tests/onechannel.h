#pragma once

#include "engine/library/tests/journey.h"
#include "records/channelstate.h"

namespace test {

inline Step loop(const char *count, const char *next)
{
    return Step(" Loop 1 ").end("Loop Cnt", " = ", count, next);
}

// One test on one channel of a switched-on tester.
class OneChannel : public testing::Test, protected Tester
{
protected:
    static constexpr int channel = 1;

    void SetUp() override
    {
        addBoard(Transport::Udp, 200).waitForTester();
        switchOn();
    }

    void TearDown() override { EXPECT_EQ(countEvents(0, 102), 0); }

    void suspend()
    {
        engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(reaches(channel, records::ChannelState::Suspended));
    }

    std::vector<formats::TTimeData> pointsAtEnd()
    {
        EXPECT_TRUE(eventually([&] { return stateOf(channel) == records::ChannelState::Completed; }))
            << int(stateOf(channel)) << user.seen().join(u'\n').toStdString();
        return pointsOf(channel);
    }
};

} // namespace test
