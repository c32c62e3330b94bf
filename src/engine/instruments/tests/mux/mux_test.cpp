/*
 * Checks how the multiplexer code finds its controllers, switches one cell at a time and refuses
 * to switch when it cannot be sure of the relays. `Rack` builds the simulated controllers, an
 * address server that lists them, a tester and a `Multiplexer` on top. The tests compare the
 * answer of `SetMux` or `ResetMux` with the relays that really closed, read as one bit mask per
 * controller. The later tests drive the device, assignment and manual windows through the same
 * rack, and two of them use an address server without it.
 */
#include "engine/instruments/mux/multiplexer.h"

#include "engine/instruments/scheduler/scheduler.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "records/position.h"
#include "simulator/addresses/addressseeker.h"
#include "simulator/addresses/addressserver.h"
#include "simulator/mux/muxcontroller.h"
#include "testing/bench/fratester.h"
#include "testing/windows/windows.h"
#include "widgets/views/table.h"

#include <QLabel>
#include <QScopeGuard>

namespace {

using namespace engine::instruments;
using namespace std::chrono_literals;
using namespace test;
using records::ClientKind;
using simulator::MuxController;
using testing::ElementsAre;
using enum MuxController::Kind;

constexpr quint32 network = 0xC0A87F00; // 192.168.127.0

// A unit whose controllers have the board addresses from 5 on, beside a fan controller that has 2.
struct Rack {
    // The order matters: the server needs the list of controllers, the tester is initialized with
    // the server running, and the multiplexer comes last because it takes the scheduler's
    // settings. Boards count up from 5, so the second controller is board 6.
    Rack(const QByteArray &unit, const std::vector<MuxController::Kind> &kinds, int systemType = 0)
        : tester({"FRA_Type=4\n" + unit}, {.systemType = systemType, .channels = 16})
    {
        std::vector clients{simulator::ipClient(ClientKind::FanController, 2, network + 2)};
        for (int board = 5; const MuxController::Kind kind : kinds) {
            controllers.push_back(must(simulator::SimulatedMuxController::start(network + board, kind)));
            // Inserting at the front lists the highest board first and the fan controller last.
            // Two boards give 6, 5, 2, which is the order of rows that the device window's test
            // expects.
            clients.insert(clients.begin(),
                           simulator::ipClient(kind == ThirtyTwo ? ClientKind::Mux32 : ClientKind::Mux8,
                                               board, network + board));
            ++board;
        }
        server = must(simulator::serveAddresses(clients));
        tester.initialize();
        mux.emplace(scheduler().settings(), 0, scheduler().settings().MuxType);
    }

    // As the scheduler tries again: a busy machine may miss the 100 ms that an answer can take.
    bool connects(int MuxChan)
    {
        return eventually([&] { return mux->SetMux(MuxChan).get(); });
    }

    // Waits for an empty request to the network as a barrier before it reads the relays. The
    // result has one mask per controller in board order; 8 means that relay 3 is closed.
    std::vector<quint32> relays()
    {
        askNetwork([](IpLink &) {}).wait();
        std::vector<quint32> all;
        for (const auto &controller : controllers)
            all.push_back(controller->with([](MuxController &each) { return each.relays; }));
        return all;
    }

    // Members are destroyed in reverse, so the multiplexer and the tester go before the server and
    // controllers that they talk to.
    std::vector<std::unique_ptr<simulator::SimulatedMuxController>> controllers;
    std::optional<platform::RequestServer> server;
    FraTester tester;
    std::optional<Multiplexer> mux;
};

QStringList rowOf(const QTableView &grid, int row)
{
    QStringList texts;
    for (int column = 0; column < grid.model()->columnCount(); ++column)
        texts << grid.model()->index(row, column).data().toString();
    return texts;
}

// The row is scrolled into view first, because the position of the menu request is taken from its
// visible rectangle. Returns null when no window opens, which one test expects.
QWidget *openManualMux(QWidget &assignment, int row)
{
    auto &grid = child<QTableView>(assignment, "Grid");
    grid.scrollTo(grid.model()->index(row, 0));
    Q_EMIT grid.customContextMenuRequested(grid.visualRect(grid.model()->index(row, 0)).center());
    return openWindow("ManualMuxForm");
}

TEST(Multiplexer, ConnectsOneCellAtATimeAndFindsItsFirstAddress)
{
    Rack rack("MUX_Chans=20", {Eight, EightWithoutBitMaps, Eight});
    // With eight relays per board, channel 19 is 2 * 8 + 3, relay 3 of the third controller, hence
    // 8. Channel 9 is relay 1 of the second, hence 2. The change from one to the other must also
    // open the first relay.
    EXPECT_TRUE(rack.connects(19));
    EXPECT_THAT(rack.relays(), ElementsAre(0, 0, 8));
    EXPECT_TRUE(rack.connects(9));
    EXPECT_THAT(rack.relays(), ElementsAre(0, 2, 0));
    EXPECT_TRUE(eventually([&] { return rack.mux->ResetMux().get(); }));
    EXPECT_THAT(rack.relays(), ElementsAre(0, 0, 0));
    // The settings named no first address, so the 5 in the file must have been found and stored by
    // the multiplexer.
    EXPECT_TRUE(eventually(
        [&] { return contentOf(Bench::sysPath + "\\System.ini").contains("Mux_First_Address=5"); }));

    rack.controllers[0]->with([](MuxController &each) { each.relaysStick = true; });
    // Refusals are asked for directly: `connects` would repeat the call until it succeeds or its
    // time is up.
    EXPECT_FALSE(rack.mux->SetMux(0).get());
    rack.server.reset();
    EXPECT_FALSE(rack.mux->SetMux(9).get());
}

TEST(Multiplexer, IsFoundBesideOtherDevicesOfItsNumber)
{
    for (const auto &[kind, own, other] : {std::tuple(Eight, ClientKind::Mux8, ClientKind::FanController),
                                           std::tuple(ThirtyTwo, ClientKind::Mux32, ClientKind::Mux8)}) {
        Rack rack("Mux_First_Address=5\nMUX_Chans=8", {kind}, kind == ThirtyTwo ? 3 : 0);
        // Released before the replacement is made; a plain assignment would start the new server
        // while the old one still runs.
        rack.server.reset();
        // The foreign device has the same number 5 and is listed first, at an address where no
        // controller was started. Going by the number alone would therefore lead to the wrong one.
        rack.server = must(simulator::serveAddresses(
            {simulator::ipClient(other, 5, network + 2), simulator::ipClient(own, 5, network + 5)}));
        EXPECT_TRUE(rack.connects(0)) << int(own);
    }
}

// As after a power failure, when the first controller may be the last to start.
TEST(Multiplexer, SeeksItsFirstAddressOnlyWhenACellIsDue)
{
    Rack rack("MUX_Chans=16", {Eight, Eight});
    must(rack.controllers[0]->vanish());
    processEventsFor(300ms); // which are 15 seconds for the program
    must(rack.controllers[0]->reappear());
    // Had board 6 been taken for the first while board 5 was away, channel 0 would have closed a
    // relay of the second controller and the masks would read 0, 1.
    EXPECT_TRUE(rack.connects(0));
    EXPECT_THAT(rack.relays(), ElementsAre(1, 0));
}

TEST(Multiplexer, ConnectsNothingWhileASilentControllerMayHaveACell)
{
    for (const MuxController::Kind kind : {Eight, ThirtyTwo}) {
        // Channel `width + 3` is 11 or 35, in both cases relay 3 of the second controller, so the
        // same masks hold for both kinds.
        const int width = kind == Eight ? 8 : 32;
        Rack rack("Mux_First_Address=5\nMUX_Chans=" + QByteArray::number(2 * width), {kind, kind},
                  kind == Eight ? 0 : 3);
        rack.controllers[0]->setFaults({.silent = true});
        EXPECT_TRUE(rack.connects(width + 3)) << "the silent one was never given a channel";
        rack.controllers[0]->setFaults({});
        rack.controllers[1]->setFaults({.silent = true});
        // The second controller has a cell and cannot confirm that it let go, so connecting
        // channel 1 could join two cells. The old connection stays as it is.
        EXPECT_FALSE(rack.mux->SetMux(1).get());
        EXPECT_THAT(rack.relays(), ElementsAre(0, 8));
        rack.controllers[1]->setFaults({});
        EXPECT_TRUE(rack.connects(1));
        EXPECT_THAT(rack.relays(), ElementsAre(2, 0));

        rack.controllers[1]->setFaults({.silent = true});
        // Only tells the multiplexer that a cell is connected; the relays are in fact open. That
        // knowledge alone must be enough to block channel 1 while the second controller is silent.
        rack.mux->noteConnected(width + 3);
        EXPECT_FALSE(rack.mux->SetMux(1).get());
    }
}

TEST(Multiplexer, OneThatHasMissedItsOffGetsNoSecondCell)
{
    Rack rack("Mux_First_Address=5\nMUX_Chans=32", {ThirtyTwo}, 3);
    // The mask after connecting channel 3 must be 8, not 40, so the relay left closed here has to
    // be opened first.
    rack.controllers[0]->with([](MuxController &each) { each.relays = 1 << 5; }); // by the program's last run
    ASSERT_TRUE(rack.connects(3));
    EXPECT_THAT(rack.relays(), ElementsAre(1 << 3));
    // The losses make the reset and the first try for channel 8 fail, and relay 3 stays closed
    // through both. Only the repeated tries then move on to relay 8, mask 256.
    rack.controllers[0]->setFaults({.lostRequests = 2});
    EXPECT_FALSE(rack.mux->ResetMux().get());
    EXPECT_FALSE(rack.mux->SetMux(8).get());
    EXPECT_THAT(rack.relays(), ElementsAre(1 << 3));
    EXPECT_TRUE(rack.connects(8));
    EXPECT_THAT(rack.relays(), ElementsAre(1 << 8));
}

TEST(Multiplexer, MayTakeAsLongForItsFirstOffAsForACell)
{
    Rack rack("Mux_First_Address=5\nMUX_Chans=32", {ThirtyTwo}, 3);
    // A hundred replies are late, so that the repeated tries of `connects` meet the same delay and
    // cannot succeed through one quick answer.
    rack.controllers[0]->setFaults({.lateReplies = 100, .delay = 510ms});
    EXPECT_TRUE(rack.connects(3));
}

TEST(Multiplexer, ALateAnswerConfirmsNoLaterSwitching)
{
    Rack rack("Mux_First_Address=5\nMUX_Chans=32", {ThirtyTwo}, 3);
    ASSERT_TRUE(eventually([&] { return rack.mux->ResetMux().get(); }));
    // The relay does close, but the answer comes after `SetMux` has given up. It may then arrive
    // during the reset, whose own request is lost; taking it for the reset's answer would report
    // open relays while the mask is still 8.
    rack.controllers[0]->setFaults({.lateReplies = 1, .delay = 1250ms});
    EXPECT_FALSE(rack.mux->SetMux(3).get());
    rack.controllers[0]->setFaults({.lostRequests = 1});
    EXPECT_FALSE(rack.mux->ResetMux().get());
    EXPECT_THAT(rack.relays(), ElementsAre(8));
    EXPECT_TRUE(eventually([&] { return rack.mux->ResetMux().get(); }));
    EXPECT_THAT(rack.relays(), ElementsAre(0));
}

// With the real server, which the tester starts as soon as its adapter has an address.
TEST(Multiplexer, IsFoundAtTheAddressThatItWasGiven)
{
    FraTester tester({"FRA_Type=4\nMux_First_Address=5\nMUX_Chans=8"}, {.channels = 16});
    must(formats::writeRootConfig({Bench::rootPath, "Lab1"}));
    const auto useAdapter = [](const char *name) {
        must(platform::changeIni(Bench::sysPath + "\\System.ini", [&](platform::IniFile &ini) {
            ini.writeString(u"System_Settings", u"Net_Adapter_Name", name);
        }));
    };
    useAdapter("tester0");
    tester.initialize();
    useAdapter("lo"); // instead of an address for the other
    engine::neighbours::instruments().StartDHCP(false);
    // Runs on leaving the test, also when the assertion below fails, so that the separately
    // started server does not go on running.
    const auto stopServer = qScopeGuard([] {
        platform::askProgram(records::ipRequestName, int(records::IpRequest::Stop),
                             records::ipStopConfirmation, 20s);
    });
    ASSERT_TRUE(
        eventually([] { return askNetwork([](IpLink &link) { return link.clientCount(); }).get() == 1; }));

    // The hardware address ends in 5, the number in Mux_First_Address. The controller is started
    // at whatever address the server hands out, and the multiplexer has to arrive at the same one.
    const quint32 address = must(simulator::seekAddress({'T', 'R', 'V', 'K', 0, 5}));
    const auto controller = must(simulator::SimulatedMuxController::start(address, Eight));
    Multiplexer mux(scheduler().settings(), 0, scheduler().settings().MuxType);
    EXPECT_TRUE(eventually([&] { return mux.SetMux(3).get(); }));
    EXPECT_EQ(controller->with([](MuxController &each) { return each.relays; }), 8u);
}

TEST(AddressServer, ALateAnswerServesNoLaterRequest)
{
    std::promise<void> released;
    std::atomic<qint64> served = 0;
    // The first request is held until the promise is fulfilled, long after its caller has given up
    // at 20 ms. If its late confirmation were taken for the second request, that call could return
    // while `served` is still 1.
    const auto server = must(platform::RequestServer::serve("Slow", [&](qint64 request, qint64) {
        if (request == 1)
            released.get_future().wait();
        served = request;
    }));
    EXPECT_FALSE(platform::askProgram("Slow", 1, 0, 20ms));
    released.set_value();
    EXPECT_TRUE(platform::askProgram("Slow", 2, 0, 20s));
    EXPECT_EQ(served, 2);
}

TEST(DeviceWindow, ListsTheDevicesWithTheirVersions)
{
    Rack rack("", {Eight, ThirtyTwo});
    EXPECT_TRUE(eventually([] {
        // The mixed case of the letters is deliberate input: the lookup must find the device that
        // the window shows in capitals.
        return askNetwork([](IpLink &link) { return link.GetIPfromMAC("02-ab-00-00-2D-06"); }).get()
               == network + 6;
    }));
    rack.tester.engine->IPDeviceStatus();
    QWidget &window = *openWindow("IPForm");
    const auto &grid = child<QTableView>(window, "Grid");
    EXPECT_TRUE(eventually([&] {
        // The button is clicked on each try, since the versions may not have been answered by the
        // first update.
        click(window, "UpdateBtn");
        return rowOf(grid, 0)
                   == QStringList{"192.168.127.6", "02-AB-00-00-2D-06", "Arduino MUX controller", "R290 2.1",
                                  "OK"}
               && rowOf(grid, 1)[3] == "R250 1.4" && !rowOf(grid, 2)[0].isEmpty();
    }));
    lookAt(window);
    click(window, "CloseBtn");
    EXPECT_EQ(rack.tester.engine->IPDeviceStatusVisible(), 0);
}

TEST(AssignmentWindow, OffersOnlyFreeChannelsAndStoresOnOk)
{
    Rack rack("Mux_First_Address=5\nMUX_Chans=12", {Eight, Eight});
    rack.tester.positions[1].Stat = rack.tester.positions[13].Stat = records::ChannelState::Active;
    // The first round cancels and the second stores. Both expect the same initial row, so a
    // cancelled edit that was kept would fail the second round.
    for (const char *button : {"CancelBtn", "OKBtn"}) {
        rack.tester.engine->SetFRAMUX();
        QWidget &window = *openWindow("FRAMUXForm");
        const auto &grid = child<QTableView>(window, "Grid");
        const auto cell = [&](int row) { return grid.model()->index(row, 3); };
        // Row 8 is mux channel 9, the first of board 6, and has test channel 9 by default. Twelve
        // mux channels leave 13 to 16 free; 14 is active, so the choices are the row's own 9 and
        // 13, 15 and 16.
        EXPECT_THAT(rowOf(grid, 8), ElementsAre("0", "9", "6", "9"));
        EXPECT_THAT(cell(8).data(widgets::TableModel::ChoicesRole).toStringList(),
                    ElementsAre("Not assigned", "9", "13", "15", "16"));
        EXPECT_FALSE(cell(1).flags() & Qt::ItemIsEditable);
        EXPECT_TRUE(grid.model()->setData(cell(8), "16") && grid.model()->setData(cell(9), "Not assigned"));
        EXPECT_EQ(openManualMux(window, 0), nullptr);
        lookAt(window);
        rack.tester.positions[15].Stat = records::ChannelState::Active; // started from outside meanwhile
        // Channel 16 was chosen but has become busy, so this must store nothing: channel 9, index
        // 8, is still assigned.
        click(window, "OKBtn");
        EXPECT_EQ(rack.tester.engine->FRATestChanStat(8), FraIdle);
        rack.tester.positions[15].Stat = records::ChannelState::Available;
        click(window, button);
    }
    EXPECT_EQ(rack.tester.engine->FRATestChanStat(15), FraIdle);
    EXPECT_EQ(rack.tester.engine->FRATestChanStat(8), -1);
    EXPECT_TRUE(contentOf(Bench::sysPath + "\\FRAAssign.cfg").contains("0\t9\t16\r\n0\t10\t0\r\n"));
}

TEST(ManualMux, SwitchesByHandAndLeavesEverythingOff)
{
    for (const MuxController::Kind kind : {Eight, ThirtyTwo}) {
        // Otherwise an assignment stored earlier would replace the default one, in which row 11
        // belongs to test channel 12.
        must(platform::removeFile(Bench::sysPath + "\\FRAAssign.cfg"));
        const bool isWide = kind == ThirtyTwo;
        Rack rack(isWide ? "MUX_Chans=64" : "MUX_Chans=16", {kind, kind}, isWide ? 3 : 0);
        rack.tester.status[11].voltage = 0xFFFF;
        rack.tester.settings.ChannelNumberOffset = 100;
        rack.tester.engine->SetFRAMUX();
        QWidget &assignment = *openWindow("FRAMUXForm");
        QWidget &window = *openManualMux(assignment, 11);
        // Mux channel 12 has index 11: relay 11 of the first wide controller, or relay 3 of the
        // second narrow one, mask 8.
        const std::vector<quint32> connected = isWide ? std::vector{1u << 11, 0u} : std::vector{0u, 8u};
        EXPECT_TRUE(eventually([&] {
            click(window, "Channel11"); // the chosen one switches nothing when it is clicked again
            click(window, "Channel12");
            return rack.relays() == connected;
        }));
        // Index 11 is channel 12, shown as 112 with the offset of 100; the raw 0xFFFF appears as 5
        // V.
        EXPECT_TRUE(eventually(
            [&] { return child<QLabel>(window, "VoltageLabel").text() == "CH: 112, V: 5.000000"; }));
        lookAt(window, isWide ? "ManualMux32" : "ManualMux8");
        click(assignment, "CancelBtn");
        EXPECT_TRUE(eventually([&] { return rack.relays() == std::vector{0u, 0u}; }));
    }
}

TEST(ManualMux, KeepsItsCellWhileAnotherControllerIsSilent)
{
    // Sixteen channels need two boards, but only board 5 exists, so the other one never answers.
    Rack rack("Mux_First_Address=5\nMUX_Chans=16", {Eight});
    processEventsFor(300ms); // which are 15 seconds for the program
    rack.tester.engine->SetFRAMUX();
    QWidget &window = *openManualMux(*openWindow("FRAMUXForm"), 0);
    ASSERT_TRUE(eventually([&] {
        click(window, "Channel2");
        click(window, "Channel1");
        return rack.relays() == std::vector{1u};
    }));
    // Time for the silent board to do harm: the cell connected by hand must still be there
    // afterwards.
    processEventsFor(500ms);
    EXPECT_THAT(rack.relays(), ElementsAre(1));
}

TEST(ManualMux, LeavesTheUnitToATestThatWasStartedFromOutsideMeanwhile)
{
    // The very long settling time keeps the test started below on its cell while the window's
    // buttons are clicked.
    Rack rack("MUX_Chans=16\nMuxSettlingTime=100000", {Eight, Eight});
    FraTester::putSweep("Sweep.FRA", formats::FraSetupText{.FRAType = formats::FraType::Solartron1260});
    rack.tester.engine->SetFRAMUX();
    QWidget &assignment = *openWindow("FRAMUXForm");
    // Tries both another channel and switching off; neither may touch relay 0, which the test
    // holds. Stopping the test and freeing the position prepares the second round.
    for (const char *button : {"Channel12", "Off"}) {
        QWidget &window = *openManualMux(assignment, 11);
        click(window, "Channel11");
        rack.tester.positions[0].Stat = records::ChannelState::EDA;
        engine::neighbours::instruments().FRAAddToQueue(0, "Sweep");
        ASSERT_TRUE(rack.tester.entryReaches(0, FraRunning));
        click(window, button);
        EXPECT_THAT(rack.relays(), ElementsAre(1, 0)) << button;
        engine::neighbours::instruments().stopFRA(0);
        rack.tester.positions[0].Stat = records::ChannelState::Available;
    }
}

} // namespace
