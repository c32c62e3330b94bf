#include "platform/uithread.h"

#include "platform/time/clock.h"
#include "platform/time/ticker.h"
#include "testing/support.h"

using namespace platform;
using namespace std::chrono_literals;
using test::eventually;

namespace {

TEST(UiThread, PostsAndCallsKeepTheirOrder)
{
    std::vector<int> order;
    const std::jthread worker([&] {
        postToUi([&] { order.push_back(1); });
        postToUi([&] { order.push_back(2); });
        callOnUi([&] { order.push_back(isUiThread() ? 3 : 0); });
    });
    EXPECT_TRUE(eventually([&] { return order.size() == 3; }));
    EXPECT_EQ(order, (std::vector{1, 2, 3}));
}

TEST(UiThread, WaitingServesCallsOnceAndNothingElse)
{
    int posts = 0, calls = 0;
    std::atomic<bool> done = false;
    const std::jthread worker([&] {
        postToUi([&] { ++posts; });
        done = callOnUi([&] { ++calls; });
    });
    EXPECT_TRUE(waitServingCalls([&] { return done.load(); }));
    EXPECT_FALSE(waitServingCalls([] { return false; }, 5ms));
    EXPECT_TRUE(isInputWaiting());
    EXPECT_EQ(posts, 0);

    EXPECT_TRUE(eventually([] { return !isInputWaiting(); }));
    EXPECT_EQ(posts, 1);
    EXPECT_EQ(calls, 1);
}

TEST(Messages, AnOpenQuestionDoesNotStopThePolling)
{
    const test::Operator restoresTheHook;
    std::function<void(Answer)> answer;
    setMessageHook([&](const Message &, auto answered) { answer = answered; });
    int polls = 0;
    setWhileAsking([&] {
        if (++polls == 3)
            answer({Button::Yes, {}});
    });
    EXPECT_EQ(ask({.text = "Go on?", .buttons = {Button::Yes, Button::No}}), Button::Yes);
    setWhileAsking({});
}

TEST(Messages, WithoutAnOperatorNothingIsAgreedTo)
{
    EXPECT_EQ(ask({.text = "Overwrite?", .buttons = {Button::Yes, Button::No}}), Button::No);
    EXPECT_EQ(askText("Start", "Name:", "cell"), std::nullopt);
}

TEST(Ticker, CanBeEndedInItsOwnTickWithMoreQueued)
{
    int ticks = 0;
    std::optional<Ticker> ticker;
    ticker.emplace(0ms, 1ms, [&] {
        ticker.reset();
        ++ticks;
    });
    sleepMs(20);
    ASSERT_TRUE(eventually([&] { return !ticker; }));
    test::processEventsFor(20ms);
    EXPECT_EQ(ticks, 1);
}

// As the main timer's do while a board is silent.
TEST(Ticker, TicksThatOutlastThePeriodDoNotHoldUpTheEventLoop)
{
    int ticks = 0;
    const Ticker ticker(0ms, 1ms, [&] {
        sleepMs(3);
        ++ticks;
    });
    sleepMs(50);
    for (int round = 0; round < 3; ++round)
        processPendingEvents();
    EXPECT_LE(ticks, 6);
    EXPECT_TRUE(eventually([&] { return ticks >= 20; }));
}

} // namespace

TEST(UiThread, RestsUntilAnEventComesAndLeavesItUnprocessed)
{
    using namespace std::chrono_literals;
    ASSERT_TRUE(test::eventually([] { return !platform::waitForInput(2ms); }));
    bool ran = false;
    const std::jthread other([&] { platform::postToUi([&] { ran = true; }); });
    while (!platform::waitForInput(1h)) {
    }
    EXPECT_FALSE(ran);
    EXPECT_TRUE(test::eventually([&] { return ran; }));
}
