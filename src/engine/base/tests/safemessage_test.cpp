#include "engine/base/events/safemessage.h"

#include "engine/base/events/sysevents.h"
#include "engine/library/linkedengine.h"
#include "testing/bench/bench.h"
#include "testing/support.h"

using namespace std::chrono_literals;
using engine::base::ShowSafeMessage;

namespace {

TEST(SafeMessage, ShowsNinetyNineLaterAndInOrder)
{
    test::Bench bench{engine::linkedApi()};
    QStringList expected;
    for (int i = 0; i < 100; ++i) {
        expected << QString::number(i);
        ShowSafeMessage(expected.last());
    }
    EXPECT_THAT(bench.user.seen(), testing::IsEmpty());
    ASSERT_TRUE(test::eventually([&] { return bench.user.seen().size() >= 99; }));

    expected.last() = "from a thread";
    std::thread(ShowSafeMessage, expected.last()).join();
    ASSERT_TRUE(test::eventually([&] { return bench.user.seen().size() >= 100; }));
    EXPECT_EQ(bench.user.seen(), expected);
}

TEST(SafeMessage, WaitsUntilTheOpenBoxIsClosed)
{
    std::vector<std::function<void(platform::Answer)>> boxes;
    QStringList texts;
    {
        test::Bench bench{engine::linkedApi()};
        platform::setMessageHook([&](const platform::Message &message, auto answered) {
            texts << message.text;
            boxes.push_back(answered);
        });
        ShowSafeMessage("first");
        ASSERT_TRUE(test::eventually([&] { return !boxes.empty(); }));
        for (const char *text : {"first", "first", "second"}) // as each cell of a tray may tell the same
            ShowSafeMessage(text);
        test::processEventsFor(100ms);
        ASSERT_EQ(boxes.size(), 1);
        boxes[0]({});
        ASSERT_TRUE(test::eventually([&] { return boxes.size() == 2; }));
        EXPECT_EQ(texts, QStringList({"first", "second"}));
    }
    boxes[1]({}); // closed only after the engine has gone
}

// As of a client that has asked whether it may start a procedure, and not why it may not.
TEST(SafeMessage, ShowsTheEventThatHasJustHappenedBeforeOneThatIsStillWaiting)
{
    const test::Bench bench{engine::linkedApi()};
    engine::base::ReportSysEvent({.SysEventID = 1, .DisplayedEvent = true});
    engine::base::ReportSysEvent({.SysEventID = 82, .Brd = 0, .DisplayedEvent = true});
    engine::base::showNextEvent();
    ASSERT_TRUE(test::eventually([&] { return !bench.user.seen().isEmpty(); }));
    EXPECT_THAT(bench.user.seen().first().toStdString(), testing::HasSubstr("smoke and open doors"));
    EXPECT_TRUE(engine::base::NextRecentSysEventText().startsWith("Already running"));
}

} // namespace
