#include "autotest/autotest.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/arrays.h"
#include "engine/link/commands/commands.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/images.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/firmware/setuptime.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "platform/files/paths.h"
#include "platform/processes/library.h"
#include "records/channel.h"

using namespace engine;
using simulator::firmwareImage;
using test::asked;
using test::Bench;
using testing::ElementsAre;
using enum records::ChannelState;

namespace {

constexpr double newEnough = 45908; // 8 September 2025

void putImages(const QByteArray &image)
{
    for (const char *name : {"\\v5_cntl1.bin", "\\v5_cntl8.bin", "\\V5_cntl8_NICE32.BIN"})
        test::putFile(Bench::rootPath + name, image);
}

TEST(FirmwareImages, AreChosenBySystemTypeBoardAndWire)
{
    const struct {
        int type, activeChan, SpecialRange, CommType;
        const char *name;
    } cases[] = {{0, 0, 0, 1, "v5_cntl1.bin"},        {0, 0, 4, 0, "v5_cntl8.bin"},
                 {0, 7, 0, 1, "v5_cntl8_nice32.bin"}, {2, 7, 0, 0, "v5_cn256.bin"},
                 {5, 0, 0, 0, "v5_R950m.bin"},        {6, 0, 0, 1, "v5_cntl8.bin"}};
    test::SupervisedBench bench({.auxBoards = 1});
    bench.initialize();
    for (const auto &c : cases) {
        bench.settings.SystemType = qint16(c.type);
        bench.boards[0].activeChan = quint8(c.activeChan);
        bench.boards[0].SpecialRange = quint8(c.SpecialRange);
        base::arrays().boardComms[0].CommType = quint8(c.CommType);
        EXPECT_EQ(platform::fileNameOf(link::FirmwareFileName(0)), c.name);
    }
    EXPECT_EQ(link::FirmwareFileName(1), "C:\\Trevik\\v5_ai.bin");
    EXPECT_EQ(link::FirmwareFileName(2), "");
}

TEST(FirmwareImages, EveryFaultOfAFooterIsTold)
{
    test::SupervisedBench bench;
    bench.initialize();
    test::putFile(bench.rootPath + "\\v5_cntl1.bin", firmwareImage(newEnough - 1, "@For Lab 1"));
    test::putFile(bench.rootPath + "\\v5_cntl8.bin", firmwareImage(newEnough, "Plain").chopped(3) + "abc");
    CheckFileVersion(0, -1);
    EXPECT_THAT(bench.messages(4).join(u'|').toStdString(),
                testing::MatchesRegex(
                    "The v5_cntl1.bin must be newer than [^|]*25[^|]*\\|The v5_cntl8.bin is corrupt "
                    ".2.\\|The v5_cntl8.bin is corrupt .3.\\|2  binary files have problems.*"));
    char names[256];
    GetSpecialBINString(names);
    EXPECT_STREQ(names, "For Lab 1; ");
}

TEST(FirmwareImages, AMissingOneIsNotCalledCorrupt)
{
    test::SupervisedBench bench;
    bench.initialize();
    test::putFile(bench.rootPath + "\\v5_cntl1.bin", firmwareImage(newEnough, "Plain"));
    CheckFileVersion(0, -1);
    EXPECT_THAT(bench.messages(2),
                ElementsAre("The v5_cntl8.bin is missing. Restore the file.",
                            "One binary file has problems. The program may not work correctly."));
}

TEST(Libraries, ThoseOfAWrongVersionAreCounted)
{
    test::SupervisedBench bench;
    bench.settings.R340_Enabled = records::wordTrue;
    bench.initialize();
    neighbours::instruments().FRAdllVersion = [] { return std::optional(2); };
    CheckFileVersion(-1, 0);
    const QStringList seen = bench.messages(2);
    EXPECT_TRUE(
        seen.contains("Wrong version of TvkFRAlib.dll.\n\rVersion 3 required. TvkFRAlib.dll is version 2"));
    EXPECT_THAT(seen.filter("MemShare") + seen.filter("AutoTest"), ElementsAre());
    EXPECT_TRUE(
        test::eventually([&] { return bench.user.seen().last().endsWith("may not work correctly."); }));
}

TEST(Libraries, AFixtureIsToldOfADownloadOnItsDisplay)
{
    test::SupervisedBench bench({.systemType = 1, .auxBoards = 2});
    bench.settings.R340_Enabled = records::wordTrue;
    test::Cable cable;
    bench.open();
    link::SendAuxDownloadNotice(2);
    EXPECT_EQ(cable.requests().value(0).mid(2, 19), QByteArray("B00020AICNFG\0\4\7\0\4\0\0", 19));

    const auto collect = test::must(platform::Library::open(autotest::libraryName))
                             .find<decltype(autotest::ReturnAutoDisplayData)>("ReturnAutoDisplayData");
    const qint16 auxBoard = 1, board = 2;
    autotest::BoardMessage message;
    ASSERT_EQ(collect(&auxBoard, &board, &message), 1);
    EXPECT_STREQ(message.data() + 17, "DOWNLOAD        ");
    EXPECT_EQ(collect(&auxBoard, &board, &message), 0);
}

struct Download : testing::TestWithParam<Bench::Transport> {
    Download()
    {
        bench.open();
        neighbours::start().reloadAfterReset = [](int channel) {
            asked << QString::number(channel);
            return neighbours::ReloadOutcome::Done;
        };
    }

    QByteArray runningImage()
    {
        return board.with(
            [](simulator::Board &each) { return each.loader.isActive() ? "loader" : each.loader.image(); });
    }

    test::SupervisedBench bench{{.channels = 2}};
    simulator::SimulatedBoard &board = bench.addBoard(GetParam());
};

TEST_P(Download, ABoardWithAnotherImageIsResetAndReloadedOnce)
{
    const QByteArray image = firmwareImage(newEnough, {}, 2010);
    CheckBinVersions();
    putImages(image.first(1000)); // its copy broke off
    CheckBinVersions();
    EXPECT_EQ(runningImage(), "") << "nothing could be loaded afterwards";

    putImages(image);
    CheckBinVersions();
    EXPECT_EQ(runningImage(), "loader");
    ASSERT_TRUE(bench.runUntil([&] { return asked.size() == 2 && !link::isDownloadUnderWay(); }));
    EXPECT_EQ(runningImage(), image);
    EXPECT_THAT(asked, ElementsAre("0", "1"));
    EXPECT_EQ(bench.downloadBoard, -1);

    CheckBinVersions();
    EXPECT_EQ(std::tuple(bench.countEvents(1, 470), bench.countEvents(1, 1), bench.countEvents(0, 102)),
              std::tuple(1, 1, 0));
    EXPECT_EQ(platform::valueAt<double>(test::contentOf(bench.sysPath + "\\BinFooters.dat"), 40), newEnough);
}

// It is not polled meanwhile, and may have started them.
TEST_P(Download, ABoardTellsOfItsChannelsBeforeTheirStatesFollow)
{
    bench.downloadBoard = 0;
    board.with([](simulator::Board &each) { each.channel(1).start(); });
    link::endDownload(0);
    EXPECT_EQ(bench.status[1].Rec_Number, 1);
}

TEST_P(Download, AChannelWhoseCalibrationStaysWrongIsNotResumed)
{
    putImages(firmwareImage(newEnough));
    neighbours::start().CheckCal = [](qint32 channel) -> decltype(neighbours::start().CheckCal(0)) {
        return channel == 0 ? 2 : 0;
    };
    link::ResetAndReloadBoard(0);
    ASSERT_TRUE(bench.runUntil([&] { return bench.downloadBoard == -1; }));
    EXPECT_THAT(asked, ElementsAre("1"));
    EXPECT_EQ(bench.countEvents(0, 67), 1);
}

TEST_P(Download, OnlyRawEthernetIsPacedAndOneDownloadRunsAtATime)
{
    putImages(firmwareImage(newEnough));
    neighbours::watchdogs().InitDownload = [](int) { return true; };
    board.with([](simulator::Board &each) { each.reset(); });
    link::DownloadFirmwareFiles(0);
    EXPECT_EQ(link::isBeingSetUp(0), GetParam() != Bench::Transport::Ethernet);
    bench.downloadBoard = 5;
    link::DownloadFirmwareFiles(0);
    EXPECT_EQ(bench.countEvents(1, 1), 1);
}

// Or a board that is reset again and again would let cells start hours later.
TEST_P(Download, AWaitLeavesOutOnlyTheFirstOfEachBoard)
{
    putImages(firmwareImage(newEnough));
    link::SetUpTime setUpTime;
    for (const bool isFirst : {true, false}) {
        board.with([](simulator::Board &each) { each.reset(); });
        link::DownloadFirmwareFiles(0);
        EXPECT_EQ(setUpTime.isNow(), isFirst);
        ASSERT_TRUE(bench.runUntil([] { return !link::isDownloadUnderWay(); }));
        EXPECT_FALSE(setUpTime.isNow());
    }
}

// Which takes minutes.
TEST(ProcessorBoards, GetTheirFirmwareBeforeTheirChannelsAreSetUp)
{
    static bool areBeingProgrammed;
    areBeingProgrammed = true;
    test::SupervisedBench bench({.systemType = 6, .channels = 1});
    simulator::SimulatedBoard &board = bench.addBoard();
    bench.open();
    neighbours::devices().ProgramAuxBoards = [] { asked << "program"; };
    neighbours::devices().areAuxBoardsBeingProgrammed = [] { return areBeingProgrammed; };
    neighbours::start().reloadAfterReset = [](int) {
        asked << "load";
        return neighbours::ReloadOutcome::Done;
    };
    putImages(firmwareImage(newEnough));
    link::SetUpTime setUpTime;
    board.with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(bench.runUntil([] { return asked.contains("program") && !link::isDownloadUnderWay(); }));
    bench.positions[0].Stat = Active;
    ASSERT_TRUE(bench.runUntil([&] { return bench.positions[0].Stat == NoController; }));
    EXPECT_TRUE(setUpTime.isNow());
    link::startChannel(0);
    EXPECT_EQ(board.with([](simulator::Board &each) { return each.heard(24); }), 0) << "it has no test yet";

    areBeingProgrammed = false;
    ASSERT_TRUE(bench.runUntil([] { return asked.contains("load") && !link::isDownloadUnderWay(); }));
    EXPECT_THAT(asked, ElementsAre("program", "load"));
}

INSTANTIATE_TEST_SUITE_P(, Download, testing::Values(Bench::Transport::Udp, Bench::Transport::Ethernet),
                         [](const auto &each) {
                             return each.param == Bench::Transport::Udp ? "Udp" : "Ethernet";
                         });

} // namespace
