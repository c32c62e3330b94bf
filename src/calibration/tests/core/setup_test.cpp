#include "calibration/core/setup/systemsetup.h"
#include "calibration/core/start/startup.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "testing/support.h"

using namespace calibration;
using namespace test;

namespace {

const Paths lab{"C:\\Trevik", "C:\\Trevik\\System\\Lab7", "Lab7"};

TEST(ANewSystem, HasAllThatItsTypeNeeds)
{
    struct Case {
        int type, boards, channels, lastBoard, lastPosition;
    };
    for (const Case &c : {Case{0, 2, 16, 1, 7}, {1, 1, 256, 0, 255}, {3, 2, 64, 1, 31}, {7, 3, 24, 2, 7}}) {
        for (const char *name : {"System.ini", "Tester_ID.txt", "ChData.cfg", "Ext.cfg", "Brd.cfg"})
            must(platform::removeFile(lab.inSystem(name)));
        must(setUpSystem(lab, {.SystemType = c.type, .ChanContBrd = c.boards, .MaxChannels = c.channels}));
        EXPECT_FALSE(needsSetup(lab));
        Tester tester;
        EXPECT_THAT(must(tester.load(must(prepareSystem()))), testing::IsEmpty()) << c.type;
        EXPECT_EQ(tester.channelAt(c.lastBoard, c.lastPosition), c.channels - 1) << c.type;
        EXPECT_EQ(tester.ChParms[c.channels - 1].maxV, 5) << c.type;
    }
}

TEST(ANewSystem, KeepsTheCalibrationsOfAnOlderOne)
{
    must(setUpSystem(lab, {}));
    Tester tester;
    must(tester.load(lab));
    must(tester.ChParms.change(3, [](records::ChParm &channel) { channel.maxV = 60; }));
    must(platform::removeFile(lab.inSystem("System.ini")));

    SystemSetup setup = must(readSetup(lab));
    EXPECT_EQ(setup.MaxChannels, 8);
    setup.ChanContBrd = 2;
    setup.MaxChannels = 17;
    EXPECT_FALSE(setUpSystem(lab, setup));
    EXPECT_TRUE(platform::isMissing(lab.inSystem("System.ini")));
    setup.MaxChannels = 16;
    must(setUpSystem(lab, setup));
    must(tester.load(lab));
    EXPECT_EQ(tester.ChParms[3].maxV, 60);
    EXPECT_EQ(tester.ChParms[15].maxV, 5);
}

// Versions before stored zeros for them.
TEST(ChannelsThatATesterHasGotLater, LieOnPlacesOfTheirOwn)
{
    must(platform::removeFile(lab.inSystem("System.ini")));
    must(setUpSystem(lab, {.ChanContBrd = 2, .MaxChannels = 16}));
    const QString path = lab.inSystem("Ext.cfg");
    const QByteArray stored = contentOf(path);
    putFile(path, stored.first(stored.size() / 2).leftJustified(stored.size(), '\0'));
    Tester tester;
    must(tester.load(lab));
    EXPECT_EQ(tester.channelAt(0, 0), 0);
    EXPECT_EQ(tester.channelAt(1, 7), 15);
}

TEST(Names, MayBeOfEveryScript)
{
    EXPECT_TRUE(checkSystemName("实验室 1"));
    EXPECT_TRUE(checkRootFolder("D:\\电池测试"));
}

TEST(Names, ThatLeadElsewhereAreRefused)
{
    for (const char *name :
         {"", "..", "a\\b", "a\"b", "1234567890123456789012345678901234567890123456789012345678901234x"})
        EXPECT_FALSE(checkSystemName(name)) << name;
    EXPECT_TRUE(checkSystemName("Lab 7"));
    for (const char *folder : {"", "C:", "Trevik", "C:\\..\\a", "C:\\a\\\\b", "\\\\server\\share"})
        EXPECT_FALSE(checkRootFolder(folder)) << folder;
    EXPECT_TRUE(checkRootFolder("D:\\Testers\\Trevik"));
}

} // namespace
