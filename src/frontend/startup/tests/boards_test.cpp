#include "frontend/startup/boards/autodisplay.h"
#include "frontend/startup/boards/messages.h"
#include "frontend/startup/boards/type18.h"
#include "platform/bytes.h"
#include "records/position.h"
#include "simulator/chamberboard/chamberboard.h"
#include "testing/frontend/laboratory.h"

namespace {

using namespace frontend;
using test::must;
using testing::ElementsAre;

// Notes each frame, and gives the prepared outcomes in turn; after them every board answers.
struct BoardMessages : testing::Test {
    quint16 send(const records::MsgType *message)
    {
        sent << QByteArray(reinterpret_cast<const char *>(message->NormMsg.Msg), message->NormMsg.MsgLen);
        return outcomes.isEmpty() ? 0 : outcomes.takeFirst();
    }

    std::vector<int> commands() const
    {
        std::vector<int> codes;
        for (const QByteArray &frame : sent)
            codes.push_back(quint8(frame[14]));
        return codes;
    }

    void loadChambers(const char *count)
    {
        lab.setKey(u"System_Settings", u"Environmental_Chamber", "18");
        lab.setKey(u"System_Settings", u"Type18MaxChamber", count);
        lab.load();
    }

    // As the engine's polls do.
    bool pollUntilSent(int frames)
    {
        return test::eventually([&] { return HandleType18(false), sent.size() >= frames; });
    }

    test::Laboratory lab;
    QByteArrayList sent;
    QList<quint16> outcomes;
    test::StandIn<decltype(CheckMsg)> wire{dll::CheckMsg,
                                           [this](auto *message, auto *, auto) { return send(message); }};
};

TEST_F(BoardMessages, AFileGoesOutInBlocksUntilOneIsLost)
{
    const QString path = test::putFile("C:\\image.bin", QByteArray(2030, 'x'));
    outcomes = {AnsweredByLoader, Answered, 6}; // and one of its acknowledgements
    must(DownloadFileToBoard(2, path, 50));
    ASSERT_EQ(sent.size(), 3);
    EXPECT_EQ(sent[1], "B00020MASTER" + QByteArray::fromHex("e803 10 e803") + QByteArray(1000, 'x'));
    EXPECT_EQ(sent[2], "B00020MASTER" + QByteArray::fromHex("2f00 11 d007") + QByteArray(30, 'x')
                           + QByteArray(17, ' '));

    sent.clear();
    outcomes = {0, TimedOut};
    EXPECT_FALSE(DownloadFileToBoard(2, path, 50));
    EXPECT_FALSE(DownloadFileToBoard(2, test::putFile(path, QByteArray(66001, 'x')), 50));
    EXPECT_EQ(sent.size(), 2);
}

TEST_F(BoardMessages, DigitalOutputsReachOnlyTheirBoard)
{
    lab.load();
    SendDigitalOutputs(0, 1, 2);
    SendDigitalOutputs(1, 0x55, 2);
    settings().SystemType = 1;
    SendDigitalOutputs(0, 0x55, 0xAA);
    state().BoardPositionTable[1] = records::noChannel;
    SendDigitalOutputs(0, 1, 2);
    EXPECT_THAT(
        sent,
        ElementsAre(("B00010DIGOUT" + QByteArray::fromHex("2f00 06 00 02 01 55")).leftJustified(64, ' '),
                    ("B00000MASTER" + QByteArray::fromHex("4000 08 00 00 07 e204 00 01 55 aa 30 30"))
                        .leftJustified(64, 0)));
}

TEST_F(BoardMessages, AChamberGetsItsSetPointAndLosesItWithItsLastChannel)
{
    loadChambers("9");
    records::TEVChamberStatus &chamber = state().EVChamberStatus[9];
    chamber.SetTemp = 25;
    outcomes = {TimedOut};
    SetEvChmbrVB(9);
    ASSERT_THAT(commands(), ElementsAre(255, 255, 40));
    EXPECT_EQ(sent[1].left(20), "B000h0MASTER" + QByteArray::fromHex("4000 ffff 80 38 f0 00"));
    EXPECT_EQ(sent[2].mid(14, 33), QByteArray::fromHex("28 11 0040").leftJustified(32, 0) + '0');
    SetEvChmbrVB(9);
    EXPECT_EQ(std::pair(+chamber.ActTemp, +chamber.ChamberState), std::pair(25.0f, 2));

    const auto storedOutput = [] {
        return platform::valueAt<quint16>(test::contentOf(systemFile(u"Type18Chamber.cfg")), 8 * 128 + 24);
    };
    state().positions[0].EVchamber = state().positions[1].EVchamber = 9;
    StopEVChamber(0);
    HandleType18(false);
    EXPECT_EQ(std::pair(storedOutput(), sent.size()), std::pair(quint16(16384), qsizetype(3)));
    state().positions[0].EVchamber = 0;
    StopEVChamber(1);
    EXPECT_EQ(storedOutput(), 0);
    EXPECT_EQ(sent.last().mid(14, 4), QByteArray::fromHex("28 11 0000"));
}

// Channels wait for each other by such a step.
TEST_F(BoardMessages, AStepWithoutATemperatureLeavesTheChamberAsItIs)
{
    loadChambers("1");
    records::TEVChamberStatus &chamber = state().EVChamberStatus[1];
    chamber.SetTemp = 50;
    SetEvChmbrVB(1);
    EXPECT_EQ(sent.size(), 2);
    chamber.ChamberState = 0;
    chamber.SetTemp = -500;
    SetEvChmbrVB(1);
    SetEvChmbrVB(1);
    EXPECT_EQ(sent.size(), 2);
    EXPECT_EQ(std::pair(+chamber.ActTemp, +chamber.ChamberState), std::pair(50.0f, 1));
}

TEST_F(BoardMessages, AChamberWhoseBoardIsSilentHasNoReading)
{
    loadChambers("8");
    test::Operator user;
    records::TEVChamberStatus &chamber = state().EVChamberStatus[1];
    const auto passes = [&] {
        for (int pass = 0; pass < 3; ++pass)
            SetEvChmbrVB(1);
        return std::tuple(+chamber.ChamberState, +chamber.ActTemp, chamber.ReadTime > 0);
    };
    chamber.SetTemp = 60;
    outcomes = {TimedOut};
    EXPECT_EQ(passes(), std::tuple(1, 0, false));
    EXPECT_EQ(user.seen().filter("Board 56 ").size(), 1);

    HandleType18(true);
    EXPECT_EQ(passes(), std::tuple(2, 60, true));
    outcomes = {Answered, TimedOut}; // which misses the new output only
    chamber.ChamberState = 0;
    chamber.SetTemp = 20;
    EXPECT_EQ(passes(), std::tuple(1, 0, false));
}

TEST_F(BoardMessages, AChamberBoardIsStartedOnlyAfterAWholeDownload)
{
    loadChambers("2");
    outcomes = {4, 4, TimedOut};
    HandleType18(true);
    HandleType18(false);
    EXPECT_THAT(commands(), ElementsAre(255, 16, 16));
    EXPECT_EQ(lab.window.statusTexts.value(0), "Download board:   56");

    sent.clear();
    outcomes = {4};
    HandleType18(true);
    ASSERT_TRUE(pollUntilSent(8));
    EXPECT_THAT(commands(), ElementsAre(255, 16, 16, 17, 8, 255, 40, 41));

    // A forced pass right behind a download.
    sent.clear();
    outcomes = {4};
    must(LoadType18ChamberConfig());
    HandleType18(false);
    HandleType18(true);
    EXPECT_THAT(commands(), ElementsAre(255, 16, 16, 17, 8, 255, 40, 41));
}

TEST(ChamberBoard, GetsItsOutputsOverTheWireAndAgainAfterALossOfPower)
{
    test::Laboratory lab;
    lab.setKey(u"System_Settings", u"Environmental_Chamber", "18");
    simulator::SimulatedChamberBoard board(std::make_unique<simulator::ChamberBoard>(55),
                                           must(simulator::openBoardWire(55, "boards0")));
    const auto isAtHalfScale = [&] {
        return std::abs(board.with([](const auto &outputs) { return outputs.volts(7); }) - 5.3) < 0.001;
    };
    lab.switchOn();
    state().EVChamberStatus[8].SetTemp = 50;
    SetEvChmbrVB(8);
    EXPECT_TRUE(lab.runUntil(isAtHalfScale));

    board.with([](auto &outputs) { outputs.reset(); });
    HandleType18(true);
    EXPECT_TRUE(lab.runUntil(isAtHalfScale));
    EXPECT_THAT(lab.window.statusTexts, testing::Contains("Download board:   56"));
}

TEST_F(BoardMessages, TheFixtureLibrarysMessagesPassTheFilter)
{
    lab.setKey(u"R340_Settings", u"Enabled", "1");
    lab.load();
    QByteArray text;
    const test::StandIn display(dll::GetAutoDisplayData, [&](AutoDisplayData *data) {
        std::ranges::copy(text.leftJustified(16), data->begin());
    });
    for (const auto &[filter, shown] : {std::pair{-1, "first"}, {3, "dropped"}, {0, "third"}}) {
        settings().Debug01 = filter;
        text = shown;
        HandleAutomatedTest(2);
    }
    ASSERT_EQ(sent.size(), 2);
    EXPECT_TRUE(sent[0].startsWith("B0003") && sent[0].contains("first") && sent[1].contains("third"));
}

} // namespace
