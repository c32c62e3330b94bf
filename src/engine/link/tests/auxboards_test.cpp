/*
 * Runs the engine with a channel board and two auxiliary boards, all simulated, and follows the
 * data both ways. Inputs are set inside a board, fetched with a poll and looked up in the
 * channels' status and the shared arrays. Digital outputs are set through a channel's pattern, a
 * stop, a start or the maintenance, and read back from inside the board. A file MaintDIO.cfg in
 * the system folder stands for a running maintenance, so the tests' order of creating it, stopping
 * and refreshing matters. The last test looks at the bytes on the cable instead.
 */
#include "engine/base/state/arrays.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/tests/linkbench.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"

using namespace engine;
using namespace engine::link;
using namespace test;
using simulator::AuxBoard;

namespace {

struct AuxBoards : testing::Test {
    AuxBoards()
    {
        bench.settings.SW_DIG_OUT_Boards = bench.settings.SW_DIG_IN_Boards = 16;
        bench.settings.SW_DO_Resume = records::wordTrue;
        bench.settings.AiThermoFilter = 40;
        bench.open();
        for (auto &lines : base::arrays().digitalLines)
            std::ranges::fill(platform::writableBytesOf(lines), char(0xFF));
    }

    void measure(std::map<int, quint16> inputs)
    {
        // Inputs that aren't named keep their value, so an empty map polls the former ones again.
        second.with([&](AuxBoard &board) {
            for (const auto &[input, value] : inputs)
                board.inputs[input] = value;
        });
        // The auxiliary boards are counted behind the one channel board, so 2 is the second of
        // them.
        PollTester(2, 0, 7);
    }

    static int outputs(simulator::SimulatedAuxBoard &board)
    {
        return board.with([](AuxBoard &inside) { return inside.moduleOutputs[0]; });
    }

    LinkBench bench{{.auxBoards = 2}};
    simulator::SimulatedBoard &channelBoard = bench.addBoard();
    simulator::SimulatedAuxBoard &first = bench.addAuxBoard(0);
    simulator::SimulatedAuxBoard &second = bench.addAuxBoard(1, Bench::Transport::Ethernet);
};

TEST_F(AuxBoards, HandEachChannelItsInputs)
{
    bench.auxBoards[1].Panel[1].Kind = 3;
    bench.auxBoards[1].Panel[1].Input[0] = {.ConstB = 10000 * 3435, .ConstC = 231};
    std::vector<quint16> &assigned = base::arrays().auxAssignments[3].AbsAuxPos;
    // Positions count from 1, with 128 to a board: 128 + 17 is input 16 of the second board, 128 +
    // 118 its input 117. The entries filled with 1 belong to the first board, which measure()
    // doesn't poll.
    assigned = {128 + 17, 128 + 18, 128 + 118};
    assigned.resize(49, 1);
    assigned.push_back(128 + 1);
    // Entry 3 belongs to the first board, so a reply of the second one must leave this word as it
    // is.
    bench.status[3].aux_data.AsWords[3] = 55;
    static int reported;
    SetHandleAutomatedTestCallBack([](qint32 board) { reported = board; });

    measure({{0, 77}, {16, 0x8000 | 12483}, {17, 0x8000}, {116, 0xABCD}, {117, 99}});
    const records::Taux_data values = bench.status[3].aux_data;
    EXPECT_NEAR(values.AsWords[0], 2500, 3);
    EXPECT_EQ(std::tuple(values.AsWords[1], values.AsWords[2], values.AsWords[3]), std::tuple(0, 99, 55));
    // Entries from 48 on come here: 48 has position 1 and is still 0, 49 has position 129 and gets
    // the 77 of input 0.
    EXPECT_THAT(base::arrays().extendedAuxReadings[3], testing::ElementsAre(0, 77));
    // These readings count from 1: the board's input 116 is at 117.
    EXPECT_EQ(bench.rawAuxReadings[1].Input[117],
              0xABCD); // where a channel's block has the high byte of its key
    EXPECT_EQ(reported, 1);

    second.setFaults({.shortReplies = 1});
    measure({});
    EXPECT_EQ(bench.rawAuxReadings[1].Input[117], 0xABCD);
}

TEST_F(AuxBoards, AverageThermocouplesOverAtMostTwentyReplies)
{
    bench.auxBoards[1].Panel[0].Kind = 2;
    for (quint16 count = 1; count <= 22; ++count) {
        measure({{0, 10 * count}, {16, 10 * count}});
        // Up to 19 replies the latest value goes through as it is. From the 20th on it is the mean
        // of the last twenty: 10 to 200 give 105, which is 200 - 95, and 30 to 220 give 125, which
        // is 220 - 95.
        EXPECT_EQ(bench.rawAuxReadings[1].Input[1], count < 20 ? 10 * count : 10 * count - 95);
        // Input 16 is the first of the next panel, which isn't of kind 2, so nothing is averaged.
        EXPECT_EQ(bench.rawAuxReadings[1].Input[17], 10 * count);
    }
}

TEST_F(AuxBoards, BringTheDigitalLinesIntoTheStatus)
{
    bench.settings.Orventa01 = 1;
    first.with([](AuxBoard &board) { board.digitalBlock[8] = 0x5A; });
    second.with([](AuxBoard &board) { board.moduleInputs = {0, 0b100, 0, 0, 1}; });
    base::arrays().digitalLines[0] = {.DigIN = {10, 490, 512, 490}}; // 512 lies beyond the modules
    base::arrays().channelInfo[0].DigOUT = 0x81;
    // The channel board comes last, so that its status can take up what the other two have
    // reported.
    for (const qint16 board : {1, 2, 0})
        PollTester(board, 0, 7);
    // The inputs are in the high byte and the channel's outputs in the low one: 0x0A81.
    EXPECT_EQ(bench.status[0].aux_data.AsWords[43], 0b1010 << 8 | 0x81);
    EXPECT_EQ(bench.status[0].aux_data.AsWords[47], 0x5A);
    EXPECT_EQ(base::arrays().channelInfo[0].digitalInputs, 0b1010);
    EXPECT_EQ(base::arrays().channelInfo[1].digitalInputs, std::nullopt) << "None is connected.";
}

TEST_F(AuxBoards, GetTheOutputsOfASafetyStopEvenTooSoonAndUnderMaintenance)
{
    base::arrays().digitalLines[0].DigOut[0] = 0;
    base::arrays().digitalLines[1].DigOut[7] = 481;
    base::arrays().channelInfo[0].DigOUT = 1;
    SendChannelDigitalOutputs(1, u"1XXXXXXX");
    EXPECT_EQ(std::pair(outputs(first), outputs(second)), std::pair(1, 2));

    putFile(Bench::sysPath + "\\MaintDIO.cfg", {});
    SafetyChStopDLL(0, 1);
    SafetyChStopDLL(1, 1);
    EXPECT_TRUE(eventually([&] {
        RefreshAuxDigitalOutputs(false);
        return outputs(first) + outputs(second) == 0;
    }));
    const int sent = heard(first, 7);
    RefreshAuxDigitalOutputs(true);
    // Once the stop has arrived, a further refresh must send nothing while the maintenance lasts.
    EXPECT_EQ(heard(first, 7), sent);
}

TEST_F(AuxBoards, GetTheOutputsOfAGroupThatTheyHaveMissed)
{
    bench.settings.Special_GUI = 4;
    const auto group = [&] { return first.with([](AuxBoard &board) { return +board.groupOutputs[1][0]; }); };
    SendChannelDigitalOutputs(0, u"00000111");
    EXPECT_EQ(group(), 7);
    first.setFaults({.silent = true});
    SafetyChStopDLL(0, 1);
    first.setFaults({});
    // The board is heard again with this poll; the refresh then has to bring the stop it missed.
    PollTester(1, 0, 7);
    RefreshAuxDigitalOutputs(true);
    EXPECT_EQ(group(), 0);
}

TEST_F(AuxBoards, GetTheChannelsOutputsBackAfterAMaintenance)
{
    base::arrays().digitalLines[0].DigOut[0] = 1;
    SendChannelDigitalOutputs(0, u"00000001");
    const QString maintenance = Bench::sysPath + "\\MaintDIO.cfg";
    putFile(maintenance, {});
    SendMaintDigitalOutputs(QByteArray(64, 4));
    RefreshAuxDigitalOutputs(true);
    EXPECT_EQ(outputs(first), 4);

    must(platform::removeFile(maintenance));
    RefreshAuxDigitalOutputs(true);
    EXPECT_EQ(outputs(first), 2);
}

TEST_F(AuxBoards, GetAChannelsOutputsBackWithItsStartButNotAfterAReset)
{
    bench.settings.Special_GUI = 4;
    const auto group = [&] { return first.with([](AuxBoard &board) { return +board.groupOutputs[1][1]; }); };
    SendChannelDigitalOutputs(3, u"00001101");
    ChStopDLL(3, 0, 0);
    // The outputs are already off at the second stop. If it saved them again, the start below
    // would bring back nothing.
    ChStopDLL(3, 0, 0);
    EXPECT_EQ(group(), 0);
    // Read anew from the files, so what the start brings back must have been stored there.
    must(LoadDigitalOutputs());
    ChStartDLL(3);
    // Of 1101 the three low bits arrive, 5, moved up by three places for channel 3: 40.
    EXPECT_EQ(group(), 5 * 8);

    ChStopDLL(3, 0, 0);
    channelBoard.setFaults({.silent = true});
    ChStartDLL(3);
    EXPECT_EQ(group(), 0) << "without an answer";
    UpdateChannelState(int(Mode::Charge), 0, 3);
    EXPECT_EQ(group(), 5 * 8) << "of a start that has arrived all the same";

    channelBoard.setFaults({});
    ChStopDLL(3, 0, 0);
    // Drops what the stop has just saved, so the start has nothing to bring back.
    ClearSavedDigitalOutputs(3);
    ChStartDLL(3);
    EXPECT_EQ(group(), 0);
}

// Above a certain number of events an hour the tester shuts down.
TEST_F(AuxBoards, AreSwitchedWithOneEventWhileTheDiskIsAway)
{
    const QString file = Bench::sysPath + "\\PresentDO.cfg";
    // A folder of the file's name makes each attempt to write the file fail.
    must(platform::makeFolders(file)); // in its place
    for (const QStringView pattern : {u"00000001", u"00000010", u"00000001"})
        SendChannelDigitalOutputs(0, pattern);
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    must(platform::moveFile(file, file + ".away"));
    RefreshAuxDigitalOutputs(true);
    EXPECT_EQ(contentOf(file).left(1), QByteArray(1, 1)) << "as soon as it is back";
}

TEST(DigitalOutputs, GoOffWithAStopUnlessUnderMaintenance)
{
    LinkBench bench({.auxBoards = 1});
    Cable cable;
    bench.settings.SW_DIG_OUT_Boards = 1;
    bench.settings.SW_DO_Resume = records::wordTrue;
    bench.open();
    base::debugSettings().ReTxCountSysTyp0 = 0;
    for (auto &lines : base::arrays().digitalLines)
        lines = {.DigOut = {9, 65535, 31}};
    base::arrays().channelInfo[0].DigOUT = 0b011;
    base::arrays().channelInfo[1].DigOUT = 0b100;
    putFile(Bench::sysPath + "\\MaintDIO.cfg", {});

    ChStopDLL(1, 0, 0);
    // The stop alone: under maintenance it switches no outputs. It saves them all the same, four
    // bytes to a channel, so channel 1's pattern is at byte 4.
    EXPECT_EQ(cable.requests().size(), 1);
    EXPECT_EQ(contentOf(Bench::sysPath + "\\SavedDO.cfg"), QByteArray(32, 0).replace(4, 1, "\4"));

    SafetyChStopDLL(1, 1);
    const QList<QByteArray> requests = cable.requests();
    ASSERT_EQ(requests.size(), 3);
    EXPECT_EQ(requests[2].mid(2, 22), "B00010SETDO_" + QByteArray::fromHex("0004 07 000100 00020000"));
}

} // namespace
