#include "engine/start/board/calibration.h"

#include "engine/link/tests/linkbench.h"
#include "records/channel.h"
#include "records/position.h"

using namespace test;

namespace {

constexpr int channel = 2;

struct Tester : LinkBench {
    explicit Tester(int systemType) : LinkBench({.systemType = systemType})
    {
        chParms[channel].chg.IoutOffset4 = -6;
        chParms[channel].dis.IoutSlope4 = 3;
        chParms[channel].minV = -2;
        chParms[channel].maxV = 6;
        open();
    }

    simulator::SimulatedBoard &board = addBoard(Transport::Ethernet);
};

TEST(Calibration, ReachesTheBoardsOfEachSystemTypeInTheirForm)
{
    constexpr char marks[] = "60 a0a0a1a1a2a2a3a3a4a3 b0b1b2b3 c0c0c1c1c2c2c3c3 0380 0040 0000 00c0";
    constexpr char plain[] = "60 faff 0100 0000 0300";
    struct Case {
        int systemType;
        const char *head; // of the block's frame, from the command byte on
        int tableCommand;
        const char *table;
        int checkOfEmptyBoard;
        bool hasPowerLimits;
    };
    const Case cases[] = {{0, "7200e1", 90, "0040 faff", 2, true}, {1, "700256", 48, "", 2, false},
                          {2, "700256", 48, "", 0, false},         {3, "700256", 48, "", 0, false},
                          {4, "7200e1", 50, marks, 0, false},      {5, "7200e1", 50, marks, 2, false},
                          {6, "7200e1", 50, plain, 2, true},       {7, "7200e1", 50, plain, 2, false}};
    for (const Case &c : cases) {
        SCOPED_TRACE(c.systemType);
        Tester tester(c.systemType);
        const int failuresBefore = tester.countEvents(0, 73);
        EXPECT_EQ(CheckCal(channel), c.checkOfEmptyBoard);
        EXPECT_EQ(tester.countEvents(0, 73) - failuresBefore, c.checkOfEmptyBoard != 0);

        SendCal(channel);
        const QByteArray head = QByteArray::fromHex(c.head), table = QByteArray::fromHex(c.table);
        EXPECT_EQ(lastRequest(tester.board, quint8(head[0])).mid(16, 3), head);
        EXPECT_EQ(lastRequest(tester.board, c.tableCommand).mid(17, table.isEmpty() ? -1 : table.size()),
                  table);
        tester.positions[channel].EndCycle = 5;
        EXPECT_EQ(CheckCal(channel), 0);

        SendFWPowerSafetyDLL(channel);
        EXPECT_EQ(tester.board.memory(channel, 32704, 16),
                  c.hasPowerLimits ? QByteArray::fromHex("ffffff00 0000ff7f 00008000 0000ff7f")
                                   : QByteArray(16, 0));
    }
}

TEST(Calibration, NewSafeVoltagesReachTheBoard)
{
    for (const int systemType : {0, 1, 2, 4, 5, 6, 7}) { // those of type 3 don't watch the voltage
        Tester tester(systemType);
        for (const float volts : {4.2f, 3.6f, 4.0f}) {
            tester.chParms[channel].chg.Vsafe = volts;
            EXPECT_TRUE(engine::start::sendSafetyValues(channel));
            const int held = tester.board.with([](simulator::Board &board) {
                return quint16(board.channel(channel).calibration().cal.VSafeHi);
            });
            EXPECT_NEAR(held / 65535.0 * 8 - 2, volts, 0.001) << "on system type " << systemType;
        }
    }
}

TEST(Calibration, TellsOfABoardThatDoesNotAnswer)
{
    Tester tester(6);
    engine::start::SendDefaultCalTable(channel);
    EXPECT_EQ(lastRequest(tester.board, 50).mid(14),
              (QByteArray::fromHex("ef00 32 60") + words({0, 0x8000}).repeated(8)).leftJustified(244, 0));

    tester.board.setFaults({.silent = true});
    EXPECT_EQ(CheckCal(channel), 3);
    EXPECT_FALSE(engine::start::sendSafetyValues(channel));
}

} // namespace
