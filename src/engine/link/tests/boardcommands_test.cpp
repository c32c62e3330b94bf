/*
 * Gives boards their configuration, files, a reset with new firmware and the door lock, and checks
 * what goes over the cable or what the simulated board has taken up. The fixture switches
 * repetitions off, so a lost request stays lost and a recorded one is a command of its own.
 * Requests are found by their key, which is parameter 16 of those taken apart here. Where time is
 * measured, just a lower limit is checked, as a busy machine may take longer.
 */
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/boardconfig.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/doors.h"
#include "engine/link/commands/filetransfer.h"
#include "engine/link/tests/linkbench.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"
#include "records/channel.h"

using namespace engine;
using namespace engine::link;
using namespace test;
using records::TVBBrdTypeStruct;

namespace {

struct BoardCommands : testing::Test {
    BoardCommands()
    {
        bench.open();
        base::debugSettings().ReTxCountSysTyp0 = 0;
    }

    QByteArray configOf(const TVBBrdTypeStruct &type)
    {
        // Replaces the whole record of the board, so nothing is left over from the case before.
        bench.boards[0] = type;
        SendBoardConfig(0);
        return lastRequest(board, 8);
    }

    LinkBench bench;
    simulator::SimulatedBoard &board = bench.addBoard(Bench::Transport::Ethernet);
    Cable cable;
};

TEST_F(BoardCommands, DescribeTheBoardAsItsSystemTypeNeeds)
{
    TVBBrdTypeStruct special{
        .brdType = 3, .brkType = 9, .activeChan = 1, .minorTic = 0x102, .ad_speed = 5, .SpecialRange = 4};
    platform::setField(special.SpecialDevice, u"2", 0);
    bench.settings.RTG_voltage_Avg_shifts = 6;
    bench.setState(1, records::ChannelState(17));
    struct Case {
        qint16 systemType;
        TVBBrdTypeStruct board;
        Bytes sent;
    };
    // In the first case minorTic, 0x102, goes out with its low byte first: 2 in parameter 20 and 1
    // in 21. The 9 in 18 is brkType, and the '2' in 23 comes from SpecialDevice.
    const Case cases[] = {
        {0, special, {{16, 8}, {17, 1}, {18, 9}, {19, 1}, {20, 2}, {21, 1}, {23, '2'}, {35, 1}}},
        {3, {.brdType = 1, .SpecialRange = 2}, {{16, 8}, {17, 1}}},
        {5, {.SpecialRange = 2}, {{16, 8}, {41, 6}, {42, 0xFD}}},
        {6, {.brdType = 6, .SpecialRange = 3}, {{16, 8}, {17, 3}, {22, 1}, {35, 3}, {48, 1}}},
        {7, {.brdType = 7, .activeChan = 1}, {{16, 8}, {17, 1}, {19, 1}, {48, 2}}},
    };
    for (const Case &c : cases) {
        bench.settings.SystemType = c.systemType;
        EXPECT_EQ(parametersOf(configOf(c.board)), c.sent) << c.systemType;
    }
}

TEST_F(BoardCommands, SendOnlySwitchingDelaysThatAreSafe)
{
    // The arguments are in another order than the bytes sent, which are power off, change,
    // isolation: 19, 20 and 106 become 6a 14 13.
    const auto user = [](quint8 activeChan, quint8 isolation, quint8 change, quint8 powerOff) {
        return TVBBrdTypeStruct{.activeChan = activeChan,
                                .SWFlags = 2,
                                .PWR_OFF_USER = powerOff,
                                .CHG_CD_USER = change,
                                .ISO_CONN_USER = isolation};
    };
    struct Case {
        float amperes;
        TVBBrdTypeStruct board;
        const char *delays;
        bool isRefused = false;
    };
    // At 5 A the user's delays decide. With activeChan 0, a power off of 106 passes and 107 is
    // refused. With activeChan 1 it goes out 2 lower: 127 as 7d, which is 125. The 42 of the last
    // case becomes 40, no more than the change delay, and is refused.
    const Case cases[] = {
        {59.9f, {}, "000000"},
        {60, {}, "725030"},
        {60, {.activeChan = 7, .minorTic = 1250}, "705030"},
        {60, {.activeChan = 3, .minorTic = 1250}, "d29050"}, // beyond the limits of the user's delays
        {60, {.activeChan = 1, .minorTic = 1250}, "000000", true},
        {60, {.activeChan = 1}, "000000", true},
        {5, user(0, 19, 20, 106), "6a1413"},
        {5, user(0, 19, 20, 107), "000000", true},
        {5, user(1, 20, 40, 127), "7d2814"},
        {5, user(1, 20, 40, 42), "000000", true},
    };
    for (const Case &c : cases) {
        // The current of a single channel is enough: at 60 A the whole board gets delays, at 59.9
        // A it gets zeros.
        bench.chParms[5].dis.Imax = c.amperes;
        // The events add up over the cases, so each one looks at the difference.
        const int refusals = bench.countEvents(0, 77);
        EXPECT_EQ(configOf(c.board).mid(43, 3).toHex(), c.delays) << &c - cases;
        EXPECT_EQ(bench.countEvents(0, 77) - refusals, c.isRefused) << &c - cases;
    }
    // From the last case: 20, 40 and the 42 that has become 40. The text counts boards from 1.
    EXPECT_TRUE(eventually(
        [&] { return bench.user.seen().join(u' ').contains("settings 0x14; 0x28; 0x28 on bord 1"); }));
}

TEST_F(BoardCommands, CutFilesIntoPacedBlocks)
{
    const auto heads = [&](qsizetype size, auto send) {
        // For each request its size without two bytes, seven bytes of the block's head in hex, and
        // the number of x as a measure of the file's bytes in it.
        must(send(putFile("C:\\image.bin", QByteArray(size, 'x'))));
        QStringList result;
        for (const QByteArray &request : cable.requests())
            result << QString("%1 %2 %3")
                          .arg(request.size() - 2)
                          .arg(request.mid(14, 7).toHex())
                          .arg(request.count('x'));
        return result.join(", ");
    };
    const auto file = [](const QString &path) { return SendFileToBoard(0, path).finish(); };
    const auto image = [](const QString &path) { return SendBinSegmentFile(0, Processor::Com2, path); };

    bench.downloadBoard = 0; // keeps the polls away
    const quint64 start = platform::tick64();
    // A head has the length, low byte first, then 10, or 11 for the last block, then the offset.
    // So 2001 bytes go out at 0, at 1000 (e803) and at 2000 (d007). The last block has one x and
    // is filled up to 47 bytes (2f).
    EXPECT_EQ(heads(2001, file), "1018 e8031000007878 1000, 1018 e80310e8037878 1000, 64 2f0011d0077800 1");
    EXPECT_GE(platform::tick64() - start, 80u);
    EXPECT_EQ(heads(1000, file), "1018 e8031100007878 1000");
    // An empty file makes no block, and that is no failure.
    EXPECT_EQ(heads(0, file), "");
    // A block of an image is 16 bytes longer than its data: f803 is 1016 for 1000 bytes. The check
    // below finds these 16, all 255, right before the data.
    EXPECT_EQ(heads(1002, image), "1038 f8031300000301 1000, 64 2a0013e8030302 2");
    EXPECT_EQ(lastRequest(board, 19).mid(21, 19), QByteArray(2, 0) + QByteArray(16, char(255)) + 'x');
    EXPECT_FALSE(SendFileToBoard(0, "C:\\missing.bin").finish());
}

// It answers at once.
TEST_F(BoardCommands, GiveABoardItsTimeForEachBlock)
{
    constexpr int blocks = 5, millisecondsEach = 50;
    const QString path = putFile("C:\\image.bin", QByteArray(blocks * 1000, 'x'));
    const quint64 start = platform::tick64();
    must(SendFileToBoard(0, path).finish());
    // Five blocks have four pauses between them: 200 ms. As the board doesn't hold anything up,
    // the time is the engine's own.
    EXPECT_GE(platform::tick64() - start, quint64((blocks - 1) * millisecondsEach));
}

TEST_F(BoardCommands, SendNoFirmwareToABoardThatMissedItsReset)
{
    putFile(Bench::rootPath + "\\V5_cntl1.BIN", simulator::firmwareImage(platform::now()));
    bench.boards[0].activeChan = 0;
    // As nothing is repeated, this loses the reset itself. Were the loading to go on regardless,
    // requests with key 16 would be heard.
    board.setFaults({.lostRequests = 1});
    ResetAndReloadBoard(0);
    EXPECT_EQ(std::pair(heard(board, 16), bench.countEvents(0, 102)), std::pair(0, 1));

    ResetAndReloadBoard(0);
    EXPECT_EQ(board.with([](simulator::Board &inside) { return inside.loader.image().size(); }), 2500);
}

TEST(BoardReset, KeepsTheOtherBoardsPolledWhileItsBoardIsSilent)
{
    LinkBench bench({.channels = 16});
    simulator::SimulatedBoard &silent = bench.addBoard();
    simulator::SimulatedBoard &other = bench.addBoard();
    bench.open();
    silent.setFaults({.silent = true});
    ResetAndReloadBoard(0);
    // The test makes no pass of its own, so this many polls must come from within the wait for the
    // silent board.
    EXPECT_GT(heard(other, 255), 10);
}

TEST_F(BoardCommands, UnlockTheDoorsWithTheLastStepOfTheCountdown)
{
    SendDoorLock(0);
    doors().countdownRunning = true;
    // A step stands for five seconds, so 120 make ten minutes and the first text says 595. The
    // loop ends one step early, while the lock, 240 in parameter 25, is still being sent. The next
    // step sends the request without it and ends the countdown.
    for (int step = 1; step < 120; ++step)
        DoorUnlockCountdown(0);
    EXPECT_EQ(bench.statusTexts.first(), "Doors will unlock in 595 seconds");
    EXPECT_EQ(parametersOf(lastRequest(board, 56)), (Bytes{{16, 56}, {25, 240}}));
    DoorUnlockCountdown(0);
    EXPECT_EQ(parametersOf(lastRequest(board, 56)), (Bytes{{16, 56}}));
    EXPECT_FALSE(doors().countdownRunning);
}

} // namespace
