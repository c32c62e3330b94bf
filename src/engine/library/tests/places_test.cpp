#include "engine/library/tests/journey.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/vocabulary.h"

using namespace test;
using enum records::ChannelState;

namespace {

// Discharges more than it charges, in four ranges. Its channels stand backwards on boards with empty places,
// and their numbers begin at 101.
class UnusualTester : public Tester
{
public:
    static constexpr int channels = 12, perBoard = 6, places = 8;

    UnusualTester() : Tester({.channels = channels})
    {
        settings.ChannelNumberOffset = 100;
        std::ranges::fill(channelMap, records::noChannel);
        for (int channel = 0; channel < channels; ++channel) {
            const int place = channels - 1 - channel;
            const int board = place / perBoard, position = place % perBoard + 1;
            channelMap[board * places + position] = records::u16(channel);
            extParams[channel].BrdNr = records::i16(board);
            extParams[channel].BrdPos = records::i16(position);
            chParms[channel].dis.Imax = 12.5;
        }
        for (auto &board : boards) {
            board.brdType = 1;
            simulator::SimulatedBoard &simulated = addBoard(Transport::Udp, 100);
            simulated.with([](simulator::Board &each) {
                for (int position = 0; position < places; ++position)
                    each.channel(position).cell = {.capacity = 2 * charge, .charge = charge};
            });
            simulated.waitForTester();
        }
        switchOn();
    }

    double movedInto(int channel)
    {
        const records::TVBExtParam &place = extParams[channel];
        return simulatedBoards[place.BrdNr]->with(
            [&](simulator::Board &board) { return board.channel(place.BrdPos).cell.charge - charge; });
    }

private:
    static constexpr double charge = 1e6; // Ah, so that the voltage stays
};

// Also when the program is started again meanwhile.
TEST(Places, EachCellGetsWhatItsProcedureSays)
{
    UnusualTester tester;
    const auto lasting = [](const Step &step) { return timed(step, "0:10:0", "003"); };
    putProcedure(Tester::procedureFile("Inner.000"), "", {timed(charge("2"), "0:10:0", "002"), endStep()});
    const struct {
        Step step;
        double amperes; // into the cell, for ten minutes
    } cases[] = {
        {lasting(charge("2")), 2},
        {lasting(discharge("2")), -2},
        {lasting(discharge("0.1", '3')), -0.1},
        {lasting({"Dischrge", " Power  ", "7"}), -2},
        {lasting({" Charge ", " Power  ", "7.4"}), 2},
        {lasting({"Dischrge", " Resis  ", "1.75"}), -2},
        {lasting({" Charge ", "Voltage ", "3.7"}), 2},
        {lasting({"Chg Func", "Current ", "2|VAR1+2"}), 2},
        {lasting({"Dis Func", " Power  ", "7|VAR1+7"}), -2},
        {discharge("2").end("Amp Hour", ">= ", "0.333333", "003"), -2},
        {discharge("2").end("Watt Hr ", ">= ", "1.166667", "003"), -2},
        {call("Inner", "003"), 2},
    };
    static_assert(std::size(cases) == UnusualTester::channels);
    for (int channel = 0; const auto &[step, amperes] : cases) {
        const QString name = QString("Case %1.000").arg(channel);
        putProcedure(Tester::procedureFile(name), "", {timed(rest(), "0:0:10", "002"), step, endStep()});
        records::TStartTestParams params = Tester::dialog();
        platform::setField(params.PName, name);
        tester.positions[channel++].Stat = Selected;
        tester.submit(params);
    }
    tester.restart();
    for (int channel = 0; const auto &[step, amperes] : cases) {
        SCOPED_TRACE(step.SType.toStdString() + step.Mode.toStdString() + step.Value.toStdString());
        ASSERT_TRUE(tester.reaches(channel, Completed));
        const double ampHours = amperes / 6;
        EXPECT_NEAR(tester.movedInto(channel), ampHours, 1e-3);
        const auto points =
            Tester::pointsIn(Tester::sysPath + QString::asprintf("\\Active\\Cell.%06d", 101 + channel));
        expectNoGaps(points);
        EXPECT_NEAR(points[points.size() - 2].Capacity, std::abs(ampHours), 1e-3);
        ++channel;
    }
}

// An auxiliary board has kept the number that a new channel board should have. Its answer begins with that.
TEST(Places, ABoardSpeaksForNoChannelOfAnother)
{
    constexpr int channel = 1;
    Tester tester({.channels = 16});
    tester.addBoard().waitForTester();
    tester.addAuxBoard(-1);
    tester.switchOn();
    tester.start({timed(charge("0.1"), "9:0:0", "002"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    bool isAlwaysActive = true;
    tester.onPolled = [&] {
        isAlwaysActive &=
            tester.positions[channel].Stat == Active
            && (tester.status[channel].RF1 & records::modeCodeMask) == int(records::Mode::Charge);
    };
    processEventsFor(std::chrono::seconds(2));
    tester.onPolled = nullptr;
    EXPECT_TRUE(isAlwaysActive);
}

// The other board's channels have twice the current. It was in the innermost procedure.
TEST(Places, AnArchivedTestKeepsItsCurrentsOnAnotherChannel)
{
    constexpr int before = 1, now = 9;
    Tester tester({.channels = 16});
    for (int channel = 8; channel < 16; ++channel)
        tester.chParms[channel].chg.Imax = tester.chParms[channel].chg.Ilim = 10;
    for (int board = 0; board < 2; ++board)
        tester.addBoard(Bench::Transport::Udp, 200).waitForTester();
    tester.switchOn();
    putProcedure(Tester::procedureFile("Inner.000"), "",
                 {rest().end("StepTime", " = ", "99:0:0", "002"), endStep()});
    putProcedure(Tester::procedureFile("Outer.000"), "",
                 {call("Inner", "002"), timed(charge("1"), "0:0:30", "003"), endStep()});
    tester.start({call("Outer", "002"), timed(charge("2"), "0:0:30", "003"), endStep()}, {before});
    const auto restsInside = [&](int channel) {
        return eventually([&] {
            return tester.positions[channel].SubLvl == 2 && tester.positions[channel].Stat == Active;
        });
    };
    ASSERT_TRUE(restsInside(before));
    tester.engine->ResetChan(before);

    tester.positions[now].Stat = Selected;
    tester.advancedStart = {.AdvStart = records::wordTrue,
                            .AdvChannel = now,
                            .AppendToArchive = records::wordTrue,
                            .Step = 1,
                            .Range = 4,
                            .StepTypeIndex = 2};
    records::TStartTestParams params = Tester::dialog();
    platform::setField(params.PName, u"Inner.000");
    platform::setField(params.TName, u"Cell.002");
    tester.submit(params);
    ASSERT_TRUE(restsInside(now));
    const auto chargeOfCell = [&] {
        return tester.simulatedBoards[1]->with(
            [](simulator::Board &board) { return board.channel(now % 8).cell.charge; });
    };
    const double atCall = chargeOfCell();
    tester.engine->ChForceStepDLL(now);
    ASSERT_TRUE(tester.reaches(now, Completed));
    EXPECT_NEAR(chargeOfCell() - atCall, (1 + 2) * 30 / 3600.0, 1e-3); // Ah
    EXPECT_EQ(history(Tester::pointsOf(now)), "C1 C2");
}

} // namespace
