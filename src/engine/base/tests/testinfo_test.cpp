#include "engine/base/neighbours/devices.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/arrays.h"
#include "engine/library/linkedengine.h"
#include "platform/bytes.h"
#include "platform/processes/programversion.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/testinfo.h"
#include "testing/bench/bench.h"

using namespace engine::base;
using namespace test;

TREVIK_PROGRAM_VERSION(3, 4, 5, 211);

namespace {

// Each image's footer starts with the image's name.
void installImages()
{
    for (const QByteArray name :
         {"cntl1", "cntl8", "cntl8_NICE32", "cn256", "ctl32", "R950", "R950m", "AI", "smb", "servr"})
        putFile(Bench::rootPath + "\\V5_" + name + ".bin", QByteArray("code" + name.leftJustified(55)));
}

QByteArray blockAt(int offset, int size)
{
    return platform::bytesOf(TestInfoBlock()).toByteArray().mid(offset, size);
}

QByteArray footerAt(int offset, int channel = 0)
{
    FillTestInfoBlock(channel);
    return blockAt(offset, 55).trimmed();
}

} // namespace

TEST(TestInfo, TakesTheFootersOfTheImagesInUse)
{
    Bench bench(engine::linkedApi(), {.auxBoards = 1});
    bench.initialize();
    EXPECT_EQ(footerAt(256), QByteArray(55, '\0'));
    installImages();
    EXPECT_EQ(footerAt(256), "AI");

    arrays().boardComms.resize(2);
    arrays().boardComms[0].CommType = TBoardComms::udp;
    EXPECT_EQ(footerAt(36), "cntl8_NICE32");
    arrays().boardComms[0].CommType = 0;
    EXPECT_EQ(footerAt(36), "cntl8");
    bench.boards[0].activeChan = 0;
    EXPECT_EQ(footerAt(36), "cntl1");

    for (const auto &[type, offset, name] :
         {std::tuple{2, 146, "cn256"}, {3, 91, "ctl32"}, {4, 201, "R950"}, {5, 201, "R950m"}}) {
        bench.settings.SystemType = qint16(type);
        EXPECT_EQ(footerAt(offset), name);
    }

    bench.settings.Smart_Battery_Boards = 1;
    EXPECT_EQ(footerAt(311), "smb");
    bench.settings.SMB3_Boards = 1;
    bench.positions[1].SMBbrd = 2;
    engine::neighbours::devices().smb3PositionStatus = [](int board, int) {
        return std::array<quint8, 9>{quint8(board)};
    };
    EXPECT_EQ(footerAt(311, 1), "servr");
    EXPECT_EQ(blockAt(670, 1), "\2");
    FillTestInfoBlock(0);
    EXPECT_EQ(blockAt(670, 9), QByteArray(9, '\0'));
}

TEST(TestInfo, DescribesTheComputer)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    putFile(Bench::sysPath + "\\System.ini", "[System_Settings]\r\nNet_Adapter_Name=gone7\r\n");
    FillTestInfoBlock(-1);
    EXPECT_EQ(blockAt(616, 50).trimmed(), "No description");
    putFile(Bench::sysPath + "\\System.ini", "[System_Settings]\r\nNet_Adapter_Name=lo\r\n");
    bench.commCounters = {{1, 2, 3}};
    UpdatePerfBuffer();
    FillTestInfoBlock(-1);
    FillTestInfoBlock(0);

    const records::TDebugData block = TestInfoBlock();
    EXPECT_EQ(blockAt(615, 51), QByteArray(".lo").leftJustified(51));
    EXPECT_EQ(+block.EngineVersion, 0x030300D3u);
    EXPECT_EQ(+block.PerfCounterHistory[9][2], 3u);
    EXPECT_GT(+block.DiskTotal, 0u);
    EXPECT_GT(+block.Memory.AvailPhys, 0u);
    EXPECT_GE(+block.Memory.TotalPhys, +block.Memory.AvailPhys);
}

TEST(TestInfo, AProgramsVersionIsReadFromItsFile)
{
    const auto version = platform::programVersion("engine_base_test.exe");
    ASSERT_TRUE(version);
    EXPECT_EQ(std::tuple(version->major, version->minor, version->release, version->build),
              std::tuple(3, 4, 5, 211));
    EXPECT_FALSE(platform::programVersion(putFile("C:\\Other.exe", "no program")));
}
