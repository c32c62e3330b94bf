#include "formation/core/startup.h"
#include "formation/core/tests/laboratory.h"

namespace formation {
namespace {

using testing::ElementsAre, testing::IsEmpty;

class Startup : public testing::Test
{
protected:
    Startup() { test::must(platform::makeFolders(system)); }

    std::optional<ShellStart> prepare()
    {
        shown.clear();
        return prepareShell({"C:\\Lab", "F1"}, [this](const QString &problem) { shown << problem; });
    }

    const QString system = "C:\\Lab\\System\\F1";
    QStringList shown;
};

TEST_F(Startup, MakesANewSystem)
{
    const auto start = prepare();
    ASSERT_TRUE(start) << shown.join('|').toStdString();
    EXPECT_THAT(shown, IsEmpty());
    EXPECT_EQ(start->layout.at(2, 1).StartChannel, 129);
    EXPECT_EQ(start->settings.SystemLayoutName, "Default.QFD");

    test::putFile(system + "\\System.ini", "[Hardware_Configuration]\r\nMax_Channels=128\r\n");
    EXPECT_FALSE(prepare());
    EXPECT_THAT(shown,
                ElementsAre("The formation is setup for 256 channels but the system only has 128 channels. "
                            "This is fatal! Please edit C:\\Lab\\System\\F1\\ShellSettings.cfg manually."
                            "The system will be halted."));
}

TEST_F(Startup, ReplacesAnUnsoundSystemOnlyWhenNothingRuns)
{
    ASSERT_TRUE(prepare());
    const QString tray = system + "\\Shell\\Tray\\Tvk128FlatPack.QTD",
                  settings = system + "\\ShellSettings.cfg";
    test::putFile(tray, "damaged");
    test::putFile(settings, "[SystemLayout]\r\nName=Default.QFD\r\n[Safety]\r\nVSafeHi=4.2\r\n");

    const QString running = system + "\\Active\\FormFiles\\CELLS1.Tray.001";
    test::putFile(running, "");
    EXPECT_TRUE(prepare());
    EXPECT_THAT(shown, ElementsAre("The system layout contains an illegal tray location layout."));

    test::must(platform::removeFile(running));
    EXPECT_FALSE(prepare());
    EXPECT_THAT(shown, ElementsAre("The system layout contains an illegal tray location layout. "
                                   "Re-creating default system!"));
    EXPECT_EQ(test::contentOf(tray + ".BAK"), "damaged");
    EXPECT_TRUE(test::contentOf(settings + ".BAK").contains("VSafeHi=4.2"));
    EXPECT_TRUE(prepare());

    // Without a layout the operator can still open one.
    test::must(platform::removeFile(system + "\\Shell\\System\\Default.QFD"));
    test::putFile(settings, "[SystemLayout]\r\nName=Mine.QFD\r\n");
    EXPECT_TRUE(prepare());
    EXPECT_THAT(shown, ElementsAre("Fatal problem: cannot find system layout"));
}

} // namespace
} // namespace formation
