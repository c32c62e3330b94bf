/*
 * Runs sweeps of the engine against a simulated FRA controller and compares what the channels end
 * up with: spectra, waiting states and problem numbers. The fixture starts the simulated unit,
 * writes the settings and a sweep, and switches the tester on. A test then usually holds the unit
 * in its sweep by allowing no points, disturbs it, and finally lifts the disturbance to see
 * whether the channel still gets its spectrum. The unit's state is reached through `with`, its
 * transport faults are set with `setFaults`. A second fixture adds a simulated mux, whose relays
 * then decide which cell the unit measures.
 */
#include "engine/base/neighbours/instruments.h"
#include "simulator/addresses/addressserver.h"
#include "simulator/fra/controller.h"
#include "simulator/mux/muxcontroller.h"
#include "testing/bench/fratester.h"
#include "testing/windows/windows.h"

#include <QLineEdit>

namespace {

using namespace test;
using enum records::ChannelState;
using records::FraState;
using simulator::FraController, simulator::MuxController;

// The keys of a derived fixture are appended to the unit's section of the settings, so they must
// be complete lines without a section header.
struct InHouseFra : testing::Test {
    explicit InHouseFra(const QByteArray &keys = {}) : tester({"FRA_Type=2\nMuxSettlingTime=10\n" + keys})
    {
        putFile(FraTester::rootPath + "\\cexp01", "experiment");
        putFile(FraTester::rootPath + "\\trevikcmd", "commands");
        putSweep("Sweep.FRA", 1000);
        unit->with([](FraController &fra) {
            // Gives the cell of channel n a series resistance of (n + 1) * 0.01, so channels 1, 4
            // and 6 have 0.02, 0.05 and 0.07. Equal cells would hide a mix-up of channels.
            for (double ohms = 0; simulator::CellImpedance & cell : fra.cells)
                cell.series = ohms += 0.01;
        });
        tester.switchOn();
    }

    // From 1000 down to 1 with one step per decade the sweep has the four points 1000, 100, 10 and
    // 1, which `expectSpectrum` relies on.
    static void putSweep(const QString &name, float firstFrequency)
    {
        FraTester::putSweep(name, formats::InHouseFraFile{.load = {.Amplitude = 0.01f,
                                                                   .InitFreq = firstFrequency,
                                                                   .FinalFreq = 1,
                                                                   .StepsPerDecade = 1}});
    }
    // With 0 the unit stays in a started sweep; SIZE_MAX in effect lifts the limit.
    void allowPoints(std::size_t count)
    {
        unit->with([&](FraController &fra) { fra.pointsAllowed = count; });
    }
    bool unitReaches(FraState state)
    {
        return eventually([&] { return unit->with([](FraController &fra) { return fra.state; }) == state; });
    }
    // Leaves the channel in a sweep that cannot end by itself, since no point is allowed. A later
    // Idle therefore has to come from a stop.
    void startAndDwell(int channel)
    {
        allowPoints(0);
        tester.startAround({fraStep()}, {channel});
        ASSERT_TRUE(unitReaches(FraState::Active));
    }
    void expectSpectrum(int channel)
    {
        ASSERT_TRUE(tester.reaches(channel, Completed));
        const auto spectra = tester.spectraOf(channel);
        ASSERT_EQ(spectra.size(), 1u);
        expectSpectrumOf(unit->with([&](FraController &fra) { return fra.cells[channel]; }),
                         {1000, 100, 10, 1}, spectra.front());
    }
    // The problem is compared before anything is repaired. Then the faults, both refusals and the
    // limit on points are lifted, and only after that is the channel resumed. As `expectSpectrum`
    // wants exactly one spectrum, the broken attempt must not add one of its own.
    void expectWaitsAndRecovers(int channel, int problem)
    {
        ASSERT_TRUE(tester.entryReaches(channel, FraWaiting));
        EXPECT_EQ(tester.engine->FRATestChanProblem(channel), problem);
        unit->setFaults({});
        unit->with([](FraController &fra) { fra.refusesLoad = fra.refusesStart = false; });
        allowPoints(SIZE_MAX);
        tester.engine->ResumePosDLL(channel, 0);
        expectSpectrum(channel);
    }

    // Declared before the tester, so it is running when the tester is built and is destroyed after
    // it.
    std::unique_ptr<simulator::SimulatedFraController> unit =
        must(simulator::SimulatedFraController::start(0xC0A87FF1));
    FraTester tester;
};

TEST_F(InHouseFra, EachChannelGetsTheSpectrumOfItsOwnCell)
{
    EXPECT_EQ(engine::neighbours::instruments().FRAdllVersion(), 3);
    tester.startAround({fraStep()}, {1, 4, 6});
    for (const int channel : {1, 4, 6})
        expectSpectrum(channel);
    EXPECT_TRUE(unitReaches(FraState::Idle));
}

TEST_F(InHouseFra, AReplyThatComesTwiceIsOnePoint)
{
    // The repeated replies must not show up as additional points, because the spectrum is compared
    // with just four frequencies.
    unit->setFaults({.bursts = 10'000});
    tester.startAround({fraStep()}, {1});
    expectSpectrum(1);
}

TEST_F(InHouseFra, ASuspensionStopsTheSweepEvenWhenRequestsAreLost)
{
    startAndDwell(2);
    // Queues three prepared answers before the suspension, so that the first attempts to stop the
    // unit do not get their normal reply.
    unit->with([](FraController &fra) { fra.nextAnswers.resize(3, {2003, 9}); });
    tester.engine->SuspendFRAStep(2);
    ASSERT_TRUE(unitReaches(FraState::Idle));
    allowPoints(SIZE_MAX);
    tester.engine->ResumePosDLL(2, 0);
    expectSpectrum(2);
}

TEST_F(InHouseFra, ShowsItsPointAndStopsTheUnitAtTheShutdown)
{
    startAndDwell(0);
    // Two of the four points pass, 1000 and 100, so the window can show 100 Hz while the sweep is
    // still active.
    allowPoints(2);
    QWidget *window = openWindow("TrevikFRAForm");
    const auto text = [&](const char *name) { return window->findChild<QLineEdit *>(name)->text(); };
    ASSERT_TRUE(
        eventually([&] { return text("FreqEdit") == "100.0000 Hz" && text("StateEdit") == "Active"; }));
    lookAt(*window);

    engine::neighbours::instruments().CloseFRA();
    EXPECT_TRUE(unitReaches(FraState::Idle));
}

TEST_F(InHouseFra, ARefusedLoadOrStartWaits)
{
    // Channel 0 meets the refused load and channel 1 the refused start. The helper clears both
    // flags, so the second round begins with a willing unit, and the two rounds together account
    // for the two events counted below.
    for (int channel = 0;
         bool FraController::*refuses : {&FraController::refusesLoad, &FraController::refusesStart}) {
        unit->with([&](FraController &fra) { fra.*refuses = true; });
        tester.startAround({fraStep()}, {channel});
        expectWaitsAndRecovers(channel++, 3);
    }
    EXPECT_EQ(tester.countEvents(1, 1001), 2);
}

TEST_F(InHouseFra, AProblemOfTheUnitWaits)
{
    startAndDwell(0);
    unit->with([](FraController &fra) {
        fra.state = FraState::Problem;
        fra.problem = records::FraProblem::OverCurrent;
    });
    expectWaitsAndRecovers(0, 553);
}

// A sweep whose stop is lost ends in it as soon as the relays take its cell away.
TEST_F(InHouseFra, AProblemAfterASuspensionDoesNotHoldUpTheNextSweep)
{
    startAndDwell(2);
    tester.engine->SuspendFRAStep(2);
    ASSERT_TRUE(unitReaches(FraState::Idle));
    allowPoints(SIZE_MAX);
    // The problem appears while the unit is idle, between the suspension and the resumption, so
    // the next sweep finds it already there.
    unit->with([](FraController &fra) {
        fra.state = FraState::Problem;
        fra.problem = records::FraProblem::VoltageNotBalanced;
    });
    tester.engine->ResumePosDLL(2, 0);
    expectSpectrum(2);
}

TEST_F(InHouseFra, APowerCutInTheSweepWaits)
{
    startAndDwell(0);
    unit->with([](FraController &fra) { fra.powerCycle(); });
    expectWaitsAndRecovers(0, 504);
}

TEST_F(InHouseFra, ASilentUnitWaits)
{
    startAndDwell(0);
    // Silence in the middle of a sweep gives problem 5 and a waiting channel; a unit that is
    // silent before the start gives 2 and leaves the channel queued, as the next test shows.
    unit->setFaults({.silent = true});
    expectWaitsAndRecovers(0, 5);
}

TEST_F(InHouseFra, IsNamedToTheFirstCellInTheQueueWhileItIsOff)
{
    unit->setFaults({.silent = true});
    tester.startAround({fraStep()}, {0, 1});
    ASSERT_TRUE(eventually([&] { return tester.engine->FRATestChanProblem(0) == 2; }));
    // Leaves time for wrong repetitions: afterwards the second channel must still have no problem
    // and the event must still have been counted once.
    processEventsFor(std::chrono::milliseconds(100));
    EXPECT_EQ(tester.engine->FRATestChanStat(0), FraQueued);
    EXPECT_EQ(tester.engine->FRATestChanProblem(1), 0);
    EXPECT_EQ(tester.countEvents(1, 1002), 1);
    unit->setFaults({});
    for (const int channel : {0, 1})
        expectSpectrum(channel);
}

struct InHouseFraBehindRelays : InHouseFra {
    static constexpr quint32 muxAddress = 0xC0A87F05;

    // The base has already switched the tester on before the mux and the address server are
    // constructed; both exist by the time this body runs.
    InHouseFraBehindRelays() : InHouseFra("MuxType=2\nMux_First_Address=5")
    {
        unit->with([this](FraController &fra) {
            // The closure shares ownership of the mux because the unit belongs to the base and
            // outlives the members of this class. Exactly one closed relay selects a cell: 8 has
            // its single bit at position 3 and gives `cells[3]`, while 0 or two closed relays give
            // none.
            fra.outsideCell = [mux = mux, cells = fra.cells] {
                const quint32 relays = mux->with([](MuxController &each) { return each.relays; });
                return std::has_single_bit(relays) ? std::optional(cells[std::countr_zero(relays)])
                                                   : std::nullopt;
            };
        });
    }

    std::shared_ptr<simulator::SimulatedMuxController> mux =
        must(simulator::SimulatedMuxController::start(muxAddress, MuxController::Kind::Eight));
    platform::RequestServer addresses =
        must(simulator::serveAddresses({simulator::ipClient(records::ClientKind::Mux8, 5, muxAddress)}));
};

TEST_F(InHouseFraBehindRelays, MeasuresOnlyTheCellThatTheyConfirm)
{
    mux->with([](MuxController &each) { each.relaysStick = true; });
    tester.startAround({fraStep()}, {3, 5});
    ASSERT_TRUE(tester.entryReaches(3, FraWaiting));
    // Released only once channel 3 is waiting, as the helper lifts faults of the unit but not of
    // the mux. Channel 5 must then get its turn as well.
    mux->with([](MuxController &each) { each.relaysStick = false; });
    expectWaitsAndRecovers(3, 1);
    expectSpectrum(5);
    EXPECT_EQ(mux->with([](MuxController &each) { return each.relays; }), 0u);
}

TEST_F(InHouseFraBehindRelays, TellsThatTheyAreSilentFromTheStart)
{
    // Closing and initializing again makes the engine meet a mux that is silent from its first
    // contact on.
    engine::neighbours::instruments().CloseFRA();
    mux->setFaults({.silent = true});
    engine::neighbours::instruments().InitFRA();
    tester.startAround({fraStep()}, {3});
    ASSERT_TRUE(tester.entryReaches(3, FraWaiting));
    mux->setFaults({});
    expectWaitsAndRecovers(3, 1);
}

TEST_F(InHouseFraBehindRelays, GivesUpACellThatAProgramLeftConnectedWhenItDied)
{
    startAndDwell(2);
    engine::neighbours::instruments().CloseFRA();
    // Set after the shutdown, so that the next initialization finds relay 2 closed without having
    // closed it. Nothing is started afterwards; opening it is up to the initialization.
    mux->with([](MuxController &each) { each.relays = 1 << 2; });
    engine::neighbours::instruments().InitFRA(); // whether or not the channel still stands at its step
    EXPECT_TRUE(eventually([&] { return mux->with([](MuxController &each) { return each.relays; }) == 0; }));
}

} // namespace
