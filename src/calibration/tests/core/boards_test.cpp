#include "calibration/core/start/leftovers.h"
#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "platform/files/inichange.h"
#include "records/channel.h"

#include <QElapsedTimer>

using namespace calibration;
using namespace test;
using boards::ChannelCommand;
using records::ChannelState;

namespace {

class EverySystem : public testing::TestWithParam<int>
{
};

INSTANTIATE_TEST_SUITE_P(ChannelOrders, EverySystem, testing::Values(0, 1, 2, 3, 4, 7));

TEST_P(EverySystem, DrivesAChannelAndSwitchesItOff)
{
    CalibrationBench bench({.channels = 16, .systemType = GetParam(), .temperatures = false});
    Commands &commands = bench.session->commands;
    must(obeyed([&](auto done) {
        commands.drive(3, {.control = ControlType::ConstantCurrent, .value = 0x8000}, done);
    }));

    std::optional<ChannelReading> reading;
    EXPECT_TRUE(eventually([&] {
        commands.poll(0, [&](const Answer &answer) {
            const auto found = commands.readingIn(answer, 0);
            if (found && found->channel == 3)
                reading = found;
        });
        processEventsFor(std::chrono::milliseconds(5));
        return reading && reading->current > 0x7000;
    }));

    must(obeyed([&](auto done) { commands.stop(3, done); }));
    EXPECT_TRUE(bench.session->link.isIdle()) << "what follows could still switch off a new run";
    EXPECT_EQ(bench.board->status(3).RF1 & records::modeCodeMask, simulator::Idle);
}

TEST_P(EverySystem, DrivesAChannelAnewDuringItsStop)
{
    CalibrationBench bench({.channels = 16, .systemType = GetParam(), .temperatures = false});
    Commands &commands = bench.session->commands;
    commands.drive(3, {.control = ControlType::ConstantCurrent, .value = 0x8000}, {});
    commands.stop(3);
    must(obeyed([&](auto done) {
        commands.drive(
            3, {.charges = false, .control = ControlType::ConstantCurrent, .value = 0x8000, .isForRun = true},
            done);
    }));
    EXPECT_TRUE(eventually([&] { return bench.session->link.isIdle(); }));
    EXPECT_TRUE(bench.board->with([](simulator::Board &each) { return each.channel(3).amperes() < 0; }));
}

// The program was killed while it drove two channels, and the tester has started a test on one of them since.
TEST_P(EverySystem, SwitchesOffWhatWasLeftOnAndSparesATest)
{
    CalibrationBench bench({.channels = 16, .systemType = GetParam(), .temperatures = false});
    const auto drive = [&](int channel) {
        must(obeyed([&](auto done) {
            bench.session->commands.drive(channel, {.control = ControlType::ConstantCurrent, .value = 0x8000},
                                          done);
        }));
    };
    const auto isOn = [&](int position) {
        return bench.board->with(
            [&](simulator::Board &each) { return each.channel(position).isMaintained(); });
    };
    const auto startAgain = [&] {
        bench.load();
        QString told;
        switchOffLeftovers(*bench.session, [&](const QString &text) { told = text; });
        EXPECT_TRUE(eventually([&] { return !told.isEmpty(); }));
        return told;
    };
    drive(1);
    drive(3);
    setState(bench, 1, ChannelState::Suspended);
    EXPECT_TRUE(startAgain().endsWith("Switched off now: channel 4."));
    EXPECT_FALSE(isOn(3));
    EXPECT_TRUE(isOn(1));

    drive(5);
    setState(bench, 6, ChannelState::Active); // its data points would be lost
    EXPECT_TRUE(startAgain().startsWith("CHANNEL 6 MAY STILL BE ON. A test may still run on the board"));
    setState(bench, 6, ChannelState::Available);
    bench.board->setFaults({.silent = true});
    EXPECT_TRUE(startAgain().startsWith("CHANNEL 6 MAY STILL BE ON."));
    bench.board->setFaults({});
    EXPECT_TRUE(eventually([&] { return !isOn(5); }));
}

TEST_P(EverySystem, SwitchesOffWithoutEvents)
{
    CalibrationBench bench({.channels = 16, .systemType = GetParam(), .temperatures = false});
    const auto driven = [&] {
        return bench.board->with([](simulator::Board &each) {
            return std::ranges::count_if(std::array{1, 3},
                                         [&](int position) { return each.channel(position).amperes() != 0; });
        });
    };
    for (const int channel : {1, 3}) {
        must(obeyed([&](auto done) {
            bench.session->commands.drive(
                channel, {.control = ControlType::ConstantCurrent, .value = 0x8000, .isForRun = true}, done);
        }));
    }
    ASSERT_TRUE(eventually([&] { return driven() == 2; }));
    bench.session->commands.sendCalibrations({1, 3}); // under way
    bench.board->setFaults({.lostRequests = 1});
    switchOffAtExit(*bench.session);
    EXPECT_EQ(driven(), 0);
    EXPECT_FALSE(platform::fileExists(sample::sysPath + "\\Switched On.txt"));
}

TEST(ChannelOrders, LeaveASilentBoardsChannelsToTheNextStart)
{
    CalibrationBench bench;
    for (int channel = 0; channel < 8; ++channel)
        must(obeyed([&](auto done) { bench.session->commands.drive(channel, {}, done); }));
    bench.board->setFaults({.silent = true});
    const QByteArray noted = contentOf(sample::sysPath + "\\Switched On.txt");
    switchOffAtExit(*bench.session);
    EXPECT_EQ(contentOf(sample::sysPath + "\\Switched On.txt"), noted);
}

TEST(ChannelOrders, NeverReachAChannelThatHoldsATest)
{
    using enum ChannelState;
    for (const auto state : {Active, Suspended, Completed, ShutDown, NoController}) {
        CalibrationBench bench;
        must(bench.session->tester.PosData.change(
            1, [&](records::PositionData &each) { each.Stat = state, each.HdrPtr = 1; }));
        setState(bench, 2, Blocked); // drives the cell of channel 2
        setState(bench, 3, NoController);
        EXPECT_FALSE(bench.session->tester.mayHoldTest(3)) << "a free channel, out of reach with its board";
        Commands &commands = bench.session->commands;
        for (const int channel : {1, 2}) {
            EXPECT_FALSE(obeyed([&](auto done) { commands.stop(channel, done); }));
            EXPECT_FALSE(obeyed([&](auto done) { commands.drive(channel, {}, done); }));
        }
        must(obeyed([&](auto done) { commands.sendCalibrations({1, 2}, done); }));
        commands.poll(0, [](const Answer &) {});
        processEventsFor(std::chrono::milliseconds(50));
        int orders = 0;
        for (int command = 0; command < 256; ++command)
            orders += bench.heard(quint8(command));
        const bool mayRun = state == Active || state == NoController;
        EXPECT_EQ(orders, mayRun ? 0 : 1) << int(state); // a poll is no order
    }
}

TEST(ChannelOrders, ReachBoardsByUdpAndOnRawEthernetInOneTester)
{
    CalibrationBench bench;
    must(platform::changeIni(sample::sysPath + "\\IPBrd.cfg",
                             [](platform::IniFile &ini) { ini.writeBool(u"Enabled", u"Brd_01", false); }));
    bench.load();
    const auto rawBoard = must(simulator::SimulatedBoard::start({.number = 1, .adapter = "boards0"}));
    for (const int channel : {2, 10})
        must(obeyed([&](auto done) { bench.session->commands.stop(channel, done); }));
    EXPECT_EQ(rawBoard->with(
                  [](simulator::Board &each) { return each.heard(quint8(int(ChannelCommand::Stop) + 2)); }),
              1);
}

TEST(ChannelOrders, NameABoardThatDoesNotAnswer)
{
    CalibrationBench bench;
    bench.board->setFaults({.lostRequests = 1});
    must(obeyed([&](auto done) { bench.session->commands.drive(0, {}, done); }));

    bench.board->setFaults({.silent = true});
    const auto outcome = obeyed([&](auto done) { bench.session->commands.drive(0, {}, done); });
    ASSERT_FALSE(outcome);
    EXPECT_EQ(outcome.error(),
              "The board with address 0 did not answer. Check its power and its network cable.");
}

TEST(ABoardWithoutFirmware, GetsItAndIsResetByTheTesterLater)
{
    CalibrationBench bench;
    putFile("C:\\Trevik\\v5_cntl8.bin", simulator::firmwareImage(50000));
    putFile("C:\\Trevik\\v5_cntl8_nice32.bin", simulator::firmwareImage(50000));
    bench.board->with([](simulator::Board &each) { each.reset(); });
    setState(bench, 1, ChannelState::ShutDown);
    must(obeyed([&](auto done) { bench.session->commands.sendCalibrations({0, 2}, done); }));

    EXPECT_FALSE(bench.board->with([](simulator::Board &each) { return each.loader.isActive(); }));
    EXPECT_EQ(bench.heard(quint8(int(ChannelCommand::Calibration) + 1)), 0);
    EXPECT_EQ(bench.heard(quint8(int(ChannelCommand::Calibration) + 2)), 1);
    const auto footer =
        platform::valueAt<records::TBinFooter>(contentOf(sample::sysPath + "\\BinFooters.dat"));
    EXPECT_EQ(footer.TimeDate, -1);
}

TEST(ABoardWithoutFirmware, GetsItOnceForAllWhoAsk)
{
    constexpr quint8 block = 16;
    CalibrationBench bench;
    for (const char *name : {"v5_cntl8.bin", "v5_cntl8_nice32.bin"})
        putFile(sample::rootPath + u'\\' + name, simulator::firmwareImage(50000, {}, 10'000));
    bench.board->with([](simulator::Board &each) { each.reset(); });
    int loaded = 0;
    const auto load = [&] {
        bench.session->commands.loadFirmware(0,
                                             [&](const Result<void> &outcome) { loaded += outcome ? 1 : 0; });
    };
    load();
    bench.session->link.clear(); // which nobody is told of
    QElapsedTimer time;
    time.start();
    load();
    load();
    EXPECT_TRUE(eventually([&] { return loaded == 2; }));
    EXPECT_EQ(bench.heard(block), 9);
    EXPECT_GE(time.elapsed(), 10 * 50) << "A loader may need its time for a block that it has acknowledged.";
}

} // namespace
