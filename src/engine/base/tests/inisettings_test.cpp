#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/powerfailboards.h"
#include "engine/base/stores/remoteusers.h"
#include "engine/base/tests/storefixture.h"
#include "platform/files/paths.h"
#include "records/channel.h"

#include <QFile>

using namespace engine::base;
using test::must;

namespace {

using IniSettings = test::StoreFixture;

TEST_F(IniSettings, DebugSwitchesAreCappedAndCompleted)
{
    bench.initialize();
    EXPECT_FALSE(debugSettings().LogAllEvents);
    EXPECT_FALSE(platform::fileExists(path("Debug.ini")));

    put("Debug.ini", "[WaveFormDebugging]\r\nMaxDataPointsPerBoard=500\r\nBlockJumpMethod=2\r\n");
    must(LoadDebugSettings());
    EXPECT_EQ(debugSettings().MaxDataPointsPerBoard, 128);
    EXPECT_EQ(debugSettings().BlockJumpMethod, 2);
    const QByteArray file = content("Debug.ini");
    EXPECT_EQ(file.count('='), 11);
    EXPECT_TRUE(file.contains("MaxDataPointsPerBoard=128\r\n") && file.contains("LogAllEvents=1\r\n"));
}

TEST_F(IniSettings, AnIncompleteDebugFileThatIsReadOnlyStillCounts)
{
    put("Debug.ini", "[WaveFormDebugging]\r\nBlockJumpMethod=2\r\n");
    QFile::setPermissions(platform::nativePath(path("Debug.ini")), QFile::ReadOwner);
    bench.initialize();
    EXPECT_EQ(bench.countEvents(0, 102), 0);
    EXPECT_EQ(content("Debug.ini").count('='), 1);
    EXPECT_EQ(debugSettings().BlockJumpMethod, 2);
    EXPECT_EQ(debugSettings().ReTxCountSysTyp0, 3);
}

TEST_F(IniSettings, PowerFailBoardsMoveIntoTheBoardRecords)
{
    bench.initialize();
    bench.boards[0].PowerFailFlag = 0x03;
    put("System.ini", "[Power_Fail_Settings]\r\nPower_Fail_Secondary_Board=1\r\nPower_Fail_Board_8=99\r\n");

    for (int start = 0; start < 2; ++start) {
        must(LoadPowerFailBoards());
        EXPECT_EQ(std::exchange(bench.powerFailBoard, 0), 1);
        EXPECT_EQ(std::exchange(bench.powerFailChannel, 0), 8);
    }
    EXPECT_EQ(stored<quint8>("brd.cfg", 25), 0x02);
    EXPECT_EQ(stored<quint8>("brd.cfg", 64 + 25), 0x01);
    EXPECT_EQ(content("System.ini").count("=-1\r\n"), 8);
}

struct RemoteUserList : test::StoreFixture {
    RemoteUserList()
    {
        bench.initialize();
        put(file, "[General]\r\nUseAuthentication=1\r\nTvkNetAuthenticationTimeOut=7\r\n"
                  "[User1]\r\nUserID=ann\r\nPasswordKey=a1\r\n0-based_Read_Only_Chans=9\r\n"
                  "0-based_Full_Access_Chans=8\r\n"
                  "[User2]\r\nUserID=bob\r\nPasswordKey=b2\r\n0-based_Full_Access_Chans=4,x, 2,16,-1\r\n"
                  "0-based_Read_Only_Chans=4\r\n"
                  "[User3]\r\nUserID=cy\r\n[User4]\r\n[User5]\r\nUserID=behind the gap\r\n");
        must(LoadRemoteUsers());
    }

    const QString file = "TvkNetSettings.ini";
    Array<RemoteUser> &users = remoteUsers().users;
};

TEST_F(RemoteUserList, SkipsEntriesThatNameNoChannel)
{
    ASSERT_EQ(users.count(), 3);
    EXPECT_EQ(users[1].access[2], ChannelAccess::Full);
    EXPECT_EQ(users[1].access[4], ChannelAccess::ReadOnly);
    EXPECT_EQ(std::ranges::count(users[1].access, ChannelAccess::None), 14);
    EXPECT_DOUBLE_EQ(remoteUsers().TvkNetAuthenticationTimeOut, 7.0 / 1440);
}

TEST_F(RemoteUserList, TheOthersKeepTheirOwnListsWhenOneIsRemoved)
{
    users.erase(users.begin());
    must(StoreRemoteUsers());
    must(LoadRemoteUsers());

    ASSERT_EQ(users.count(), 2);
    EXPECT_EQ(users[0].PasswordKey, "b2");
    EXPECT_EQ(users[0].fullAccessText, "4,x, 2,16,-1");
    EXPECT_EQ(std::ranges::count(users[1].access, ChannelAccess::None), 16);
    EXPECT_TRUE(content(file).contains("TvkNetAuthenticationTimeOut=7\r\n"));
}

TEST_F(RemoteUserList, AnUnreadableFileLetsNobodyInAndIsNotReplaced)
{
    must(platform::removeFile(path(file)));
    must(platform::makeFolders(path(file)));
    EXPECT_FALSE(LoadRemoteUsers());
    EXPECT_TRUE(remoteUsers().UseAuthentication && users.empty());

    must(platform::moveFile(path(file), path("Folder")));
    put(file, "readable again");
    EXPECT_FALSE(StoreRemoteUsers());
    EXPECT_EQ(content(file), "readable again");
}

TEST_F(RemoteUserList, LockedChannelsAreWrittenFromMemoryAndNoUsersLeaveNoFile)
{
    remoteUsers().LockChannelByUser = true;
    users[0].access[1] = ChannelAccess::Full;
    must(StoreRemoteUsers());
    EXPECT_TRUE(content(file).contains("0-based_Full_Access_Chans=1, 8\r\n"));

    users.clear();
    must(StoreRemoteUsers());
    EXPECT_FALSE(platform::fileExists(path(file)));
    EXPECT_FALSE(remoteUsers().UseAuthentication || remoteUsers().LockChannelByUser);
}

} // namespace
