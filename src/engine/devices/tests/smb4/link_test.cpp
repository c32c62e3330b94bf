#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/devices/smb4/communication.h"
#include "engine/link/smartbattery/boards.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "testing/bench/smb4tester.h"
#include "testing/windows/windows.h"

#include <set>

using namespace engine::devices::smb4;
using namespace test;
using enum records::ChannelState;
using simulator::Smb4Server;

namespace {

struct Smb4Link : testing::Test, Smb4Tester {
};

TEST_F(Smb4Link, ARegisterEndsAStepAndStandsInTheDataFile)
{
    switchOn();
    scan(2);
    start({rest().end("SMB Val ", ">= ", "5645/80").report("StepTime", "00:00:01"), endStep()}, {2});
    ASSERT_THAT(user.seen(), testing::IsEmpty());
    ASSERT_TRUE(reaches(2, Active));
    ASSERT_TRUE(eventually([&] { return status[2].step_time > 150; }));
    withBattery(2, [](Smb4Server::Position &pack) { pack.setWord(stateOfCharge, 80); });
    ASSERT_TRUE(reaches(2, Completed));

    formats::TReadDataFile file(dataFile(2));
    std::set<int> charges;
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;) {
        quint16 value = 0;
        float number = 0;
        QString text;
        file.GetSMBData(1, value, number, text);
        charges.insert(value);
    }
    EXPECT_THAT(charges, testing::IsSupersetOf({50, 80}));
}

TEST_F(Smb4Link, ReadsWritesAndScansTheHeader)
{
    switchOn();
    scan(1, {stateOfCharge});
    PositionDraft draft = draftWith({voltage});
    draft.headerFields = {{"0x16", "0x20", "8", "String", "0xFFFE", "MfrName", "StringASCII"}};
    must(SavePos({0, 1}, draft));
    ASSERT_TRUE(eventually([] { return word(1, voltage) == 14800; })) << "a second list is scanned too";
    ASSERT_TRUE(eventually([] { return ReadHeader(0, 1); }));
    ASSERT_TRUE(eventually([] { return GetHeaderClientDataStat(0, 1)[0] == ValidField; }));
    EXPECT_EQ(QByteArrayView(GetPosHdrStatus(0, 1).RawData).sliced(3, 8).toByteArray(), "Simulant");

    const TSMB4ReadWriteParams transfer{
        .dev_addrs = battery, .start_reg_addrs = voltage, .NumOfBytes = 2, .Data = {0x34, 0x12}};
    TSMB4WriteStat write;
    ASSERT_TRUE(WriteGeneric(0, 1, transfer));
    EXPECT_TRUE(eventually([&] { return GetWriteStatGeneric(0, 1, write); }));
    EXPECT_TRUE(eventually([] { return word(1, voltage) == 0x1234 && GetStateString(0, 1) == "Scanning"; }));

    // The reply that is lost may also be that of a ping.
    const auto resends = [&] {
        return servers[0]->with([](Smb4Server &server) { return server.heard(246); });
    };
    for (int attempt = 0; attempt < 10 && resends() == 0; ++attempt) {
        servers[0]->setFaults({.lostReplies = 1});
        TSMB4ReadData read;
        ASSERT_TRUE(ReadGeneric(0, 1, transfer));
        ASSERT_TRUE(eventually([&] { return ReadReplyGeneric(0, 1, read); }));
        EXPECT_EQ(read.Data[1], 0x12);
    }
    EXPECT_EQ(resends(), 1);
    EXPECT_FALSE(GetSMB4WordVal(1, 1, battery, voltage) || GetSMB4WordVal(0, 12, battery, voltage)
                 || StopScanning(-1, 0));
}

TEST_F(Smb4Link, AServerThatVanishesStopsTheTestsThatNeedItAndIsSetUpAgainWhenBack)
{
    settings.LostSMBOption = 1;
    switchOn();
    scan(0);
    scan(1);
    start({rest().end("StepTime", " = ", "01:00:00"), endStep()}, {0, 1});
    ASSERT_TRUE(reaches(0, Active) && reaches(1, Active));
    positions[1].SmartBatteryFlags |= 1;

    must(servers[0]->vanish());
    EXPECT_TRUE(eventually([] { return !word(0, voltage); }));
    EXPECT_TRUE(eventually([&] { // the audit itself looks only every ten seconds
        engine::neighbours::devices().CheckSmbCommunication();
        return positions[0].Stat == Problem;
    }));
    EXPECT_EQ(engine::base::arrays().safety[0].ProblemBM, 0x400000u);
    EXPECT_GE(countEvents(1, 545), 1);
    EXPECT_EQ(positions[1].Stat, Active);

    servers[0]->with(&Smb4Server::powerCycle);
    must(servers[0]->reappear());
    EXPECT_TRUE(eventually([] { return word(0, voltage) == 14800; }));
}

TEST_F(Smb4Link, TheStartWaitsForASilentBoardAndSetsAnUnreadableSetupAside)
{
    putFile(sysPath + "\\SMB4Setup.cfg", "{\"BoardSettings\":[");
    settings.SMB4_Boards = 2;
    onceOpen("CheckFWForm", [](QWidget &window) {
        const QAbstractItemModel &grid = *child<QTableView>(window, "Grid").model();
        EXPECT_TRUE(eventually(
            [&] { return grid.index(0, 3).data() == "Ready" && grid.index(1, 3).data() == "No reply"; }));
        lookAt(window);
        window.close();
    });
    switchOn();
    EXPECT_TRUE(isTold("It was set aside"));
    EXPECT_EQ(contentOf(sysPath + "\\SMB4Setup.bad"), "{\"BoardSettings\":[");
    EXPECT_TRUE(contentOf(sysPath + "\\System.ini").contains("ListenPortSMB4=57521"));

    const QByteArray empty = contentOf(sysPath + "\\SMB4Setup.cfg");
    scan(0);
    waitUntilSetupIsStored();
    EXPECT_EQ(contentOf(sysPath + "\\SMB4Setup.tmp"), empty);
    EXPECT_TRUE(contentOf(sysPath + "\\SMB4Setup.cfg").contains("\"reg_addrs\":13"));
}

TEST_F(Smb4Link, ReadsAsSoonAsNobodyElseHoldsItsPort)
{
    auto squatter = platform::Socket::open(platform::Socket::Kind::Udp);
    ASSERT_TRUE(squatter->bind({.port = 57521}));
    switchOn();
    EXPECT_TRUE(isTold("No smart battery is read"));
    squatter = platform::Socket(-1);
    scan(0);
}

TEST(SmbCommunication, AnOlderBoardsBatteryThatIsNotReadStopsItsTest)
{
    Tester tester(engine::linkedApi());
    tester.settings.SMB2_Boards = 1;
    tester.addBoard();
    tester.addSmartBatteryBoard();
    tester.switchOn();
    tester.start({rest().end("StepTime", " = ", "01:00:00"), endStep()}, {0, 1, 2});
    ASSERT_TRUE(tester.reaches(2, Active));

    const std::pair<quint8, quint32> statesAndAges[] = {{2, 1000}, {2, 6000}, {130, 1000}};
    for (quint8 channel = 0; channel < 3; ++channel) {
        tester.positions[channel].SMBbrd = 1;
        tester.positions[channel].SMBpos = channel;
        records::TSMBPosStatus &module = engine::link::smbStatusOf(0, channel);
        module.State = statesAndAges[channel].first;
        module.TimeOfLastData = platform::tick32() - statesAndAges[channel].second;
    }
    CheckSmbCommunication();
    const auto &safety = engine::base::arrays().safety;
    EXPECT_EQ((std::array{safety[0].ProblemBM, safety[1].ProblemBM, safety[2].ProblemBM}),
              (std::array<quint64, 3>{0, 0x400000, 0x80000}));
}

} // namespace
