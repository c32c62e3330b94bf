#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "testing/desktop.h"
#include "testing/support.h"
#include "widgets/windows/logout.h"

namespace {

TEST(Logout, ClosesAnUnsavedWindowInsteadAndOnlyThat)
{
    struct Case {
        const char *window;
        bool refuses, closes;
    };
    for (const Case &c :
         {Case{"saved", false, false}, Case{"stay", true, false}, Case{"close", true, true}}) {
        SCOPED_TRACE(c.window);
        test::Desktop desktop;
        QProcess program;
        program.setProcessEnvironment(desktop.environment);
        program.start(platform::programPath("unsaved_window"), {c.window});
        ASSERT_EQ(desktop.heard(), "restart 3"); // it has begun
        desktop.logOut();
        if (c.refuses) {
            EXPECT_EQ(desktop.heard(), "wants to ask");
            desktop.letAsk();
            EXPECT_EQ(desktop.heard(), "refused");
        }
        EXPECT_EQ(desktop.heard(), "restart 3");
        EXPECT_EQ(program.waitForFinished(c.closes ? -1 : 100), c.closes);
        program.kill();
        program.waitForFinished();
    }
}

// While a tester ends, it asks nothing any more. An editor that kept silent then would lose its work.
TEST(Logout, IsLeftToTheEditorsOnceTheTestersWindowIsGone)
{
    const auto isAnswered = [] { return platform::InstanceLock::isHeld("Logout "); };
    {
        QWidget tester;
        widgets::answerLogouts(
            tester, [] { return true; }, [] {});
        EXPECT_TRUE(isAnswered());
    }
    EXPECT_FALSE(isAnswered());
}

} // namespace
