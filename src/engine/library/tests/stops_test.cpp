#include "boards/frame.h"
#include "engine/library/tests/journey.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/uithread.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/vocabulary.h"

// Stops that meet a channel while the PC is about to start it again.
using namespace test;
using enum records::ChannelState;
using records::Mode;
using testing::Each;

namespace {

// When a channel gets its stop.
struct Moment {
    const char *name;
    std::function<bool(const records::VBPositionData &, Mode)> hasCome;
    const char *finished = ""; // of its steps until then
};

int moveOf(const records::VBPositionData &position)
{
    return position.StSubFlag & 0x7F; // 1 into a subroutine, 2 out of it
}

// A short step can be over before the state machine has seen it run.
bool runs(const records::VBPositionData &position)
{
    return position.Stat == Active || position.Stat == Starting;
}

class Stops : public testing::Test, protected Tester
{
protected:
    void SetUp() override
    {
        current = this;
        addBoard(Transport::Udp, 200).waitForTester();
        switchOn();
        onPolled = [this] { stopWhoseMomentHasCome(); };
        engine->SetUpdateMsGrdCallBack([](qint32) { look(); });
        engine->SetDoEventsCallBack([] {
            platform::processPendingEvents();
            look();
        });
        putProcedure(procedureFile("Inner.000"), "", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    }

    void TearDown() override
    {
        EXPECT_EQ(countEvents(0, 102), 0);
        onPolled = nullptr;
        current = nullptr;
    }

    void stopAt(int channel, const Moment &moment) { m_moments[channel] = &moment; }

    void stopWhoseMomentHasCome()
    {
        for (auto next = m_moments.begin(); next != m_moments.end();) {
            const auto [channel, moment] = *next;
            if (!moment->hasCome(positions[channel], records::modeOf(status[channel]))) {
                ++next;
                continue;
            }
            next = m_moments.erase(next);
            engine->ChStopDLL(channel, records::wordTrue, 0);
        }
    }

    // For longer than the front end takes to start what is pending.
    void expectStandstill(int channels)
    {
        ASSERT_TRUE(eventually([&] {
            return m_moments.empty()
                   && std::all_of(positions.begin(), positions.begin() + channels,
                                  [](const auto &position) { return position.Stat == Suspended; });
        })) << "moments to come: "
            << m_moments.size() << ", states: " << testing::PrintToString(states(channels));
        processEventsFor(std::chrono::seconds(3));
        EXPECT_THAT(states(channels), Each(int(Suspended)));
        simulatedBoards.front()->with([&](simulator::Board &board) {
            for (int channel = 0; channel < channels; ++channel)
                EXPECT_EQ(board.channel(channel).amperes(), 0) << channel;
        });
    }

    void resumeAll(int channels)
    {
        for (int channel = 0; channel < channels; ++channel)
            engine->ResumePosDLL(channel, 0);
        EXPECT_TRUE(eventually([&] { return states(channels) == std::vector(channels, int(Completed)); }))
            << testing::PrintToString(states(channels)) << user.seen().join(u'\n').toStdString();
    }

    std::vector<int> states(int channels) const
    {
        std::vector<int> found;
        for (int channel = 0; channel < channels; ++channel)
            found.push_back(int(positions[channel].Stat));
        return found;
    }

private:
    static void look()
    {
        if (current)
            current->stopWhoseMomentHasCome();
    }

    static inline Stops *current = nullptr;
    std::map<int, const Moment *> m_moments;
};

TEST_F(Stops, NoCallReturnOrLoadUndoesOne)
{
    using Position = const records::VBPositionData &;
    const Moment moments[] = {
        {"loaded", [](Position at, Mode) { return at.Stat == Starting && at.SubLvl == 0; }, ""},
        {"at the call", [](Position at, Mode mode) { return runs(at) && mode == Mode::NeedsPc; }, "C1"},
        {"amid the call", [](Position at, Mode) { return at.Stat == Suspended; }, "C1"},
        {"called", [](Position at, Mode) { return at.Stat == Start && moveOf(at) == 1; }, "C1"},
        {"called and loaded", [](Position at, Mode) { return at.Stat == Starting && moveOf(at) == 1; }, "C1"},
        {"at the return",
         [](Position at, Mode mode) { return runs(at) && at.SubLvl == 1 && mode == Mode::EndOfProcedure; },
         "C1 D3"},
        {"returned", [](Position at, Mode) { return at.Stat == Start && moveOf(at) == 2; }, "C1 D3"},
        {"returned and loaded",
         [](Position at, Mode) { return at.Stat == Starting && at.HdrPtr > 1 && moveOf(at) != 1; }, "C1 D3"},
    };
    constexpr int channels = std::size(moments);
    std::vector<int> all;
    for (int channel = 0; channel < channels; ++channel) {
        stopAt(channel, moments[channel]);
        all.push_back(channel);
    }
    start({timed(charge("1"), "0:0:5", "002"), call("Inner", "003"), timed(charge("2"), "0:0:20", "004"),
           endStep()},
          all);

    expectStandstill(channels);
    for (int channel = 0; channel < channels; ++channel) {
        const auto points = pointsOf(channel);
        EXPECT_EQ(history(points), QString(moments[channel].finished)) << moments[channel].name;
        EXPECT_TRUE(points.empty() || points.back().EndCode != StepBegun) << moments[channel].name;
    }

    resumeAll(channels);
    for (int channel = 0; channel < channels; ++channel) {
        SCOPED_TRACE(moments[channel].name);
        const auto points = pointsOf(channel);
        expectOneTest(points);
        EXPECT_EQ(history(points), "C1 D3 C2");
    }
}

TEST_F(Stops, NoRegimeUndoesOne)
{
    using Position = const records::VBPositionData &;
    const Moment moments[] = {
        {"at the end",
         [](Position at, Mode mode) {
             return runs(at) && at.RegimePos == 1 && mode == Mode::EndOfProcedure;
         }},
        {"amid the change", [](Position at, Mode) { return at.Stat == Selected && at.RegimePos == 2; }},
        {"prepared", [](Position at, Mode) { return at.Stat == Start && at.RegimePos == 2; }},
        {"loaded", [](Position at, Mode) { return at.Stat == Starting && at.RegimePos == 2; }},
    };
    constexpr int channels = std::size(moments);
    putProcedure(procedureFile("Road.000"), "", {timed(charge("1"), "0:0:20", "002"), endStep()});
    putFile(procedureFile("RegimeFiles\\Life.QRF"), "Road.000\r\nInner.000\r\n");
    for (int channel = 0; channel < channels; ++channel) {
        records::TStartTestParams params = dialog();
        platform::setField(params.RegimeName, u"Life.QRF");
        platform::setField(params.TName, QString("Lot %1").arg(channel));
        positions[channel].Stat = Selected;
        submit(params);
        stopAt(channel, moments[channel]);
    }
    expectStandstill(channels);
    resumeAll(channels);
    for (int channel = 0; channel < channels; ++channel) {
        const QString name = QString("%1\\%2\\Lot %3_00%4.00%5").arg(sysPath);
        EXPECT_EQ(history(pointsIn(name.arg("Archive").arg(channel).arg(0).arg(channel + 1))) + ", "
                      + history(pointsIn(name.arg("Active").arg(channel).arg(1).arg(channel + 1))),
                  "C1, D3")
            << moments[channel].name;
        EXPECT_EQ(positions[channel].RegimePos, 0) << moments[channel].name;
    }
}

// As by a client, before the board has told of it.
TEST_F(Stops, AResumeRightBehindOneCounts)
{
    constexpr int channel = 2;
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually([&] {
        return stateOf(channel) == Active && simulatedBoards[0]->with([&](simulator::Board &each) {
            return each.channel(channel).isRunning();
        });
    }));
}

// Of which the client hasn't heard.
TEST_F(Stops, AResumeRightBehindOneUndoesNoStopForSafety)
{
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {0, 1});
    ASSERT_TRUE(reaches(0, Active) && reaches(1, Active));
    engine->SafetyChStopDLL(0, 1);
    for (const int channel : {0, 1})
        engine->ChStopDLL(channel, records::wordTrue, 0);
    engine->SafetyChStopDLL(1, 1);
    for (const int channel : {0, 1})
        engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(reaches(0, Problem) && reaches(1, Suspended));
    processEventsFor(std::chrono::seconds(1));
    simulatedBoards.front()->with([](simulator::Board &board) {
        EXPECT_FALSE(board.channel(0).isRunning() || board.channel(1).isRunning());
    });
}

// As in a calibration that a crash broke off.
TEST_F(Stops, OneComesWithTheNextRunForAChannelThatWasDrivenByHand)
{
    engine->ChMaint_GO(0, 4, records::wordTrue, 0, 0x4000);
    ASSERT_TRUE(reaches(0, Active));
    restart();
    EXPECT_TRUE(eventually([&] {
        return simulatedBoards[0]->with([](simulator::Board &board) { return board.channel(0).amperes(); })
               == 0;
    }));
    EXPECT_TRUE(reaches(0, Available));
    EXPECT_TRUE(eventually(
        [&] { return !user.seen().filter("Channel 1 was being driven without a test").isEmpty(); }));
}

// With the program's end before the start, and its next run.
TEST_F(Stops, OneOutlastsTheProgram)
{
    using Position = const records::VBPositionData &;
    const Moment atReturn{"at the return", [](Position at, Mode mode) {
                              return runs(at) && at.SubLvl == 1 && mode == Mode::EndOfProcedure;
                          }};
    stopAt(0, atReturn);
    start({timed(charge("1"), "0:0:5", "002"), call("Inner", "003"), timed(charge("2"), "0:0:20", "004"),
           endStep()},
          {0});
    expectStandstill(1);

    putProcedure(procedureFile("Next.000"), "", {timed(charge("4"), "0:0:20", "002"), endStep()});
    records::TStartTestParams params = dialog();
    platform::setField(params.PName, u"Next.000");
    platform::setField(params.TName, u"Next");
    positions[1].Stat = Selected;
    engine->StartTestDLL(&params);
    engine->ChStopDLL(1, records::wordTrue, 0);
    engine->StorePosXX(1);

    std::ranges::fill(positions, records::VBPositionData{});
    startPending = 0;
    engine->LoadPosXX();
    engine->InitChanStatDLL();
    expectStandstill(2);
    resumeAll(2);
    EXPECT_EQ(history(pointsOf(0)), "C1 D3 C2");
    EXPECT_EQ(history(pointsIn(sysPath + "\\Active\\Next.002")), "C4");
}

class HighPower : public testing::TestWithParam<int>, protected Tester
{
protected:
    HighPower() : Tester({.systemType = qint16(GetParam()), .channels = 8}) {}
};

// It takes no stop before its capacitors are being charged.
TEST_P(HighPower, AChannelIsStartedOnceAndStopsAlsoWhileItConnects)
{
    boards[0].brdType = 0;
    simulator::SimulatedBoard &board = addBoard(Transport::Udp, 0.2); // 5 s to connect
    switchOn();
    const auto modeIs = [&](Mode mode) { return board.status(0).RF1 == quint8(mode); };
    start({timed(rest(), "0:0:20", "002"), endStep()}, {0});
    EXPECT_TRUE(eventually([&] { return modeIs(Mode::Rest); }));
    EXPECT_EQ(board.with([](simulator::Board &each) { return each.heard(24); }), 1);

    engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(reaches(0, Suspended));
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(eventually([&] { return engine->T5STFLAG(0) > '0'; }));
    engine->ChStopDLL(0, records::wordTrue, 0);
    EXPECT_TRUE(eventually([&] { return engine->T5STFLAG(0) == 0; }));
    EXPECT_TRUE(reaches(0, Suspended));
    EXPECT_TRUE(eventually([&] { return modeIs(Mode::Suspended); }));
}

// The check of its relays takes no stop, and the board tells of no other state until it is over.
TEST_P(HighPower, AStartThatIsStoppedWhileItConnectsIsCalledOff)
{
    boards[0].brdType = 0;
    simulator::SimulatedBoard &board = addBoard(Transport::Udp, 0.2);
    switchOn();
    start({rest().end("StepTime", " = ", "1:0:0", "002"), endStep()}, {0});
    ASSERT_TRUE(eventually([&] { return engine->T5STFLAG(0) > '0'; }));
    engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(eventually([&] { return engine->T5STFLAG(0) == 0; }));
    EXPECT_EQ(board.status(0).RF1, quint8(Mode::Idle)) << "it would be suspended if it had run";
    EXPECT_EQ(positions[0].Stat, Suspended);
    engine->ResumePosDLL(0, 0);
    EXPECT_TRUE(reaches(0, Active));
}

TEST_P(HighPower, AResumeBehindAProblemIsStoppedWhileItConnects)
{
    boards[0].brdType = 0;
    simulator::SimulatedBoard &board = addBoard(Transport::Udp, 0.2);
    switchOn();
    start({rest().end("StepTime", " = ", "1:0:0", "002"), endStep()}, {0});
    ASSERT_TRUE(reaches(0, Active));
    engine->SafetyChStopDLL(0, 1);
    ASSERT_TRUE(reaches(0, Problem));
    const qint32 recorded = board.status(0).Rec_Number;
    engine->ResumePosDLL(0, 0);
    ASSERT_TRUE(eventually([&] { return engine->T5STFLAG(0) > '0'; }));
    EXPECT_TRUE(engine->GoesOnUnlessStopped(0)) << "an alarm would pass it over";
    engine->ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(eventually([&] { return engine->T5STFLAG(0) == 0; }));
    EXPECT_EQ(+board.status(0).Rec_Number, recorded) << "it has driven its cell";
    engine->ResumePosDLL(0, 0);
    EXPECT_TRUE(reaches(0, Active));
}

TEST_P(HighPower, AResumeThatFindsAnotherChannelBeingStartedSaysSo)
{
    addBoard();
    switchOn();
    for (const int channel : {0, 1}) {
        start({rest().end("StepTime", " = ", "1:0:0", "002"), endStep()}, {channel});
        ASSERT_TRUE(reaches(channel, Active));
    }
    for (const int channel : {0, 1}) {
        engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(reaches(channel, Suspended));
    }
    for (const int channel : {0, 1})
        engine->ResumePosDLL(channel, records::wordTrue);
    ASSERT_TRUE(reaches(0, Active));
    EXPECT_EQ(positions[1].Stat, Suspended);
    EXPECT_TRUE(eventually([&] { return user.seen().join(u' ').contains("Channel 2 was not resumed"); }));
}

INSTANTIATE_TEST_SUITE_P(, HighPower, testing::Values(4, 5));

TEST(HighPowerBoards, OneThatDiesAtAStartHoldsUpNoOther)
{
    constexpr int other = 8;
    Tester tester({.systemType = 5, .channels = 16});
    tester.boards[0].brdType = tester.boards[1].brdType = 0;
    simulator::SimulatedBoard &dying = tester.addBoard(Bench::Transport::Udp, 0.2);
    tester.addBoard();
    tester.switchOn();
    const std::vector steps{rest().end("StepTime", " = ", "1:0:0", "002"), endStep()};
    tester.start(steps, {0});
    ASSERT_TRUE(eventually([&] { return tester.engine->T5STFLAG(0) > '0'; }));
    dying.setFaults({.silent = true});
    ASSERT_TRUE(eventually([&] { return tester.engine->BoardStatusFailed(0) != 0; }));

    tester.start(steps, {other});
    ASSERT_TRUE(tester.reaches(other, Active)) << tester.user.seen().join(' ').toStdString();
    tester.engine->ChStopDLL(other, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(other, Suspended));
    tester.engine->ResumePosDLL(other, 0);
    EXPECT_TRUE(tester.reaches(other, Active));
    dying.setFaults({});
    EXPECT_TRUE(tester.reaches(0, Active));
}

struct StopAndReset : testing::TestWithParam<int> {
};

// Its board carries the stop out some polls later, and only then makes the record.
TEST_P(StopAndReset, KeepsTheRecordOfItsStop)
{
    constexpr int channel = 1;
    Tester tester({.systemType = GetParam()});
    if (GetParam() == 1)
        tester.boards[0].minorTic = 1953;
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    tester.start({rest().end("StepTime", " = ", "0:30:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    board.with([](simulator::Board &each) {
        each.watch = [&each, &cell = each.channel(channel), running = each.channel(channel).status(),
                      due = std::optional<int>()]() mutable {
            if (due && each.heard(boards::pollCommand) >= *due) {
                cell.stop(simulator::Suspended, simulator::Stopped);
            } else if (!due && !cell.isRunning()) {
                cell.takeDataPoint();
                cell.write(8, platform::bytesOf(running));
                due = each.heard(boards::pollCommand) + 30;
            }
        };
    });
    tester.engine->ResetChan(channel);
    const QString archive = Tester::sysPath + "\\Archive\\";
    const QStringList archived = platform::findFiles(archive, "Cell.*");
    ASSERT_EQ(archived.size(), 1);
    EXPECT_EQ(Tester::pointsIn(archive + archived.front()).back().EndCode, test::Stopped);
}

INSTANTIATE_TEST_SUITE_P(, StopAndReset, testing::Values(0, 1, 3, 6));

} // namespace
