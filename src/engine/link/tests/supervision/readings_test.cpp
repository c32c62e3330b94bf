#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/channelreadings.h"
#include "engine/link/readings/userdllinfo.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/supervision/problems.h"
#include "engine/link/supervision/userfunctions.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/devices/auxiliary.h"
#include "records/positionext.h"
#include "records/procedures/userdll.h"
#include "records/readings.h"

#include <QDateTime>
#include <QFile>

using namespace engine;
using namespace engine::link;
using platform::valueAt;
using enum records::ChannelState;

namespace {

QByteArray readingsOf(int channel, ReadingParts parts)
{
    records::ChannelReadings readings{};
    GetExpressionVariable(channel, {}, readings, parts);
    return platform::bytesOf(readings).toByteArray();
}

TEST(ChannelReadings, TellTheFirst48AuxiliaryInputs)
{
    test::SupervisedBench bench({.auxBoards = 1});
    bench.initialize();
    bench.auxBoards[0].Panel[1].Kind = 4;
    bench.auxBoards[0].Panel[1].Input[0].Cal = {2, 1};
    platform::setField(bench.auxBoards[0].Panel[1].Input[0].RGE.engUnit, u"kPa");
    bench.rawAuxReadings[0].Input[17] = 10;
    base::arrays().auxAssignments[0] = {{1}, {17}};
    base::arrays().auxAssignments[1] = {{60}, std::vector<quint16>(60, 17)};

    const QByteArray one = readingsOf(0, {.auxiliary = true});
    EXPECT_EQ(std::tuple(valueAt<float>(one, 54), one[246], valueAt<quint16>(one, 294)),
              std::tuple(21, 17, 4));
    EXPECT_EQ(one.mid(390, 6), "kPaN/A");
    EXPECT_EQ(readingsOf(1, {.auxiliary = true}).mid(390 + 47 * 3, 4), QByteArray("kPa", 4));
}

TEST(ChannelReadings, PackAModulesFieldsAsFarAsTheyFit)
{
    test::SupervisedBench bench;
    bench.settings.SMB4_Boards = 1;
    bench.initialize();
    bench.positions[0].SMBbrd = 1;
    neighbours::devices().GetPosStatus = [](int, int) {
        neighbours::SMB4Scan scan{
            .settings = {.num_fields = 3,
                         .ScanList = {{.reg_addrs = 9, .storage_space = 2},
                                      {.reg_addrs = 32, .storage_space = 3, .data_offset = 5},
                                      {.reg_addrs = 33, .storage_space = 600, .data_offset = 11}}}};
        std::ranges::copy("...ab...cde...f", scan.data.RawData.begin());
        return scan;
    };
    const QByteArray readings = readingsOf(0, {.smartBattery = true});
    EXPECT_EQ(readings.mid(534, 6), QByteArray("abcde", 6));
    EXPECT_EQ(readings.mid(1558, 12).toHex(), "090000022002000300000000");
}

TEST(UserDllInfo, CutsNamesAndKeepsTheLibrarysDescription)
{
    test::SupervisedBench bench;
    bench.initialize();
    platform::setField(bench.positions[0].DataFileName, u"Cell 7.a.001");
    platform::setField(bench.positions[0].LongDref, u"A name of more than twenty-five.001");
    bench.standsAt(0, 2, {.Listing = "note"});
    base::shared().paths.ProcPath = "C:\\Süd";

    records::UserDllChannelInfo channel{.Head = {.LibraryVersion = 5, .Description = {'m', 'e'}}};
    FillUserDllChannelInfo(0, 2, channel);
    const QByteArray bytes = platform::bytesOf(channel).toByteArray();
    EXPECT_EQ(bytes.left(12).toHex(), "0701d3000303000000006d65");
    EXPECT_STREQ(bytes.constData() + 346, "Cell 7");
    EXPECT_STREQ(bytes.constData() + 2146, "note");
    EXPECT_EQ(QString::fromUtf8(channel.ProcPath.data()), platform::nativePath("C:\\Süd"));

    records::UserDllTestInfo older{.Listing = {'x'}};
    FillUserDllTestInfo(0, -1, older);
    EXPECT_STREQ(platform::bytesOf(older).data() + 115, "A name of more than twent");
    EXPECT_EQ(older.Listing[0], 0);
}

TEST(UserFunctions, OnlyLibrariesThatLieInTheirFolderAreAssigned)
{
    test::SupervisedBench bench({.channels = 3});
    test::putFile(bench.sysPath + "\\TvkUserFunctions\\Mine.dll", "x");
    test::putFile(bench.sysPath + "\\UserFunctions.cfg",
                  "Gone.dll\r\n Mine.dll \r\n..\\UserFunctions.cfg\r\nMine.dll\r\n");
    bench.initialize();
    EXPECT_THAT(userFunctionNames(), testing::ElementsAre("", "Mine.dll", ""));
}

TEST(ProblemText, FollowsTheCodeTheSystemAndTheLowestBit)
{
    const struct {
        int type, RF2;
        quint64 bits;
        int regimeLine;
        const char *beginning;
    } cases[] = {
        {0, 253, 1 << 2 | 1 << 17, 0, "Charge current safety value exceeded. Use resume"},
        {0, 253, 1 << 23, 0, "SMB refresh failed."},
        {0, 253, 1ull << 40, 0, "Unknown problem BM index 40. Check system events. Use resume"},
        {0, 253, 0, 0, "The channel was stopped for safety."}, // before this run of the program
        {1, 252, 0, 0, "Voltage or power safety exceeded"},
        {4, 252, 0, 0, "Negative capacitor voltage (<-5 V). Use Resume"},
        {5, 255, 0, 0, "Buffer full."},
        {0, 100, 0, 2, "Test procedure missing in regime"},
        {0, 100, 0, 0,
         "Problem code: 100. Use Resume to continue or Use Reset Channel, Under Actions, To Reset. Check"},
    };
    test::SupervisedBench bench;
    bench.initialize();
    for (const auto &c : cases) {
        bench.settings.SystemType = qint16(c.type);
        bench.reports(1, Problem, 29, c.RF2);
        bench.positions[1].RegimePos = quint16(c.regimeLine);
        base::arrays().safety[1].ProblemBM = c.bits;
        DispProblem(0x10001);
        EXPECT_THAT(bench.user.seen().last().toStdString(), testing::StartsWith(c.beginning));
    }
    bench.positions[1].Stat = Start;
    DispProblem(1);
    EXPECT_THAT(bench.statusTexts.join(u'|').toStdString(), testing::HasSubstr("starts by itself"));
    neighbours::dialogs().ChanShown = [](int) { return true; };
    DispProblem(1);
    EXPECT_THAT(bench.statusTexts.join(u'|').toStdString(), testing::HasSubstr("Test Initialization"));
}

TEST(ParallelResistor, CountsInTheBoardsOwnUnits)
{
    test::SupervisedBench bench;
    bench.settings.UseParallelR = records::wordTrue;
    bench.initialize();
    constexpr int idle = 0, waitsForChamber = 22, problem = 29;
    for (const auto &[channel, mode] :
         {std::pair(0, problem), {1, idle}, {2, problem}, {3, waitsForChamber}}) {
        bench.reports(channel, channel == 2 ? Starting : Active, mode);
        bench.status[channel].LastFlow = 2;
        bench.status[channel].voltage = 52428; // 4 V
        bench.positionExts[channel] = {.ParallelR = 8, .VDivHiR = 6, .VDivLoR = 2};
    }
    integrateParallelRAt(0xFFFF'FF00);
    integrateParallelRAt(3'600'000 - 0x100);

    const auto sums = bench.positionExts[0];
    records::ChannelReadings readings{};
    GetExpressionVariable(
        0, {.RF1 = 2, .amp_ticks = sums.ParallelR_amp_ticks, .watt_ticks = sums.ParallelR_watt_ticks},
        readings, {.measurements = true});
    EXPECT_NEAR(readings.Measured.Capacity, 1, 1e-5);
    EXPECT_NEAR(readings.Measured.Energy, 4, 1e-3);
    for (const int channel : {1, 3}) {
        const auto &without = bench.positionExts[channel];
        EXPECT_EQ(std::pair(+without.ParallelR_amp_ticks, +without.ParallelR_LastV), std::pair(0L, 52428));
    }
    EXPECT_EQ(+bench.positionExts[2].ParallelR_LastT, 0u);
}

TEST(ParallelResistor, ForgetsItsLastTickOverAReboot)
{
    test::SupervisedBench bench;
    bench.open();
    bench.positionExts[0].ParallelR_LastT = 5000;
    bench.positionExts[1].ParallelR_LastT = platform::tick32() + 3'600'000; // the clock was set back
    StorePosXX(-1);
    LoadPosXX();
    EXPECT_EQ(+bench.positionExts[0].ParallelR_LastT, 5000u);
    EXPECT_EQ(+bench.positionExts[1].ParallelR_LastT, 0u);

    QFile file(platform::nativePath(bench.sysPath + "\\PositionEXT.dat"));
    ASSERT_TRUE(file.open(QFile::ReadOnly)
                && file.setFileTime(QDate(2000, 1, 1).startOfDay(), QFile::FileModificationTime));
    LoadPosXX();
    EXPECT_EQ(+bench.positionExts[0].ParallelR_LastT, 0u);
}

} // namespace
