/*
 * Times a single UpdateStatus of a Supervisor over 64 trays of 32 cells. The channels are set
 * Active in shared memory, the supervisor reads them through its link, and the state that it
 * publishes shows whether the last tray was reached.
 */
#include "benchmarks/figures.h"
#include "formation/core/supervision/layouts.h"
#include "formation/core/supervision/supervisor.h"
#include "testing/support.h"

using namespace formation;

TEST(Supervision, LooksAtAWholeSystem)
{
    constexpr int trays = 64, channelsOfTray = 32, channels = trays * channelsOfTray;
    formats::TSystemLayout layout{.TrayColumns = 16, .TrayRows = 4};
    // Columns, rows and channels count from 1: index 17 goes to column 2 of row 2 and starts at
    // channel 17 * 32 + 1 = 545.
    for (int tray = 0; tray < trays; ++tray) {
        layout.at(tray % 16 + 1, tray / 16 + 1) = {.TrayPosNo = quint16(tray + 1),
                                                   .StartChannel = quint16(tray * channelsOfTray + 1),
                                                   .Channels = channelsOfTray};
    }
    // The shared memory is set up and filled before TesterLink::open() below makes the link to it.
    memshare::TMemShareData tester{};
    memshare::InitMemShare(&tester, channels);
    const auto active = quint8(ChannelState::Active);
    for (int channel = 1; channel <= channels; ++channel)
        memshare::SetStateInfo(&tester, channel, &active);

    SystemState state, seen;
    // One entry more than there are channels, so that channel 2048 is a valid index.
    state.cells.resize(channels + 1);
    const auto ignore = [](const auto &...) {};
    Supervisor supervisor(test::must(TesterLink::open(channels)),
                          {.publish = [&](const SystemState &now) { seen = now; },
                           .log = ignore,
                           .contactsMove = ignore,
                           .outputSent = ignore,
                           .toFiles = ignore,
                           .toSupervision = ignore},
                          {.MaxChannels = channels},
                          std::vector<ChannelConfig>(channels + 1, {.parm = {.maxV = 5}, .timeFactor = 1}),
                          withLayout(state, layout));
    const double seconds = bench::secondsOf([&] { supervisor.UpdateStatus(); }, 51);
    EXPECT_EQ(seen.trays.back().GenStatus, TrayStatus::Active);
    bench::report("One look at 2,048 cells in 64 trays", seconds * 1000, 10, "ms");
    memshare::CloseMemShare(&tester);
}
