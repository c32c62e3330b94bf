#include "frontend/status/tests/desk.h"

#include "formats/fra/frafile.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/remote/maintenanceoutput.h"
#include "frontend/status/shutdown/stopsweep.h"
#include "frontend/status/window/infopanel.h"
#include "platform/time/clock.h"
#include "platform/time/sequence.h"
#include "records/devices/auxiliary.h"
#include "simulator/fra/controller.h"
#include "testing/fulldisk.h"

#include <csignal>

namespace {

using namespace frontend;
using namespace std::chrono_literals;
using namespace test;
using platform::Button;
using records::Mode;
using testing::ElementsAre;
using enum records::ChannelState;

const QString firstQuestion = "Shutdown will suspend all active tests and stop program.";
const QString secondQuestion = "All active positions SHUTDOWN. Stop Program ?";

Mode modeOf(int channel)
{
    return records::modeOf(state().status[channel]);
}

class Shutdowns : public testing::Test
{
protected:
    void SetUp() override
    {
        lab.switchOn();
        desk.emplace();
        lab.startTest({1, 15}, "Capacity");
        ASSERT_TRUE(lab.reaches(1, Active) && lab.reaches(15, Active));
    }

    // `meanwhile` runs while the question is open.
    void answerWith(std::function<Button(const QString &)> meanwhile)
    {
        platform::setMessageHook([meanwhile](const platform::Message &message, auto answered) {
            answered({meanwhile(message.text)});
        });
    }

    Laboratory lab{{.channels = 16, .fourRanges = false, .temperatures = false}};
    std::optional<Desk> desk;
};

TEST_F(Shutdowns, NothingStartsUntilTheOperatorCancels)
{
    lab.startTest({3}, "Capacity", "Prepared");
    QStringList asked;
    answerWith([&](const QString &question) {
        asked << question;
        click(desk->window, "mnuSd"); // there is only one
        if (question != secondQuestion)
            return Button::Ok;
        ResumeChannel(1);
        dll::NewSentStartMsg();
        lab.runFor(400ms);
        EXPECT_THAT(channelsIn(ShutDown), ElementsAre(1, 15));
        EXPECT_EQ(modeOf(1), Mode::Suspended);
        EXPECT_EQ(stateOf(3), Start);
        return Button::Cancel;
    });
    click(desk->window, "mnuSd");
    EXPECT_THAT(asked, ElementsAre(firstQuestion, secondQuestion));
    EXPECT_EQ(lab.countEvents(7, 2), 3);

    ASSERT_FALSE(mainLoop().ended);
    ResumeChannel(1);
    EXPECT_TRUE(lab.reaches(1, Active) && lab.reaches(3, Active));
}

// He may want to make room on it first, as a box has asked him to.
TEST_F(Shutdowns, TellTheOperatorWhatIsNotOnTheDiskYet)
{
    QString told, asked;
    answerWith([&](const QString &text) {
        (text.endsWith("Stop Program ?") ? asked : told) += text;
        return text.endsWith("Stop Program ?") ? Button::Cancel : Button::Ok;
    });
    {
        const FullDisk disk(1);
        ASSERT_TRUE(lab.runUntil([] { return dll::HoldsDataPoints(1) && dll::HoldsDataPoints(15); }));
        click(desk->window, "mnuSd");
    }
    EXPECT_EQ(asked,
              "All active positions SHUTDOWN. Data points of channels 2 and 16 are not on the disk yet and "
              "would be lost. Stop Program ?");
    ASSERT_TRUE(lab.runUntil([] { return !dll::HoldsDataPoints(1) && !dll::HoldsDataPoints(15); }));
    click(desk->window, "mnuSd");
    EXPECT_TRUE(asked.endsWith(secondQuestion));
}

// The shell asks for the output again while the operator is asked.
TEST_F(Shutdowns, EndTheOutputOfAPartnerProgram)
{
    constexpr int driven = 3;
    const auto flows = [&] {
        return lab.boards[0]->with([](auto &board) { return board.channel(driven).amperes() != 0; });
    };
    const auto drive = [&] {
        ApplyRemoteMaintenance(driven, parseMaintenance(u"0\t1\t1\tC\t").value());
        EXPECT_TRUE(lab.runUntil(flows));
    };
    changeState(driven, RemoteMaintenance);
    drive();
    answerWith([&](const QString &question) {
        if (question == secondQuestion) {
            EXPECT_FALSE(flows());
            drive();
        }
        return Button::Ok;
    });
    click(desk->window, "mnuSd");
    EXPECT_TRUE(mainLoop().ended);
    EXPECT_FALSE(flows());
}

TEST_F(Shutdowns, NamesWhatStillRunsAndClosesTheFilesWhateverFails)
{
    lab.boards[1]->setFaults({.silent = true});
    setStates({{5, PowerFail}, {6, Start}});
    int closings = 0;
    const StandIn failing(dll::CloseCAN, [] { throw std::runtime_error("The CAN link hangs."); });
    const StandIn closing(dll::FlushCloseDataFile,
                          [&](int channel, int mode) { closings += channel == -1 && mode == 2; });
    Shutdown({[](int, int) {}, [] {}}, 5).shutdown_click();

    EXPECT_THAT(lab.user->seen(),
                testing::IsSupersetOf(QStringList{
                    "These channels have not stopped and may still be running: 16. Stop Program ?",
                    "OK - All POWER FAIL Channels will be changed to SHUTDOWN"}));
    EXPECT_EQ(stateOf(5), ShutDown);
    EXPECT_TRUE(state().positions[6].PendingFlags) << "the next run would start it";
    EXPECT_EQ(closings, 1);
    EXPECT_EQ(lab.countEvents(1, 29), 1);
    EXPECT_TRUE(mainLoop().ended);
}

TEST(InfoPanel, FlashesWhileAShutdownWaits)
{
    InfoPanel panel(true);
    panel.show();
    const auto ground = [&] {
        const QImage message = child(panel, "dn").grab().toImage();
        return message.pixelColor(message.rect().center());
    };
    panel.showWaiting(0, 2);
    EXPECT_EQ(ground(), QColor(Qt::red));
    panel.endWaiting();
    EXPECT_EQ(ground(), QColor(0xC0C0C0)) << "its black text would be lost on a dark desktop";
}

TEST_F(Shutdowns, DoNotWaitLongerForBoardsThatSlowThePollingDown)
{
    for (const auto &board : lab.boards)
        board->setFaults({.silent = true});
    const StandIn slow(dll::PollTester, [](qint16, qint16, qint16) {
        platform::sleepMs(200);
        return quint16(0);
    });
    int passes = 0;
    Shutdown({[&](int, int) { ++passes; }, [] {}}, 20).shutDownUnattended();
    EXPECT_LE(passes, 5);
}

// As the formation shell asks for it, an alarm, or the mains.
TEST_F(Shutdowns, AnUnattendedOneStopsTheCellsOfABoardThatWasAwayForAMoment)
{
    const auto flows = [this] {
        return lab.boards[1]->with([](simulator::Board &board) { return board.channel(7).amperes() != 0; });
    };
    ASSERT_TRUE(lab.runUntil(flows));
    state().EngineRequests = records::ShutDown | records::PositionsStored;
    ASSERT_TRUE(lab.runUntil([] { return !(state().EngineRequests & records::PositionsStored); }));
    lab.boards[1]->setFaults({.silent = true});
    QTimer::singleShot(2s, [this] { lab.boards[1]->setFaults({}); });
    ASSERT_TRUE(lab.runUntil([] { return mainLoop().ended; }));
    EXPECT_FALSE(flows());
}

// As the computer is switched off, or the tester's service is stopped.
TEST_F(Shutdowns, FollowTheSystemsRequestToEndTheProgram)
{
    std::raise(SIGTERM);
    std::raise(SIGHUP); // as at a log-out
    QCoreApplication::processEvents(); // with the next ones the lost screen may end the program
    EXPECT_THAT(channelsIn(ShutDown), ElementsAre(1, 15));
    ASSERT_TRUE(lab.runUntil([] { return mainLoop().ended; }));
    EXPECT_EQ(lab.boards[0]->with([](simulator::Board &board) { return board.channel(1).amperes(); }), 0);
    EXPECT_EQ(lab.countEvents(7, 2), 2);
}

// As the screen is lost.
TEST_F(Shutdowns, WithoutEventsLeaveNothingThatTheNextRunWouldStart)
{
    setStates({{6, Start}});
    stopWithoutEvents();
    EXPECT_TRUE(state().positions[6].PendingFlags);
    EXPECT_THAT(channelsIn(ShutDown), ElementsAre(1, 15));
}

TEST_F(Shutdowns, TheLastMessageDoesNotHoldUpTheSystem)
{
    lab.user.reset();
    platform::setMessageHook([](const platform::Message &, const auto &) { // and nobody answers
        std::raise(SIGTERM);
    });
    state().EngineRequests = records::ShutDownAfterFatalError;
    EXPECT_TRUE(lab.runUntil([] { return mainLoop().ended; }));
}

TEST_F(Shutdowns, OneForSafetyDoesNotWaitForAnOpenQuestion)
{
    std::vector<int> resetBoards;
    const StandIn link(dll::CheckMsg, [&](const records::MsgType *message, const quint16 *, int) {
        if (message->NormMsg.Msg[14] == 248)
            resetBoards.push_back(message->NormMsg.Msg[4] - '0');
        return quint16(0);
    });
    QStringList asked;
    answerWith([&](const QString &question) {
        asked << question;
        if (question == firstQuestion) {
            state().EngineRequests = records::ShutDownAfterFatalError;
            EXPECT_TRUE(lab.runUntil([] { return mainLoop().ended; }));
        }
        return Button::Ok;
    });
    click(desk->window, "mnuSd");

    ASSERT_EQ(asked.size(), 2);
    EXPECT_TRUE(asked[1].startsWith("The system has been shut down for safety due to a fatal error."));
    EXPECT_THAT(channelsIn(ShutDown), ElementsAre(1, 15));
    EXPECT_EQ(modeOf(15), Mode::Suspended);
    EXPECT_THAT(resetBoards, ElementsAre(0, 1));
    EXPECT_EQ(lab.countEvents(0, 227) + lab.countEvents(0, 228) + lab.countEvents(1, 29), 3);
}

struct HighPowerCase {
    int systemType;
    bool isSuspendedBefore;
    void (*end)();
};

class HighPowerEnd : public testing::TestWithParam<HighPowerCase>
{
};

// The check of its relays takes no stop, and the board would go on by itself.
TEST_P(HighPowerEnd, LeavesNoChannelToConnectAndRunAlone)
{
    Laboratory lab({.channels = 8,
                    .systemType = qint16(GetParam().systemType),
                    .fourRanges = false,
                    .temperatures = false});
    lab.putProcedure("Rest", {rest().end("StepTime", " = ", "9:0:0", "002"), endStep()});
    lab.switchOn(0.5); // 2 s to connect
    lab.startTest({0}, "Rest");
    const auto heardStart = [&] {
        return lab.boards[0]->with([](simulator::Board &board) { return board.heard(24) > 0; });
    };
    ASSERT_TRUE(lab.runUntil(heardStart)); // before it has told of that
    if (GetParam().isSuspendedBefore)
        dll::ChStopDLL(0, records::wordTrue, 0);
    GetParam().end();
    const auto isConnecting = [&] {
        return lab.boards[0]->status(0).aux_data.AsBytes[offsetof(records::TAuxBlockSettings, STFLAG)] != 0;
    };
    ASSERT_TRUE(eventually([&] { return !isConnecting(); }));
    EXPECT_FALSE(lab.boards[0]->with([](simulator::Board &board) { return board.channel(0).isRunning(); }));
}

void shutDown()
{
    Shutdown({[](int, int) {}, [] {}}, 500).shutDownUnattended();
}

INSTANTIATE_TEST_SUITE_P(, HighPowerEnd,
                         testing::Values(HighPowerCase{4, false, shutDown}, HighPowerCase{5, true, shutDown},
                                         HighPowerCase{4, true, stopWithoutEvents},
                                         HighPowerCase{5, false, stopWithoutEvents}));

// Both are told step by step, from one event to the next.
TEST(Shutdown, WithoutEventsStopsTheAnalyzerAndDisarmsTheIgniter)
{
    const auto analyzer = must(simulator::SimulatedFraController::start(0xC0A87FF1));
    analyzer->with([](simulator::FraController &unit) { unit.pointsAllowed = 0; }); // it dwells on the first
    const auto state = [&] {
        return analyzer->with([](simulator::FraController &unit) { return unit.state; });
    };
    Laboratory lab;
    lab.setKey(u"FRA_Settings", u"MaxFRA", "1");
    lab.setKey(u"FRA_000", u"FRA_Type", "2");
    putFile(sample::rootPath + "\\FRA\\Sweep.FRA",
            formats::fraFileContent(formats::InHouseFraFile{
                .load = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepsPerDecade = 1}}));
    lab.putProcedure("Spectrum", {{"  FRA   ", "", "Sweep"}, endStep()});
    platform::setPace(50);
    lab.switchOn();
    lab.startTest({0}, "Spectrum");
    ASSERT_TRUE(lab.runUntil([&] { return state() == records::FraState::Active; }));

    bool isDisarmed = false;
    const StandIn igniter(dll::StopFiringControl, [&] { isDisarmed = true; });
    stopWithoutEvents();
    EXPECT_EQ(state(), records::FraState::Idle);
    EXPECT_TRUE(isDisarmed);
}

TEST(Shutdown, NoCommandComesBetweenItsStops)
{
    Laboratory lab;
    lab.bind();
    Desk desk;
    setStates({{1, Active}, {2, Active}});
    const StandIn stop(dll::ChStopDLL, [&](int, int, int) { click(desk.window, "mnuClAll"); });
    lab.user->willAnswer(Button::Ok);
    lab.user->willAnswer(Button::Cancel);
    click(desk.window, "mnuSd");
    EXPECT_THAT(lab.user->seen(), ElementsAre(firstQuestion, secondQuestion));
    EXPECT_THAT(channelsIn(ShutDown), ElementsAre(1, 2));
}

// They wait for their turn, and each has the mode of a cell that an analyzer has to let go.
TEST(Shutdown, StopsTheLastCellAtOnceWhileOthersCallASubroutine)
{
    constexpr int channels = 64;
    Laboratory lab({.channels = channels, .fourRanges = false, .temperatures = false});
    lab.bind();
    for (int channel = 0; channel < channels; ++channel) {
        state().status[channel].RF1 = quint8(channel == channels - 1 ? Mode::Charge : Mode::NeedsPc);
        state().positions[channel].Stat = Active;
    }
    std::vector<quint64> stops;
    const StandIn stop(dll::ChStopDLL, [&](int, int, int) { stops.push_back(platform::tick64()); });
    const StandIn polling(dll::MainPollTester, [](int) {});
    Shutdown({[](int, int) {}, [] {}}, 1).shutDownUnattended();
    ASSERT_GE(std::ssize(stops), channels);
    EXPECT_LT(stops[channels - 1] - stops[0], 3000) << "with 0.1 s for each it takes 6.3 s";
}

TEST(StopSweep, TakesLiveBoardsFirstAndGoesOnAfterAFailure)
{
    Laboratory lab({.channels = 16});
    lab.bind();
    std::vector<int> stopped, measurementsStopped;
    const StandIn dead(dll::BoardStatusFailed, [](int board) { return quint8(board == 0); });
    const StandIn analyzer(dll::SuspendFRAStep, [&](int channel) { measurementsStopped.push_back(channel); });
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) {
        stopped.push_back(channel);
        if (channel == 8)
            throw std::runtime_error("No link.");
    });
    const std::map<int, ChannelState> states = {{0, Active},       {1, Suspended},   {2, Waiting},
                                                {3, Completed},    {8, Active},      {9, EDA},
                                                {4, NoController}, {5, NoController}};
    state().positions[4].HdrPtr = 1; // the other one is free, and lost with its board

    setStates(states);
    stopSweep(shutdownRule);
    EXPECT_THAT(std::exchange(stopped, {}), ElementsAre(8, 0, 2, 4));
    EXPECT_THAT(channelsIn(ShutDown), ElementsAre(0, 2, 8, 9));

    setStates(states);
    stopSweep(emergencyRule);
    EXPECT_EQ(stopped.size(), 15);
    EXPECT_THAT(measurementsStopped, ElementsAre(9, 9));
    EXPECT_THAT(channelsIn(ShutDown), ElementsAre(0, 1, 2, 8));
}

} // namespace
